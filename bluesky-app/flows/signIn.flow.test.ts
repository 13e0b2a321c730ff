import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

async function signIn(page: Page, handle: string, password: string): Promise<void> {
  await page.getByLabel("Username or email").fill(handle);
  await page.getByLabel("Password").fill(password);
  await page.getByRole("button", { name: "Next" }).click();
}

const readStored = (page: Page, key: string) => page.evaluate((name) => localStorage.getItem(name), key);
const newPost = (page: Page) => page.getByRole("button", { name: "New Post" });

test("every way a sign-in fails has its own words, and the next attempt works", async () => {
  const page = await openClient({ path: "/login" });
  const saysWhy = (words: string) => page.getByRole("alert").getByText(words).waitFor();
  const createSession = "**/com.atproto.server.createSession";

  await signIn(page, "marta", "wrong");
  await saysWhy("username and password don't match");
  await signIn(page, "nobody", "practice");
  await saysWhy("no account with that username");
  await page.route(createSession, (route) => route.abort());
  await signIn(page, "marta", "practice");
  await saysWhy("server isn't answering");
  await page.unroute(createSession);
  await page.context().setOffline(true);
  await signIn(page, "marta", "practice");
  await saysWhy("You're offline");
  await page.context().setOffline(false);

  await signIn(page, "marta", "practice");
  await newPost(page).waitFor();
});

test("signing in lasts over a reload, and signing out makes room for somebody else", async () => {
  const page = await openClient({ path: "/login?returnTo=%2Fnotifications" });
  // A keyboard completes names with a capital and a space, copied ones come with marks that nobody sees.
  await signIn(page, "\u2066@Marta.test\u2069 ", "practice");
  await expect.poll(() => page.url()).toContain("/notifications");
  await newPost(page).waitFor();
  await page.reload();
  await newPost(page).waitFor();
  const marta = await readStored(page, "accessJwt");

  page.once("dialog", (question) => question.accept());
  await page.goto("/?force-logout", { waitUntil: "commit" });
  await expect.poll(() => page.url()).toContain("/login");
  await page.getByLabel("Username or email").waitFor();
  expect(await readStored(page, "accessJwt")).toBeNull();
  await signIn(page, "jonas.test", "practice");
  await newPost(page).waitFor();
  expect(await readStored(page, "accessJwt")).not.toBe(marta);
});

test("Back from the sign-in screen, and from the page after it, leads to where the visitor was", async () => {
  const page = await openClient({ path: "/search?q=kettle" });
  await page.waitForFunction(() => window.router);
  await page.evaluate(() => void window.router.go("/hashtag/kettle"));
  await page.getByRole("button", { name: "Back" }).click();
  await page.waitForURL("**/search?q=kettle");
  await page.goto("/notifications", { waitUntil: "commit" });
  await expect.poll(() => page.url()).toContain("/login?returnTo=%2Fnotifications");
  await page.getByLabel("Username or email").waitFor();
  await page.goBack();
  expect(page.url()).toContain("/search");
  await page.goForward();
  await signIn(page, "jonas", "practice");
  await newPost(page).waitFor();
  expect(page.url()).toContain("/notifications");
  await page.goBack();
  expect(page.url()).toContain("/search");
});
