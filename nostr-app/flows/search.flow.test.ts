import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("the keys of the search lead there from a text field, too", async () => {
  const page = await openClient({ account: "teo", path: "/settings/system" });
  await page.getByLabel("Favicon URL").press("Control+k");
  await page.getByPlaceholder("People, keywords, or relays").first().waitFor();
});

test.each(["keys", "button", "address"])(
  "what is typed while the search is on its way stands in its field, for who comes by its %s",
  async (way) => {
    const page = await openClient({ account: "teo", path: "/version.json" });
    let release = () => {};
    const isReleased = new Promise<void>((resolve) => {
      release = resolve;
    });
    await page.route(/PrimarySearchPage.*\.js/, async (route) => {
      await isReleased;
      await route.continue();
    });
    await page.goto(way === "address" ? "/?page=search" : "/");
    const button = page.getByRole("button", { name: "Search", exact: true });
    await button.waitFor();
    if (way !== "address") await page.locator(".note-card").first().waitFor();
    if (way === "keys") await page.keyboard.press("Control+k");
    else if (way === "button") await button.click();
    await page.keyboard.type("lamp ");
    release();
    await page.keyboard.type("at the pier", { delay: 50 });
    const box = page.getByRole("combobox").locator("visible=true");
    await expect.poll(() => box.inputValue()).toBe("lamp at the pier");
    await box.press("Escape");
    await page.keyboard.press("Control+k");
    await page.keyboard.type(" today");
    expect(await box.inputValue()).toBe("lamp at the pier today");
  },
);

test("a search leads to people and tags, Back to the search before, and the device remembers both", async () => {
  const page = await openClient({ account: "juno", path: "/search?t=hashtag&q=rooflines&i=%23rooflines" });
  const box = page.getByRole("combobox").locator("visible=true");
  await page.getByText("A short history of standing on roofs").first().waitFor();
  expect(await box.inputValue()).toBe("#rooflines");

  await box.fill("edda ");
  await page.getByRole("option", { name: /Edda Rusk/ }).click();
  await page.getByText("Puts things back on roofs").first().waitFor();
  expect(await box.inputValue()).toBe("Edda Rusk");
  await page.goBack();
  await page.getByText("A short history of standing on roofs").locator("visible=true").first().waitFor();
  expect(await box.inputValue()).toBe("#rooflines");

  await page.goto("/");
  await page.getByRole("button", { name: "Search", exact: true }).click();
  const recent = page.getByRole("button", { name: "edda", exact: true });
  await recent.click();
  await page.getByRole("option", { name: /Edda Rusk/ }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Remove: edda" }).click();
  await expect.poll(() => recent.count()).toBe(0);
  expect(await page.evaluate(() => localStorage.getItem("searchHistory"))).toBeNull();
});
