/*
 * Writes a text in the composer, tries to lose it in many ways and checks that it can still be
 * found. Each trial takes the page with the written text, does its damage and returns the page on
 * which to look, which may be another tab or a popup. One test runs them all: it types, calls the
 * trial and then searches the fields and the drafts of the returned page. Tabs of one trial share
 * a browser context and so its storage, which is how a new tab can find what a lost one had
 * written.
 */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { PracticeControl } from "../../practice/control.ts";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import type {} from "../core/state/states.ts";

const TEXT = "Three pages about the lighthouse, and not a copy of them";

/** An origin of its own: the other flows notice nothing of what the server does to these. */
const HOST = "drafts.localhost";

/**
 * Gives the origin along with the control, because the rules must name it to hit this file's
 * requests and no others. They are cleared when the test ends, also when it fails.
 */
function getControl() {
  const { clientUrl, urls } = getClient<MastodonNetwork>();
  const control = new PracticeControl(urls.first);
  onTestFinished(() => control.clear());
  return { control, origin: clientUrl.replace("localhost", HOST) };
}

const getField = (page: Page) => page.locator(".compose-field");
/**
 * Only registers the answer, so it must be called before the step that raises the question.
 */
const answerQuestions = (page: Page, isYes: boolean) =>
  page.on("dialog", (dialog) => (isYes ? dialog.accept() : dialog.dismiss()));

/**
 * The new tab belongs to the same context and reads the same storage. It is opened while the first
 * still lives; the trials reload it after that one has gone, so that it reads what was stored
 * last.
 */
async function openAgain(page: Page): Promise<Page> {
  const next = await page.context().newPage();
  await next.goto("/");
  return next;
}

/**
 * Takes the tokens out of the stored accounts from a second tab, and returns a function that puts
 * the old text back.
 */
async function logOutElsewhere(page: Page): Promise<() => Promise<void>> {
  const other = await page.context().newPage();
  // A plain file of the same origin: its tab can reach the storage, but no client runs there that
  // could write to it as well.
  await other.goto("/version.json");
  const accounts = await other.evaluate(() => localStorage.getItem("accounts") ?? "");
  const setAccounts = (text: string) =>
    other.evaluate((value) => localStorage.setItem("accounts", value), text);
  // Drops the token and keeps the rest, so { info, accessToken } becomes { info }: the account is
  // still known, but logged out.
  const loggedOut = JSON.parse(accounts).map(
    ({ accessToken: _, ...account }: object & { accessToken: string }) => account,
  );
  await setAccounts(JSON.stringify(loggedOut));
  return () => setAccounts(accounts);
}

