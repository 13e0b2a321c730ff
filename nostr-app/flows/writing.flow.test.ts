/*
 * Drives the post editor in a real browser and checks what becomes of a text, both on the page and
 * on two relays of the practice network. Most tests open the client as "juno", write through the
 * dialog and wait with polls, since uploads, drafts and relays answer in their own time. Posted
 * texts carry a random ending from `createText`, by which `findNotes` tells them from those of
 * other runs. Four tests start with `typeEarly`, which keeps the editor's code back until they
 * call `release`.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();

const DOT_PNG =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/** Relays that several runs share have the texts of earlier ones. */
const createText = (text: string) => `${text} ${crypto.randomUUID().slice(0, 8)}`;

/** The different events with this text that relays have. */
async function findNotes(text: string) {
  const relays = [urls.relays.ordinary, urls.relays.second].map((url = "") => new RelayControl(url));
  const events = (await Promise.all(relays.map((relay) => relay.stored({ kinds: [1] })))).flat();
  // A note that both relays have arrives twice. Keyed by its id it counts once, so a length of 1
  // means one event and not one copy.
  return [...new Map(events.map((event) => [event.id, event])).values()].filter(({ content }) =>
    content.includes(text),
  );
}

/**
 * Found by the name of the loaded editor. The field that stands in before its code has come is
 * called "New Note", so waiting for this one also waits for the code.
 */
const getEditor = (page: Page) =>
  page.getByRole("dialog").getByRole("textbox", { name: "Write something..." });
/**
 * The name has to match in full, which tells "Drafts 1" from "Drafts".
 */
const press = (page: Page, name: string) =>
  page.getByRole("dialog").getByRole("button", { name, exact: true }).click();

async function openEditor(page: Page): Promise<void> {
  await page.locator(".note-card").first().waitFor();
  await page.getByRole("navigation").getByRole("button", { name: "Post", exact: true }).click();
  await getEditor(page).waitFor();
}

test("a post names people and carries a picture; its answer names the thread", async () => {
  const page = await openClient({ account: "juno" });
  await openEditor(page);
  const greeting = createText("Lanterns at nine");
  await getEditor(page).pressSequentially(`${greeting} @edd`);
  await page.locator(".suggestion-list").getByText("Edda Rusk").click();
  await page
    .getByRole("dialog")
    .locator("input[type=file]")
    .setInputFiles({
      name: "lantern.png",
      mimeType: "image/png",
      buffer: Buffer.from(DOT_PNG, "base64"),
    });
  // The post may go out only when the address of the uploaded picture stands in the text.
  await expect.poll(() => getEditor(page).textContent()).toContain(".png");
  await press(page, "Post");
  await page.getByText("Post successful").waitFor();
  const [note] = await findNotes(`${greeting} nostr:npub1`);
  expect(note?.tags).toContainEqual(["p", getPerson("edda").pubkey]);
  expect(note?.tags.map(([name]) => name)).toContain("imeta");

  const card = page.locator(".note-card").filter({ hasText: greeting });
  await card.getByRole("button", { name: "Reply" }).click();
  const answer = createText("The bakery agrees");
  await getEditor(page).fill(answer);
  await getEditor(page).press("Control+Enter");
  await expect.poll(() => findNotes(answer)).toHaveLength(1);
  const [reply] = await findNotes(answer);
  // The fourth item of an "e" tag is its marker. An answer to the first note of a thread marks
  // that note as "root".
  expect(reply?.tags.find(([name]) => name === "e")?.[3]).toBe("root");
});

