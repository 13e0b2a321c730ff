/*
 * Drives the client in a real browser through signing in at the practice servers, and through
 * switching, logging out and starting again under bad conditions. Sign-in runs in two halves: the
 * form in the client, then the server's own page, which the allow helper answers. What the page
 * holds as its current account shows in globalThis.__ACCOUNT__, and the list in localStorage shows
 * what outlasts a reload. Tests that damage or fill the storage use a host name of their own,
 * because storage belongs to an origin.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import type {} from "../core/state/states.ts";

const getNetwork = () => getClient<MastodonNetwork>();

/** Answers the server's own page, in the pop-up if there is one. */
async function allow(page: Page, name: string, press: () => Promise<void>, decision = "Authorize") {
  // The wait starts before the press, since the window may open during it and an event that has
  // already fired isn't delivered again.
  const opening = page.waitForEvent("popup");
  await press();
  const popup = await opening;
  // An unknown name doesn't throw here; both fields are then filled with empty text.
  const account = getNetwork().accounts.find((each) => each.name === name);
  await popup.getByLabel("E-mail address").fill(account?.email ?? "");
  await popup.getByLabel("Password").fill(account?.password ?? "");
  await popup.getByRole("button", { name: decision }).click();
}

const getServer = (name: string) => getNetwork().accounts.find((each) => each.name === name)?.server ?? "";

/**
 * Comes back once the current account belongs to the named server, so a following step can rely on
 * it. Checking for just some account wouldn't do for a second sign-in, where the previous account
 * may still be set.
 */
async function signIn(page: Page, name: string) {
  const server = getServer(name);
  await page.goto("/#/login");
  await page.getByLabel("Server").fill(` HTTPS://${server}/ `);
  await allow(page, name, () => page.getByRole("button", { name: `Continue with ${server}` }).click());
  // The function runs in the page and can't see the variables of the test, so the host goes along
  // as an argument.
  await page.waitForFunction((id) => globalThis.__ACCOUNT__?.endsWith(id), server);
}

/**
 * Reads the kept list in its own order. An entry without an access token is one that has been
 * logged out: it stays in the list and is given as "oda (out)".
 */
const readAccounts = (page: Page) =>
  page.evaluate(() => {
    const accounts: { info: { username: string }; instanceURL: string; accessToken?: string }[] = JSON.parse(
      localStorage.getItem("accounts") ?? "[]",
    );
    return accounts.map(({ info, accessToken }) => `${info.username}${accessToken ? "" : " (out)"}`);
  });

test("people sign in on a current, another and an older server; two accounts with one id stay apart", async () => {
  const page = await openClient();
  await signIn(page, "oda");
  await signIn(page, "amara");
  await signIn(page, "lukas");
  expect(await readAccounts(page)).toEqual(["oda", "amara", "lukas"]);
  // A reload drops what was in memory, so the account found afterwards has been restored, and it
  // must be the one signed in last.
  await page.reload();
  await page.waitForFunction(() => globalThis.__ACCOUNT__);
  expect(await page.evaluate(() => globalThis.__ACCOUNT__)).toContain(getServer("lukas"));
});

test("a refused sign-in says so, and the next try works", async () => {
  const page = await openClient({ path: "/#/login" });
  const server = getServer("oda");
  await page.getByLabel("Server").fill(server);
  // A locator looks for its element anew at each click, so this one serves both tries. The server
  // isn't typed again in between: the form has to keep it after the refusal.
  const button = page.getByRole("button", { name: `Continue with ${server}` });
  await allow(page, "oda", () => button.click(), "Deny");
  await page.getByText("Failed to log in. Please try again or try another server.").waitFor();
  await allow(page, "oda", () => button.click());
  await page.waitForFunction(() => globalThis.__ACCOUNT__);
});

