import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { moveMouseOn } from "../../tools/moveMouseOn.ts";
import { PATIENCE_MS } from "../../tools/patience.ts";
import { getNetwork } from "./network.ts";
import {
  APP_URL,
  DATA_SERVER_URL,
  goToAuthorizationServer,
  type OauthNetwork,
  signIn,
  startOauthNetwork,
} from "./oauthNetwork.ts";

let network: OauthNetwork;
beforeAll(async () => {
  network = await startOauthNetwork(getNetwork().settings);
});
afterAll(() => network?.stop());

const newPost = (page: Page) => page.getByRole("button", { name: "New Post" });

/** Runs in the page. */
function setClockADayAhead(): void {
  const PlatformDate = Date;
  const now = () => PlatformDate.now() + 86_400_000;
  globalThis.Date = class extends PlatformDate {
    constructor(...args: [] | [number | string | Date]) {
      super(args[0] ?? now());
    }
    static override now = now;
  } as DateConstructor;
}

async function openApp(
  path: string,
  { initScript }: { initScript?: () => void } = {},
): Promise<{ page: Page; addresses: string[] }> {
  const context = await network.browser.newContext({
    ignoreHTTPSErrors: true,
    viewport: { width: 1280, height: 800 },
  });
  context.setDefaultTimeout(PATIENCE_MS);
  await context.addInitScript(moveMouseOn);
  onTestFinished(() => context.close());
  if (initScript) await context.addInitScript(initScript);
  const page = await context.newPage();
  const addresses: string[] = [];
  page.on("request", (request) => addresses.push(request.url()));
  await page.goto(APP_URL + path);
  return { page, addresses };
}

test("from a handle through consent to the page that asked for the sign-in", async () => {
  const { page, addresses } = await openApp("/login?returnTo=%2Fnotifications");
  await signIn(page, network.account);
  await expect.poll(() => page.url()).toBe(`${APP_URL}/notifications`);
  await newPost(page).waitFor();

  // Besides the server's own, only the callback page's first address may hold the code.
  const code = addresses.map((address) => new URL(address).searchParams.get("code")).find(Boolean) ?? "";
  const withCode = addresses.filter(
    (address) => address.includes(code) && !address.startsWith(DATA_SERVER_URL),
  );
  expect(withCode).toEqual([expect.stringContaining(`${APP_URL}/callback.html?`)]);
  await page.goBack();
  expect(page.url()).not.toContain(code);
});

test("a script that gets lost on the way back from the server, and a server that takes its time", async () => {
  const { page } = await openApp("/login");
  let visits = 0;
  page.on("request", (request) => {
    if (request.url().startsWith(`${APP_URL}/callback.html`)) visits++;
  });
  await page
    .context()
    .route(`${APP_URL}/**/*.js`, (route) => (visits === 1 ? route.abort() : route.continue()));
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.context().route(`${DATA_SERVER_URL}/oauth/token`, async (route) => {
    if (visits > 0) await isAnswered;
    await route.continue();
  });
  await signIn(page, network.account);
  await expect.poll(() => visits).toBe(2);
  await page.getByRole("status").getByText("Signing in…").waitFor();
  answer();
  await newPost(page).waitFor();
});

test("a page with an expired token renews it once, however much it asks for", async () => {
  const { page } = await openApp("/login");
  const timeline = page.waitForResponse((answer) => answer.url().includes("getTimeline") && answer.ok());
  await signIn(page, network.account);
  await timeline;
  await newPost(page).waitFor();
  const key = `oauth_session:${network.account.did}`;
  const readToken = () =>
    page.evaluate((name) => JSON.parse(localStorage.getItem(name) ?? "").refreshToken, key);
  const oldToken = await readToken();
  // The page itself would renew the token, too, and take the answer along when it is left.
  await page.goto(`${APP_URL}/version.json`);
  await page.evaluate((name) => {
    const record = JSON.parse(localStorage.getItem(name) ?? "");
    localStorage.setItem(name, JSON.stringify({ ...record, expiresAt: Date.now() }));
  }, key);
  const renewals: number[] = [];
  page.on("response", (response) => {
    if (response.url() === `${DATA_SERVER_URL}/oauth/token` && response.request().method() === "POST") {
      renewals.push(response.status());
    }
  });
  await page.goto(APP_URL);
  await newPost(page).waitFor();
  await expect.poll(readToken).not.toBe(oldToken);
  // The first attempt of a page learns the server's nonce.
  expect(renewals).toEqual([400, 200]);
});

