/*
 * Checks in a browser that the sheet shows the host a link leads to, without port or user name,
 * and copes with schemes other than https.
 */
import { afterEach, expect, it } from "vitest";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { OpenLinkSheet } from "./OpenLinkSheet.tsx";

afterEach(clearPage);

it.each([
  ["https://a.example:8080/b?c#d", "https://a.example/b?c#d"],
  ["https://bank.example@evil.example/b", "https://evil.example/b"],
  ["gemini://a.example/b", "gemini://a.example/b"],
])("shows where %s leads", (url, shown) => {
  draw(<OpenLinkSheet url={url} onClose={() => {}} />);
  expect(find(".open-link-address").textContent).toBe(shown);
});
