/*
 * Drives the composer in a window of its own and checks what survives when that window is loaded
 * again, when the post it refers to can't be fetched, and when the answer to an edit is lost. The
 * first two tests go through openWindow, which posts as oda, opens that post in the client and
 * lets a Kind's open function lead from there to the popup. A Kind pairs this way in with what it
 * should give, from the window's title to the fields of the sent post. The last two tests open
 * their popups themselves and look at language and links.
 */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { PracticeControl } from "../../practice/control.ts";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { actAs } from "./actAs.ts";

/** An origin of its own: the other flows notice nothing of what the server does to these. */
const HOST = "window.localhost";

const TEXT = "The key is under the mat";

/**
 * The post that the client has opened, as against others on the same page.
 */
const getHero = (page: Page) => page.locator(".status-deck .hero");
const getField = (page: Page) => page.locator(".compose-field");
const openMenu = (page: Page) =>
  getHero(page).getByRole("button", { name: "More", exact: true }).first().click();

/**
 * Returns once the button is pressed and doesn't wait for the popup: the caller must be listening
 * for it already, or the event may be over.
 */
async function popOut(page: Page): Promise<void> {
  await getField(page).waitFor();
  await page.getByRole("button", { name: "Pop out" }).click();
}

/**
 * One way into the window and what is expected of it; test.each puts the name into the test's
 * title through $name.
 */
interface Kind {
  name: string;
  /**
   * Goes to toMatch, so a plain string would have to be only a part of the window's title.
   */
  title: string | RegExp;
  /** From the post's page to the window */
  open: (page: Page) => Promise<void>;
  /** What stands in it before anybody writes; an answer to oneself mentions nobody. */
  start: string;
  /** Of what is sent from there */
  result: object;
  /**
   * The message that stands in place of the field when a reload can't fetch the post.
   */
  failure: string;
}

/**
 * Kept apart from the list because the test of the lost answer needs this kind alone.
 */
const EDIT: Kind = {
  name: "an edit",
  title: /^Editing source status/,
  async open(page) {
    await openMenu(page);
    await page.getByRole("menuitem", { name: /^Edit/ }).click();
    // The field can be there before the post's text is. Popping out only once it has filled makes
    // the window start from that text.
    await expect.poll(() => getField(page).inputValue()).not.toBe("");
    await popOut(page);
  },
  start: TEXT,
  result: { visibility: "private", edited_at: expect.any(String) },
  failure: "Unable to load post.",
};

const KINDS: Kind[] = [
  {
    name: "an answer for followers",
    title: /^Replying to @oda/,
    // With Shift the press opens the window directly, so this way has no popOut.
    open: (page) =>
      getHero(page)
        .locator(".reply-button")
        .click({ modifiers: ["Shift"] }),
    start: "",
    result: { visibility: "private", in_reply_to_id: expect.any(String) },
    failure: "Error fetching reply-to status!",
  },
  EDIT,
  {
    name: "a quote",
    title: /^Compose/,
    // The key is meant for the focused post, hence the focus first. It opens the composer inside
    // the page, and popOut then moves it.
    async open(page) {
      await getHero(page).focus();
      await page.keyboard.press("q");
      await popOut(page);
    },
    start: "",
    result: { quote: expect.any(Object) },
    failure: "Error fetching quoted status!",
  },
];

/**
 * Gives the popup with its composer ready, the id of the post it is about, and a control whose
 * rules are cleared when the test ends, also when it fails.
 */
async function openWindow({ open }: Kind): Promise<{ popup: Page; id: string; control: PracticeControl }> {
  // The answer and the edit are later expected to be "private" as well, which shows that they take
  // the visibility over from this post.
  const { id } = await actAs("oda", "statuses", { status: TEXT, visibility: "private" });
  const page = await openClient({ account: "oda", path: `/#/s/${id}`, hostName: HOST });
  await getHero(page).waitFor();
  // The wait for the popup begins together with the press; begun afterwards, it could miss the
  // event.
  const [popup] = await Promise.all([page.waitForEvent("popup"), open(page)]);
  // Until the post has come, an edit without changes can't be told from one that has gone out.
  await popup.locator("#compose-form:not([inert])").waitFor();
  // Once there is a listener, Playwright leaves the dialogs to it. Accepting lets a reload go on
  // if the page asks whether to leave.
  popup.on("dialog", (dialog) => dialog.accept());
  const { urls } = getClient<MastodonNetwork>();
  const control = new PracticeControl(urls.first);
  onTestFinished(() => control.clear());
  return { popup, id, control };
}