test("the next visit asks for the posts while the client's code is on its way", async () => {
  const { page } = await openApp("/login");
  await signIn(page, network.account);
  await newPost(page).waitFor();
  const posts = page.waitForResponse((answer) => answer.url().includes("getTimeline") && answer.ok());
  await page.route(`${APP_URL}/js/app-*.js`, async (route) => {
    await posts;
    await route.continue();
  });
  await page.reload();
  await newPost(page).waitFor();
});

test("a draft whose answer is lost is stored once, though the browser repeats the request by itself", async () => {
  const { page } = await openApp("/login");
  await signIn(page, network.account);
  await newPost(page).click();
  const composer = page.locator("post-composer");
  await composer.getByRole("textbox").click();
  await page.keyboard.type("Half a thought");
  network.loseAnswerTo("app.bsky.draft.createDraft");
  const save = async () => {
    await page.keyboard.press("Escape");
    await page.getByRole("button", { name: "Save draft" }).click();
  };
  await save();
  await page.getByText("Failed to save draft").waitFor();
  await save();
  await composer.waitFor({ state: "detached" });
  await newPost(page).click();
  await page.getByRole("button", { name: "Drafts" }).click();
  const drafts = page.locator("drafts-dialog");
  await drafts.getByText("Half a thought").first().waitFor();
  expect(await drafts.getByText("Half a thought").count()).toBe(1);
});

test("what is being written is there again when a phone ends the browser at the server", async () => {
  const { page } = await openApp("/login");
  await signIn(page, network.account);
  await newPost(page).click();
  const field = page.locator("post-composer").getByRole("textbox");
  await field.click();
  await page.keyboard.type("Half a thought");
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain("Half a thought");
  page.on("dialog", (question) => void question.accept());
  await page.goto(`${APP_URL}/login?addAccount=1`);
  // It opens the tab again, without the session storage.
  await page.addInitScript(() => {
    if (window.location.pathname === "/callback.html") sessionStorage.clear();
  });
  // Else the server knows who it is.
  await page.context().clearCookies();
  await signIn(page, network.account);
  await expect.poll(() => field.innerText()).toBe("Half a thought");
});

test("after signing out the account is one click away, and Back from its server leaves it so", async () => {
  const { page } = await openApp("/login");
  await signIn(page, network.account);
  await newPost(page).waitFor();
  page.once("dialog", (question) => question.accept());
  await page.goto(`${APP_URL}/?force-logout`, { waitUntil: "commit" });
  const row = page.getByRole("button", { name: `Sign in as @${network.account.handle}` });
  for (let visit = 1; visit <= 2; visit++) {
    await row.click();
    await page.waitForURL(`${DATA_SERVER_URL}/oauth/authorize**`);
    await page.goBack();
  }
});

test("Next, Back, Next", async () => {
  const { page } = await openApp("/login");
  for (let visit = 1; visit <= 2; visit++) {
    await goToAuthorizationServer(page, network.account);
    await page.goBack();
  }
  expect(await page.getByRole("alert").innerText()).toBe("");
});

test("who refuses at the server reads why", async () => {
  const { page } = await openApp("/login");
  await goToAuthorizationServer(page, network.account);
  await page.locator("input[type=password]").fill(network.account.password);
  await page.getByRole("button", { name: "Sign in" }).click();
  await page.getByRole("button", { name: "Deny access" }).click();
  await page.getByRole("alert").getByText("Login failed: ").waitFor();
  expect(page.url()).toBe(`${APP_URL}/login`);
});

test("on a device whose clock is a day ahead", async () => {
  const { page } = await openApp("/login", { initScript: setClockADayAhead });
  await signIn(page, network.account);
  await newPost(page).waitFor();
  await page.reload();
  await newPost(page).waitFor();
});

test("a sign-in that has ended at the server leads to the sign-in screen", async () => {
  const { page } = await openApp("/login");
  await signIn(page, network.account);
  await newPost(page).waitFor();
  await page.evaluate((name) => {
    const record = JSON.parse(localStorage.getItem(name) ?? "");
    localStorage.setItem(name, JSON.stringify({ ...record, refreshToken: "ended" }));
  }, `oauth_session:${network.account.did}`);
  await page.route(`${DATA_SERVER_URL}/xrpc/**`, (route) =>
    route.fulfill({
      status: 401,
      headers: { "access-control-allow-origin": "*" },
      json: { error: "invalid_token" },
    }),
  );
  await page.getByRole("link", { name: "Notifications" }).click();
  await expect.poll(() => page.url()).toBe(`${APP_URL}/login?returnTo=%2Fnotifications`);
});
