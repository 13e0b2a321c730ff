import { expect, test } from "vitest";
import { faviconCandidateUrls } from "./faviconCandidateUrls.ts";

test.each([
  ["https://icons.example/{hostname}", "https://icons.example/vane.example"],
  ["", "https://vane.example/favicon.ico"],
  ["{hostname", "https://vane.example/favicon.ico"],
])("with the template %j the icon of a site is first looked for at %s", (template, url) => {
  const urls = faviconCandidateUrls(template, "https://vane.example");
  expect(urls[0]).toBe(url);
  expect(urls).toContain("https://vane.example/favicon.ico");
});