// Loads the window again untouched, then with changed text, then with its post out of reach, and
// at last sends from it. The new text has to come through the failure too, since "Try again" must
// bring it back into the field.
test.each(KINDS)("a window loaded again goes on with $name, or says why it can't", async (kind) => {
  const { popup, id, control } = await openWindow(kind);
  // The title is read after the field has come, and shows that the window still knows what kind of
  // post it is writing.
  const reload = async () => {
    await popup.reload();
    await getField(popup).waitFor();
    expect(await popup.title()).toMatch(kind.title);
  };
  await reload();
  await expect.poll(() => getField(popup).inputValue()).toBe(kind.start);
  await getField(popup).fill("It lies in the shed now");
  await reload();
  await expect.poll(() => getField(popup).inputValue()).toBe("It lies in the shed now");

  const origin = getClient().clientUrl.replace("localhost", HOST);
  await control.drop(`/statuses/${id}`, { origin });
  // Not the helper above, which would wait for a field that must not appear here.
  await popup.reload();
  await popup.getByText(kind.failure).waitFor();
  await popup.getByText("It lies in the shed now").waitFor();
  expect(await getField(popup).count()).toBe(0);
  // Has to come before the press, or the new try would be dropped like the first.
  await control.clear();
  await popup.getByRole("button", { name: "Try again" }).click();
  await expect.poll(() => getField(popup).inputValue()).toBe("It lies in the shed now");

  // A closed window tells nobody what it was answered.
  await popup.evaluate(() => {
    window.close = () => {};
  });
  // An edit goes out by PUT and a new post by POST, so the filter takes both.
  const [sent] = await Promise.all([
    popup.waitForResponse((response) => /^(POST|PUT)$/.test(response.request().method()) && response.ok()),
    popup.locator("button[type=submit]").click(),
  ]);
  expect(await sent.json()).toMatchObject(kind.result);
});

// The server takes the edit, but the window hears nothing, shows an error and stays open. Loaded
// again, it finds the post already holding its text and closes by itself.
test("a window that is loaded again after its edit has gone out is done", async () => {
  const { popup, id, control } = await openWindow(EDIT);
  await getField(popup).fill("It lies in the shed now");
  const origin = getClient().clientUrl.replace("localhost", HOST);
  await control.loseAnswer(`/statuses/${id}`, { method: "PUT", origin });
  await popup.locator("button[type=submit]").click();
  await popup.locator(".toastify.alert").first().waitFor();
  // Listens before the reload, because the window may close while it is still loading. That can
  // also make the reload reject, which is why its error is swallowed; the close event is what
  // counts.
  const closed = popup.waitForEvent("close");
  await popup.reload().catch(() => {});
  await closed;
});

test("a window speaks the language of its page, also where only the address names it", async () => {
  const page = await openClient({ account: "oda", path: "/?lang=fa-IR#/", hostName: HOST });
  const button = page.locator("#compose-button");
  const [popup] = await Promise.all([page.waitForEvent("popup"), button.click({ modifiers: ["Shift"] })]);
  await getField(popup).waitFor();
  expect(await popup.locator("html").getAttribute("lang")).toBe("fa-IR");
});

test("what the answered post leads to opens beside the window, in the client", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await page.locator("#home-page .timeline-item").first().click();
  // Without Shift the answer opens inside the page, and popOut moves it from there.
  await getHero(page).locator(".reply-button").click();
  const [popup] = await Promise.all([page.waitForEvent("popup"), popOut(page)]);
  const author = popup.locator(".compose-preview .name-text").first();
  const [beside] = await Promise.all([popup.waitForEvent("popup"), author.click()]);
  await beside.locator(".account-info").waitFor();
  // The path "/" shows that the link led to the client, and the one field that the composer's
  // window has not gone there itself.
  expect([new URL(beside.url()).pathname, await getField(popup).count()]).toEqual(["/", 1]);
});