/** Each tries to lose what was written, and gives the page on which it should be. */
const TRIALS: [name: string, lose: (page: Page) => Promise<Page>][] = [
  [
    "Escape, and no to the question",
    async (page) => {
      answerQuestions(page, false);
      await page.keyboard.press("Escape");
      return page;
    },
  ],
  [
    "a press beside the sheet",
    async (page) => {
      await page.mouse.click(20, 20);
      return page;
    },
  ],
  [
    "Back",
    async (page) => {
      answerQuestions(page, false);
      // If the client holds the step back, goBack never finishes. The timeout ends the wait, and
      // its error is expected.
      await page.goBack({ timeout: 2000 }).catch(() => {});
      return page;
    },
  ],
  [
    "a reload",
    async (page) => {
      // Yes lets the reload happen, so the text has to come back from storage.
      answerQuestions(page, true);
      await page.reload();
      return page;
    },
  ],
  [
    "the end of the tab, right after the last word",
    async (page) => {
      const next = await openAgain(page);
      await page.close();
      await next.reload();
      return next;
    },
  ],
  [
    "a crash",
    async (page) => {
      const next = await openAgain(page);
      // A crashed page runs no code at its end. Whatever the next tab finds must have been stored
      // during these nine seconds.
      await page.waitForTimeout(9000);
      // Ends the page's process, so the navigation itself fails and its error is swallowed.
      await page.goto("chrome://crash").catch(() => {});
      await page.close();
      await next.reload();
      return next;
    },
  ],
  [
    "a full disk that has room again later",
    async (page) => {
      // Makes writes to IndexedDB throw in this tab for six seconds, as a full disk would, and
      // then puts the real method back.
      await page.evaluate(() => {
        const { put } = IDBObjectStore.prototype;
        IDBObjectStore.prototype.put = () => {
          throw new DOMException("Full", "QuotaExceededError");
        };
        setTimeout(() => {
          IDBObjectStore.prototype.put = put;
        }, 6000);
      });
      // Six seconds of failing writes leave 5.5 in which the client can try again, without another
      // key being pressed.
      await page.waitForTimeout(11_500);
      const next = await openAgain(page);
      await page.close({ runBeforeUnload: false });
      await next.reload();
      return next;
    },
  ],
  [
    "another post that is to be answered while this one is minimised",
    async (page) => {
      await page.getByRole("button", { name: "Minimize" }).click();
      await page.locator("#home-page .timeline-item").first().click();
      await page.locator(".status-deck .hero .reply-button").click();
      // The message shows that the minimised post was noticed and not replaced by the new answer.
      await page.getByText("A draft post is currently minimized.").waitFor();
      return page;
    },
  ],
  [
    "an account that was logged out in another tab",
    async (page) => {
      // Sending must fail for want of a token. The tokens are put back before the check, as if the
      // person had logged in again.
      const logIn = await logOutElsewhere(page);
      await page.keyboard.press("Control+Enter");
      await page.getByText("Login required.").first().waitFor();
      await logIn();
      return page;
    },
  ],
  [
    "a session that the server has ended",
    async (page) => {
      const { control, origin } = getControl();
      // Here the client still has its token, and learns from the 401 that it is no longer good.
      const answer = { status: 401, body: { error: "The access token was revoked" } };
      await control.add({ match: "/api/", origin, answer });
      await page.keyboard.press("Control+Enter");
      await page.getByText("Login required.").waitFor();
      return page;
    },
  ],
  [
    "a server that stands still, and no to the question whether to give up",
    async (page) => {
      answerQuestions(page, false);
      const { control, origin } = getControl();
      // The request is neither answered nor refused, so the composer goes on loading. Closing it
      // then raises the question that is answered with no.
      await control.hold("/api/v1/statuses", { method: "POST", origin });
      await page.keyboard.press("Control+Enter");
      await page.locator(".composer .loader").first().waitFor();
      await page.getByRole("button", { name: "Close" }).last().click();
      return page;
    },
  ],
  [
    "a window of its own whose opener has gone",
    async (page) => {
      const [popup] = await Promise.all([
        page.waitForEvent("popup"),
        page.getByRole("button", { name: "Pop out" }).click(),
      ]);
      await getField(popup).waitFor();
      // The text can't go back into a page that is gone, so the popup has to say so and keep it.
      // That makes the popup the page to search.
      await page.close();
      await popup.getByRole("button", { name: "Pop in" }).click();
      await popup.getByText("Looks like you closed the parent window.").waitFor();
      return popup;
    },
  ],
  [
    "all sheets closed by a script of the page",
    async (page) => {
      // Changes the state directly and so passes by the composer's own way of closing. The text is
      // then looked for among the drafts.
      await page.evaluate(() => {
        const { __STATES__: states } = globalThis;
        if (states) states.showCompose = false;
      });
      await page.getByRole("button", { name: "Unsent drafts" }).click();
      return page;
    },
  ],
];

test.each(TRIALS)("a text survives %s", async (_name, lose) => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await page.locator("#home-page .timeline-item").first().waitFor();
  await page.locator("#compose-button").click();
  await getField(page).fill(TEXT);
  const found = await lose(page);
  const holdsText = () =>
    found.evaluate((text) => {
      // The whole text must match, in a field or on the button of a draft; a part of it does not
      // count.
      const fields = [...document.querySelectorAll<HTMLTextAreaElement>(".compose-field")];
      const drafts = [...document.querySelectorAll(".draft-button")];
      return fields.some(({ value }) => value === text) || drafts.some((draft) => draft.textContent === text);
    }, TEXT);
  await expect.poll(holdsText).toBe(true);
  // What closes it may take a moment.
  await found.waitForTimeout(300);
  expect(await holdsText()).toBe(true);
});
