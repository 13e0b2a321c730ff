/*
 * Checks which display language the client takes, from the choice on the login page, from storage
 * or from the address, and which way its text then runs. The first test follows one choice through
 * reloads and other pages. The second sets Persian by the address and reads the computed direction
 * of single elements.
 */
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

// The order matters: Persian is stored last, so that the German address afterwards has something
// to override.
test("whoever chooses a language reads it at once and after a reload, from the side where it begins", async () => {
  const page = await openClient({ path: "/#/login" });
  const root = page.locator("html");
  // The browser of the tests speaks no Basque.
  expect(await page.locator("option[value=eu-ES]").textContent()).toBe("euskara - Basque");
  await page.getByLabel("Display language").selectOption("de-DE");
  await page.getByRole("heading", { name: "Anmelden" }).waitFor();
  await page.reload();
  await page.getByRole("heading", { name: "Anmelden" }).waitFor();
  // The page is German by now, so the same select answers to its German label.
  await page.getByLabel("Anzeigesprache").selectOption("fa-IR");
  await page.locator("html[lang=fa-IR][dir=rtl]").waitFor();
  await page.goto("/compose/");
  await page.locator("html[lang=fa-IR][dir=rtl]").waitFor();
  await page.goto("/?lang=de-DE#/login");
  await page.getByRole("heading", { name: "Anmelden" }).waitFor();
  expect(await root.getAttribute("dir")).toBe("ltr");
  // A language in the address holds for that page and leaves the stored choice as it was.
  expect(await page.evaluate(() => localStorage.getItem("lang"))).toBe("fa-IR");
});

test("among Persian words Latin ones keep their beginning and their full stop, and empty fields begin on the right", async () => {
  const page = await openClient({
    account: "oda",
    path: "/?lang=fa-IR#/search",
    hostName: "words.localhost",
  });
  // Reads the direction in effect, wherever it was set. The evaluate waits for the element, so it
  // may still be on its way.
  const getDirection = (selector: string) =>
    page
      .locator(selector)
      .first()
      .evaluate((element) => getComputedStyle(element).direction);
  expect(await getDirection("input[type=search]")).toBe("rtl");
  // Puts a shortcut with a Latin name straight into the client's state, which saves the way
  // through the settings.
  await page.evaluate(() => {
    const states = globalThis.__STATES__;
    if (!states) return;
    states.shortcuts = [{ type: "hashtag", hashtag: "harbour" }];
    states.settings.shortcutsViewMode = "tab-menu-bar";
  });
  expect(await getDirection("#shortcuts .clip")).toBe("ltr");
  await page.goto("/?lang=fa-IR#/yip");
  expect(await getDirection(".year-start p")).toBe("ltr");
});
