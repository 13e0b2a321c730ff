/*
 * Checks that the credit components draw just what the settings allow, and that a press on the
 * author opens the account within the client. The tests write to the shared settings object, which
 * the components read as they draw, so values must be set before draw.
 */
import { afterEach, expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import { settings } from "../../settings.ts";
import { clearPage, draw } from "../kit/testPage.tsx";
import { states } from "../state/states.ts";
import { CreditLine, MakerLine, SiteLinks } from "./Credits.tsx";

const unset = { ...settings };

afterEach(() => {
  clearPage();
  // Assigning the copy alone would leave behind keys that a test has added.
  for (const name of Object.keys(settings)) Reflect.deleteProperty(settings, name);
  Object.assign(settings, unset);
  states.showAccount = false;
});

const Everything = () => (
  <main>
    <CreditLine />
    <MakerLine />
    <SiteLinks />
  </main>
);

it("draws nothing for what nobody has filled in", () => {
  draw(<Everything />);
  expect(document.querySelector("main")?.childNodes.length).toBe(0);
  Object.assign(settings, {
    MIRELO_DONATE_URL: "https://a.example/give",
    MIRELO_AUTHOR_ACCOUNT: "ann@a.example",
  });
  draw(<Everything />);
  // An author without a source address gives no credit line, and a single link gets no dot before
  // it.
  expect(document.querySelector("main")?.textContent).toBe("Donate");
});

it("opens the sheet of whoever made the client", async () => {
  Object.assign(settings, {
    MIRELO_SOURCE_URL: "https://a.example/source",
    MIRELO_AUTHOR_ACCOUNT: "ann@a.example",
    MIRELO_PRIVACY_POLICY_URL: "https://a.example/privacy",
  });
  draw(<CreditLine />);
  const links = [...document.querySelectorAll("a")];
  expect(links.map((link) => [link.textContent, link.href])).toEqual([
    ["Built", "https://a.example/source"],
    ["@ann@a.example", "https://a.example/@ann"],
    ["Privacy Policy", "https://a.example/privacy"],
  ]);
  // A plain press is kept from following the link and sets showAccount instead.
  await userEvent.click(links[1] ?? document.body);
  expect(states.showAccount).toBe("ann@a.example");
});