/** Opens the editor and types, while its code is held back until `release` says what becomes of it. */
async function typeEarly(text: string) {
  // The client fetches the code by itself soon after its start, and must not be faster than this test.
  const page = await openClient({ account: "juno", path: "about:blank" });
  // The empty function only satisfies the compiler: a promise runs its callback at once, so
  // `release` is the real one before the route is set up.
  let release: (end: "continue" | "abort") => void = () => {};
  const isReleased = new Promise<"continue" | "abort">((resolve) => {
    release = resolve;
  });
  // Calls `route.continue()` or `route.abort()`. Requests made after the release meet the same end
  // without waiting. The route must stand before the client is opened, or the code could slip
  // through.
  await page.route(/ComposerBody.*\.js/, async (route) => route[await isReleased]());
  await page.goto("/");
  await page.locator(".note-card").first().waitFor();
  await page.getByRole("navigation").getByRole("button", { name: "Post", exact: true }).click();
  const firstWords = page.getByRole("dialog").getByRole("textbox", { name: "New Note" });
  // The keyboard types into whatever has the focus, so the first letters would be lost without
  // this wait.
  await expect.poll(() => firstWords.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.type(text);
  return { page, release };
}

test("what is written before the editor has come stands in it afterwards", async () => {
  const { page, release } = await typeEarly("In a\nhurry");
  release("continue");
  await expect
    .poll(() => getEditor(page).evaluate((field) => field.contains(document.activeElement)))
    .toBe(true);
  await page.keyboard.type(" today");
  // The line break has become a second paragraph, and the cursor stayed behind "hurry", where the
  // typing went on.
  expect(await getEditor(page).locator("p").allTextContents()).toEqual(["In a", "hurry today"]);
});

test("a picture that is pasted before the editor has come is uploaded where it was pasted", async () => {
  const { page, release } = await typeEarly("Look:");
  // Where the focus is: until the window has come, its field takes the place of another one.
  await page.evaluate((code) => {
    const clipboardData = new DataTransfer();
    // `atob` gives a string with one character for each byte; their codes are the bytes of the
    // file.
    const bytes = Uint8Array.from(atob(code), (letter) => letter.charCodeAt(0));
    clipboardData.items.add(new File([bytes], "image.png", { type: "image/png" }));
    const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(paste);
  }, DOT_PNG);
  await page.keyboard.type("That is all.");
  release("continue");
  // The address stands between the words typed before and after the paste, although the upload
  // ended later than both.
  await expect.poll(() => getEditor(page).textContent()).toMatch(/^Look:http\S+\.pngThat is all\.$/);
});

test("no letter is lost while the editor comes on a slow processor", async () => {
  const { page, release } = await typeEarly("Who ");
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const text = "writes on does not look up, and all of it stands there.";
  // Not awaited yet: 55 letters at 60 ms each take over three seconds, so the editor replaces the
  // field while they are still being typed.
  const typing = page.keyboard.type(text, { delay: 60 });
  release("continue");
  await typing;
  await expect.poll(() => getEditor(page).textContent()).toBe(`Who ${text}`);
});

test("an editor that can't be fetched costs no words, also where the page is loaded anew for it", async () => {
  const { page, release } = await typeEarly("On a train");
  release("abort");
  const retry = page.getByRole("dialog").getByRole("button", { name: "Retry" });
  await retry.waitFor();
  // Nobody is interrupted, nor made to think that the words are gone.
  await page.keyboard.type(" home");
  const firstWords = page.getByRole("dialog").getByRole("textbox", { name: "New Note" });
  expect(await firstWords.inputValue()).toBe("On a train home");
  // Without this the route would abort the code again at "Retry", as its promise stays settled
  // with "abort".
  await page.unrouteAll({ behavior: "wait" });
  await retry.click();
  // Browsers that ask again for code that has failed need no new page.
  const reopen = page.getByRole("navigation").getByRole("button", { name: "Post", exact: true });
  await getEditor(page).or(reopen).waitFor();
  // After a reload the dialog is closed, and the words must come back when it is opened again.
  if (await reopen.isVisible()) await openEditor(page);
  await expect.poll(() => getEditor(page).textContent()).toBe("On a train home");
});

test("what was being written when the page ended is a draft afterwards, and goes out once", async () => {
  const page = await openClient({ account: "juno" });
  await openEditor(page);
  const beginning = createText("Half a thought");
  await getEditor(page).fill(beginning);
  await page.reload();
  await openEditor(page);
  // The number in the button's name shows that exactly one draft was kept.
  await press(page, "Drafts 1");
  await page.getByRole("dialog").getByText(beginning).click();
  await getEditor(page).press("End");
  await getEditor(page).pressSequentially(", now whole");
  await press(page, "Post");
  await expect.poll(() => findNotes(`${beginning}, now whole`)).toHaveLength(1);
  await openEditor(page);
  // The name without a number shows that sending the post has removed its draft.
  await page.getByRole("dialog").getByRole("button", { name: "Drafts", exact: true }).waitFor();
});

test("a post written without a connection waits until the user sends it again", async () => {
  const page = await openClient({ account: "juno" });
  await openEditor(page);
  // Only now, because opening the editor may need the network for its code.
  await page.context().setOffline(true);
  const text = createText("Written in the tunnel");
  await getEditor(page).fill(text);
  await press(page, "Post");
  const notice = page.getByText('It waits until you press "Retry".');
  await notice.waitFor();
  await page.context().setOffline(false);
  await page.reload();
  // Being online again must not clear the notice: the post still waits for "Retry".
  await notice.waitFor();
  await page.getByRole("button", { name: "Open drafts" }).click();
  await page.getByRole("dialog").getByText(text).waitFor();
  await press(page, "Retry");
  await page.getByText("Post successful").waitFor();
  expect(await findNotes(text)).toHaveLength(1);
  await page.getByText("No drafts yet").waitFor();
});

test("GIFs go on coming after an interruption, and the one that is pressed stands in the post", async () => {
  const page = await openClient({ account: "juno" });
  await openEditor(page);
  await press(page, "Emoji");
  await page.getByRole("button", { name: "GIF", exact: true }).click();
  await page.getByRole("button", { name: "Trending" }).click();
  const cells = page.locator(".gif-cell");
  await expect.poll(() => cells.count()).toBe(24);
  // Listening starts before the scrolling, so that the failure can't be missed.
  const more = page.waitForEvent("requestfailed");
  await page.context().setOffline(true);
  await page.locator(".gif-grid").evaluate((grid) => grid.scrollTo(0, grid.scrollHeight));
  await more;
  await page.context().setOffline(false);
  // Nobody scrolls again: the grid has to ask once more by itself.
  await expect.poll(() => cells.count()).toBeGreaterThan(24);
  await cells.first().getByRole("button").first().click();
  await expect.poll(() => getEditor(page).textContent()).toContain(".gif");
});