test("accounts are switched, logged out and removed; what is left stays signed in", async () => {
  const page = await openClient({ account: "oda" });
  await page.waitForFunction(() => globalThis.__ACCOUNT__);
  await signIn(page, "edda");
  // What is written in a tab that a link has opened goes out under the same name.
  await page.locator('a[href="#/notifications"]').first().click({ button: "right" });
  // A new page in the same context shares localStorage with the first but not its sessionStorage,
  // so the account it starts with can't have come from there.
  const opened = await page.context().newPage();
  await opened.goto(page.url());
  await opened.waitForFunction(() => globalThis.__ACCOUNT__);
  expect(await opened.evaluate(() => globalThis.__ACCOUNT__)).toContain(getServer("edda"));
  await opened.close();
  // Opens the list of accounts by setting the client's state directly. If the state isn't there
  // yet nothing happens, and the click on a row then waits in vain.
  await page.evaluate(() => {
    if (globalThis.__STATES__) globalThis.__STATES__.showAccounts = true;
  });
  const sheet = page.locator("#accounts-container");
  const row = (name: string) => sheet.getByRole("listitem").filter({ hasText: name });
  await row("Oda").getByRole("button", { name: "More" }).click();
  const opening = page.waitForEvent("popup");
  await page.getByRole("menuitem", { name: "Switch in new tab/window" }).click();
  const tab = await opening;
  await tab.waitForFunction((server) => globalThis.__ACCOUNT__?.endsWith(server), getServer("oda"));
  const [id, instance] = (await tab.evaluate(() => globalThis.__ACCOUNT__))?.split("@") ?? [];
  await tab.close();
  // Followed from elsewhere the same address changes nobody.
  await page.goto(`/?account=${id}&instance=${instance}`);
  await page.waitForFunction((server) => globalThis.__ACCOUNT__?.endsWith(server), getServer("edda"));
  // Nor does it where the page that opened the window has gone to the client meanwhile.
  const following = page.waitForEvent("popup");
  // With void the function gives nothing back, so evaluate doesn't have to hand the window object
  // over to the test.
  await page.evaluate((address) => void window.open(address), `/?account=${id}&instance=${instance}`);
  const followed = await following;
  await followed.waitForFunction(() => globalThis.__ACCOUNT__);
  expect(await followed.evaluate(() => globalThis.__ACCOUNT__)).toContain(getServer("edda"));
  await followed.close();
  await page.evaluate(() => {
    if (globalThis.__STATES__) globalThis.__STATES__.showAccounts = true;
  });
  await row("Oda").getByRole("button", { name: "More" }).click();
  await page.getByRole("menuitem", { name: "Switch to this account" }).click();
  await page.waitForFunction((server) => globalThis.__ACCOUNT__?.endsWith(server), getServer("oda"));
  await page.evaluate(() => {
    if (globalThis.__STATES__) globalThis.__STATES__.showAccounts = true;
  });
  await row("Oda").getByRole("button", { name: "More" }).click();
  await page.getByRole("menuitem", { name: "Log out…" }).click();
  // The first item opens a question and this one answers it. The pattern asks for "@" after "Log
  // out", which the first item doesn't have.
  await page.getByRole("menuitem", { name: /^Log out @/ }).click();
  // Logging out the current account moves the page on to the one that still has a token.
  await page.waitForFunction((server) => globalThis.__ACCOUNT__?.endsWith(server), getServer("edda"));
  expect(await readAccounts(page)).toEqual(["oda (out)", "edda"]);
});

// The second row hides the Navigation API before the client starts, so the change of accounts has
// to be called off without it.
test.each([
  ["a browser of today", ""],
  ["an older one", "Object.defineProperty(window, 'navigation', { value: undefined });"],
])(
  "whoever calls off a change of accounts for what is being written goes on as before, also after a reload, in %s",
  async (_what, script) => {
    const page = await openClient({ account: "oda" });
    // Such a script runs from the next document on, before the page's own scripts; hence the
    // reload.
    await page.addInitScript(script);
    await page.reload();
    await page.waitForFunction(() => globalThis.__ACCOUNT__);
    await signIn(page, "edda");
    await page.locator("#compose-button").click();
    await page.locator(".compose-field").fill("Half a thought");
    await page.getByRole("button", { name: "Minimize" }).click();
    await page.evaluate(() => {
      if (globalThis.__STATES__) globalThis.__STATES__.showAccounts = true;
    });
    const row = page.locator("#accounts-container").getByRole("listitem").filter({ hasText: "Oda" });
    await row.getByRole("button", { name: "More" }).click();
    // The handler has to be there before the click that raises the dialog. Waiting for the promise
    // also proves that a dialog came: without one the test would run out of time.
    const answered = new Promise<void>((resolve) => {
      page.once("dialog", (dialog) => dialog.dismiss().then(resolve));
    });
    await page.getByRole("menuitem", { name: "Switch to this account" }).click();
    await answered;
    await page.keyboard.press("Shift");
    // The first handler has removed itself after one dialog. From here on leaving is agreed to, so
    // the unfinished text doesn't hold up the reload.
    page.on("dialog", (dialog) => dialog.accept());
    await page.reload();
    await page.waitForFunction(() => globalThis.__ACCOUNT__);
    // Had the switch been stored before the question was answered, the reload would bring up oda
    // here.
    expect(await page.evaluate(() => globalThis.__ACCOUNT__)).toContain(getServer("edda"));
  },
);

