import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("whoever chooses a language reads it at once and after a reload, from the side where it begins", async () => {
  const page = await openClient({ path: "/#/login" });
  const root = page.locator("html");
  // The browser of the tests speaks no Basque.
  expect(await page.locator("option[value=eu-ES]").textContent()).toBe("euskara - Basque");
  await page.getByLabel("Display language").selectOption("de-DE");
  await page.getByRole("heading", { name: "Anmelden" }).waitFor();
  await page.reload();
  await page.getByRole("heading", { name: "Anmelden" }).waitFor();
  await page.getByLabel("Anzeigesprache").selectOption("fa-IR");
  await page.locator("html[lang=fa-IR][dir=rtl]").waitFor();
  await page.goto("/compose/");
  await page.locator("html[lang=fa-IR][dir=rtl]").waitFor();
  await page.goto("/?lang=de-DE#/login");
  await page.getByRole("heading", { name: "Anmelden" }).waitFor();
  expect(await root.getAttribute("dir")).toBe("ltr");
  expect(await page.evaluate(() => localStorage.getItem("lang"))).toBe("fa-IR");
});