test("a page that needs an account leads to the login and back", async () => {
  const page = await openClient({ path: "/#/notifications" });
  await page.waitForURL(/#\/login/);
  await page.getByLabel("Server").fill(getServer("oda"));
  // The helper for signing in isn't used here, because it goes to the login by address and the way
  // back would be lost.
  await allow(page, "oda", () => page.getByRole("button", { name: /^Continue/ }).click());
  await page.waitForURL(/#\/notifications/);
});

test("without a network the client starts with what it knows", async () => {
  const page = await openClient({ account: "oda" });
  await page.waitForFunction(() => globalThis.__ACCOUNT__);
  // Cuts off the account's server alone; the client's own files still arrive.
  await page.route(`http://${getServer("oda")}/**`, (route) => route.abort());
  await page.reload();
  await page.waitForFunction(() => globalThis.__ACCOUNT__);
  await page.locator("#loader-root").waitFor({ state: "detached" });
});

// Each script puts a refusal in place of a browser feature: opening a window gives null, or
// cookies read as empty and drop what is written.
test.each([
  ["the browser blocks pop-ups", "window.open = () => null;"],
  ["the browser refuses cookies", "Object.defineProperty(document, 'cookie', { get: () => '', set() {} });"],
])("signing in works where %s", async (_what, script) => {
  const page = await openClient({ path: "/#/login", hostName: "strict.localhost" });
  await page.addInitScript(script);
  await page.reload();
  const account = getNetwork().accounts.find(({ name }) => name === "ilse");
  await page.getByLabel("Server").fill(getServer("ilse"));
  // The server's page comes in a pop-up or in this very page. If no pop-up turns up the wait
  // fails, and the page itself takes its place.
  const popup = page.waitForEvent("popup").catch(() => page);
  await page.getByRole("button", { name: /^Continue/ }).click();
  const moved = page.getByLabel("E-mail address").waitFor();
  // Whichever shows first is filled in. If the field doesn't appear in this page the race falls
  // back on the pop-up, so that failure alone doesn't end the test.
  const server = await Promise.race([
    popup,
    moved.then(
      () => page,
      () => popup,
    ),
  ]);
  await server.getByLabel("E-mail address").fill(account?.email ?? "");
  await server.getByLabel("Password").fill(account?.password ?? "");
  await server.getByRole("button", { name: "Authorize" }).click();
  await page.waitForFunction(() => globalThis.__ACCOUNT__);
});

test("a sign-in that can't be kept isn't called one", async () => {
  const page = await openClient({ path: "/#/login", hostName: "full.localhost" });
  await page.addInitScript(() => {
    const { setItem } = Storage.prototype;
    // Refuses the list of accounts as a full storage would and passes other keys on. The server
    // agrees to the sign-in, yet the client must report a failure, since a reload would lose the
    // account.
    Storage.prototype.setItem = function (key, value) {
      if (key === "accounts") throw new DOMException("full", "QuotaExceededError");
      setItem.call(this, key, value);
    };
  });
  await page.reload();
  await page.getByLabel("Server").fill(getServer("ilse"));
  await allow(page, "ilse", () => page.getByRole("button", { name: /^Continue/ }).click());
  await page.getByText("Failed to log in. Please try again or try another server.").waitFor();
});

test("a stranger's server that an earlier version let fill the storage keeps nobody out", async () => {
  const page = await openClient({ path: "/#/login", hostName: "filled.localhost" });
  await page.evaluate(() => {
    // Somebody has tried to sign in there.
    localStorage.setItem("instanceURL", "stranger.example");
    let answer = "";
    // Fills the storage to the last character by halving. With room for 5 more, the sizes above 4
    // fail, 4 fits, 2 would make 6 and fails, and 1 makes 5. A refused write leaves the earlier
    // value in place, so the longest text that fitted stays stored.
    for (let size = 2 ** 23; size >= 1; size /= 2) {
      const longer = answer + "x".repeat(size);
      try {
        localStorage.setItem("instances", JSON.stringify({ "stranger.example": { description: longer } }));
        answer = longer;
      } catch {
        // Half of it may fit.
      }
    }
  });
  await page.reload();
  // The client has to clear the entry as it starts; signing in before that would find no room for
  // the account.
  await page.waitForFunction(() => localStorage.getItem("instances") === "{}");
  await signIn(page, "ilse");
  expect(await readAccounts(page)).toEqual(["ilse"]);
});

test("damaged storage keeps nobody out", async () => {
  const page = await openClient({ path: "/#/login", hostName: "damaged.localhost" });
  await page.evaluate(() => {
    for (const key of ["accounts", "instanceURL", "settings", "shortcuts", "preferences", "instances"]) {
      // JSON cut off in the middle, so parsing it throws. Both storages get it, and the client
      // must start regardless and write a sound list.
      localStorage.setItem(key, '{"half":');
      sessionStorage.setItem(key, '{"half":');
    }
  });
  await page.reload();
  await signIn(page, "ilse");
  expect(await readAccounts(page)).toEqual(["ilse"]);
});

test("a server that never answers lets the form go", async () => {
  const page = await openClient({ path: "/#/login", hostName: "silent.localhost" });
  const server = getServer("ilse");
  // The handler neither answers nor aborts, so the request stays open and the client has to end
  // the wait itself.
  await page.route(`http://${server}/api/v1/apps`, () => {});
  await page.getByLabel("Server").fill(server);
  const button = page.getByRole("button", { name: `Continue with ${server}` });
  await button.click();
  await page.getByText("Failed to log in. Please try again or try another server.").waitFor();
  await expect.poll(() => button.isEnabled()).toBe(true);
});
