/*
 * Plays the composer through in a real browser: drafts, windows of its own, edits, input methods,
 * quotes and attachments. The tests open a client page with `openClient`, write a text, disturb it
 * by a reload, a blocked window or a failing answer, and then read either the page or the posts
 * from `listPosts`. `mark` goes into nearly every text, so that locators and checks find that text
 * again. Storage, the network rules from `getControl` and the routes of the browser context are
 * shared by the steps of a test, so a fault has to be set up before the step that meets it.
 */
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import {
  attach,
  createPicture,
  failToHear,
  getControl,
  getField,
  getOrigin,
  HOST,
  listPosts,
  mark,
  openComposer,
  openDrafts,
  POSTS,
  popOut,
  send,
  sendAndOpen,
  waitForEnd,
} from "./composer.ts";

test("a text survives a reload, and goes on as a draft after a lost answer", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  // A dialog that has a listener must be answered, or the page hangs. Accepting lets the reload go
  // on even if the page asks whether to leave.
  page.on("dialog", (dialog) => dialog.accept());
  await openComposer(page, `Box twelve got a blankte ${mark}`);
  // This is the first attempt to send, with the spelling "blankte". The text has to outlast both
  // this failure and the reload after it.
  await failToHear(page, getControl());
  await page.reload();
  await openDrafts(page);
  await page.locator(".draft-button").getByText(mark).click();
  await getField(page).fill(`Box twelve got a blanket ${mark}`);
  await send(page);
  await waitForEnd(page);
  const posts = await listPosts(page);
  // One comparison covers number and wording: a second post would make the list longer, and a post
  // that still says "blankte" would give false.
  expect(posts.map(({ content }) => content.includes("blanket"))).toEqual([true]);
  await page.reload();
  // Zero drafts proves something only once the page is drawn. Without this wait the count would be
  // taken from a page that is still empty.
  await page.locator("#home-page .timeline-item").first().waitFor();
  expect(await page.getByText("Unsent drafts").count()).toBe(0);
});

test("a text moves into a window of its own, stays there through a reload, and comes back", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Lantern oil ${mark}`);
  await attach(page, "teal", "The sea");
  await page.getByRole("button", { name: "Schedule post" }).click();
  // A change to another account that was called off.
  await page.evaluate(() => {
    // The copy differs from the real account in its id alone. The page is not reloaded, so it goes
    // on as the account it was opened with while the storage already names "other". A new window
    // that believed the storage would look for the text under the wrong account.
    const [own] = JSON.parse(localStorage.accounts);
    const other = { ...own, info: { ...own.info, id: "other" } };
    localStorage.accounts = JSON.stringify([own, other]);
    sessionStorage.currentAccount = "other";
  });
  const popup = await popOut(page);
  // The text may be open in one place only, so the composer of the first page has to go once the
  // window has taken over.
  await waitForEnd(page);
  expect(await getField(popup).inputValue()).toContain(mark);

  // The change is made in the window alone. Finding "wicks" later therefore proves that the
  // window's own state was kept and handed back, not the text it was opened with.
  await getField(popup).fill(`Lantern oil and wicks ${mark}`);
  popup.on("dialog", (dialog) => dialog.accept());
  await popup.reload();
  // The text is put back some time after the page has loaded, so a single look right after the
  // reload could find the field empty or not there at all.
  await expect.poll(() => getField(popup).inputValue()).toContain("wicks");
  await popup.getByRole("button", { name: "Pop in" }).click();
  await expect.poll(() => getField(page).inputValue()).toContain("wicks");
  // The schedule and the picture were set before the first move, so they have gone through two
  // moves and a reload by now, not just the text.
  expect(await page.locator("input[name=scheduledAt]").count()).toBe(1);
  expect(await page.getByPlaceholder("Image description").inputValue()).toBe("The sea");
  // `decode()` rejects if the picture can't be loaded. A preview that still points at data
  // belonging to the window would have its element here, but fail at this line.
  await page.locator(".media-preview img").evaluate((image: HTMLImageElement) => image.decode());
  await expect.poll(() => popup.isClosed()).toBe(true);
});

test("a text whose new window never loads is among the drafts", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Nobody opens the window ${mark}`);
  // The route is set on the context because the request comes from a new window. One set on `page`
  // would not cover it.
  await page.context().route("**/compose/", (route) => route.abort());
  // The window is closed without ever having shown a composer, so nothing in it can have saved the
  // text. The draft found below must come from the first page.
  await (await popOut(page)).close();
  await waitForEnd(page);
  await page.reload();
  await openDrafts(page);
  await page.locator(".draft-button").getByText(mark).waitFor();
});

test("a text that is open in one tab is no draft in another", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Still writing ${mark}`);
  // Minimising keeps the text open in this tab, which is what sets it apart from a draft that was
  // left behind.
  await page.getByRole("button", { name: "Minimize" }).click();
  const other = await page.context().newPage();
  await other.goto("/");
  await other.locator("#home-page .timeline-item").first().waitFor();
  // A wrong notice could come a little after the timeline. The check for nothing can't be polled,
  // as it would pass at once, so it gets a fixed pause instead.
  await other.waitForTimeout(500);
  expect(await other.getByText("Unsent drafts").count()).toBe(0);
});

test("an edit with pictures keeps what was not changed, and brings what was", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Two skies ${mark}`);
  await attach(page, "teal", "Morning");
  await attach(page, "navy", "Evening");
  await sendAndOpen(page);
  const [before] = await listPosts(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByText(mark).waitFor();
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  // Choosing "Edit" doesn't fill the field at once, so the text is waited for before anything is
  // changed.
  await expect.poll(() => getField(page).inputValue()).toContain(mark);
  // The last description belongs to the second picture. "Evening" becomes "Night", while "Morning"
  // is left untouched.
  await page.locator(".media-attachment textarea").last().fill("Night");
  await send(page);
  await waitForEnd(page);
  const [after] = await listPosts(page);
  // Equal ids mean that the edit kept the uploaded pictures and their order instead of attaching
  // new ones. `toMatchObject` also compares the length of the list, so a third or a lost picture
  // fails too.
  expect(after?.media_attachments).toMatchObject([
    { id: before?.media_attachments[0]?.id, description: "Morning" },
    { id: before?.media_attachments[1]?.id, description: "Night" },
  ]);
});

test("an edit moves into a window once that is there, and is sent from it", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Ten boats ${mark}`);
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  // Filling has to wait for the old text. If that came in later, it would overwrite "Eleven
  // boats".
  await expect.poll(() => getField(page).inputValue()).toContain(mark);
  await getField(page).fill(`Eleven boats ${mark}`);

  // In the first round the window can't load. Unlike a new post, an edit must then stay where it
  // is, with its change.
  await page.context().route("**/compose/", (route) => route.abort());
  await (await popOut(page)).close();
  // Gives a wrong move time to happen. The field holds "Eleven" from the start, so without the
  // pause the check would pass before the page could react.
  await page.waitForTimeout(300);
  expect(await getField(page).inputValue()).toContain("Eleven");

  // The pattern has to be the same as in `route`, or the second window would be blocked as well.
  await page.context().unroute("**/compose/");
  const popup = await popOut(page);
  await waitForEnd(page);
  await expect.poll(() => getField(popup).inputValue()).toContain("Eleven");
  await popup.locator("button[type=submit]").click();
  // `hero` belongs to the first page, while the edit was sent from the popup. The new text must
  // therefore reach a page that didn't send it.
  await hero.getByText("Eleven boats").waitFor();
});

/** Publishes a post and begins to change it. */
async function beginEdit(page: Page) {
  page.on("dialog", (dialog) => dialog.accept());
  await openComposer(page, `Three lamps ${mark}`);
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  // Waits for the published text before filling, for a late answer would replace "Four lamps" by
  // "Three lamps".
  await expect.poll(() => getField(page).inputValue()).toContain(mark);
  await getField(page).fill(`Four lamps ${mark}`);
  // The caller gets the locator, not an element. It is looked up anew at each use and so still
  // works after a reload.
  return hero;
}

/** Phones end browsers in the background. The same tabs open again, with their history alone. */
const loseTabStorage = (page: Page) => page.addInitScript(() => sessionStorage.clear());

test("what was typed in a form is there after the end of the whole browser, for the account of its tab", async () => {
  const page = await openClient({ account: "ilse", hostName: HOST, path: "/#/l" });
  const openForm = () => page.getByRole("button", { name: "New list" }).click();
  await openForm();
  await page.getByLabel("Name").fill(`Keepers ${mark}`);
  // Puts a copy with the id "first" before the real account, so `[own]` becomes `[first, own]`. A
  // client that fell back on the first account in the list would look for the form under the wrong
  // one.
  await page.evaluate(() => {
    const [own] = JSON.parse(localStorage.accounts);
    const first = { ...own, info: { ...own.info, id: "first" } };
    localStorage.accounts = JSON.stringify([first, own]);
  });
  // Clears nothing yet: an init script runs at each later load, before the page's own scripts. It
  // must be added before the reload, which then starts without anything in `sessionStorage`.
  await loseTabStorage(page);
  await page.reload();
  await openForm();
  expect(await page.getByLabel("Name").inputValue()).toBe(`Keepers ${mark}`);
});

test.each([
  { end: "a reload", isBrowserEnded: false },
  { end: "the end of the whole browser", isBrowserEnded: true },
])("an edit goes on after $end", async ({ isBrowserEnded }) => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const hero = await beginEdit(page);
  // The two cases differ in this line alone. With it the tab's storage is gone at every later
  // load, so the edit has to be found again by other means.
  if (isBrowserEnded) await loseTabStorage(page);
  await page.reload();
  await expect.poll(() => getField(page).inputValue()).toBe(`Four lamps ${mark}`);
  await send(page);
  await waitForEnd(page);
  await hero.getByText("Four lamps").waitFor();
  await page.reload();
  await hero.getByText("Four lamps").waitFor();
  // After the second reload the edit is done and must not open again. The second of waiting leaves
  // room for a composer that would come up late.
  await page.waitForTimeout(1000);
  expect(await getField(page).count()).toBe(0);
});

test("an edit that was out when the page ended is called so after a reload", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await beginEdit(page);
  const control = getControl();
  // Aimed at `PUT` below the posts' address, which is how an edit is sent. The "Post updated"
  // message after the reload shows that the change did arrive, though the page was not told.
  await control.loseAnswer(`${POSTS}/`, { method: "PUT", origin: getOrigin() });
  await send(page);
  // The reload may come only after the page has noticed the failure. An earlier one could cut off
  // the request itself, and then there would be no change to report.
  await page.locator(".toastify.alert").first().waitFor();
  await page.reload();
  await page.getByText("Post updated. Check it out.").waitFor();
  expect(await getField(page).count()).toBe(0);
});

test("an edit whose text can't be fetched changes nothing", async () => {
  const page = await openClient({ account: "ilse", hostName: HOST });
  const control = getControl();
  await openComposer(page, `Engines off ${mark}`);
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByText(mark).waitFor();
  // Added only after the post is out and shown, so that the failure meets the edit's request for
  // the source and nothing before it.
  await control.add({ match: "/source", origin: getOrigin(), answer: { status: 500 } });
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await page.getByText("Your server gave no answer. Try again in a moment.").waitFor();
  // An error message alone is not enough: no composer may stay open, since an empty one could be
  // sent over the existing text.
  await waitForEnd(page);
});

test.each([
  ["Japanese", "にほん", "日本"],
  ["Arabic", "مرح", "مرحبا"],
])(
  "%s is written with an input method, whose Enter chooses nothing and sends nothing",
  async (_name, typed, chosen) => {
    const page = await openClient({ account: "oda", hostName: HOST });
    await openComposer(page);
    await getField(page).focus();
    // Playwright's keyboard has no input method, so the composition is driven through the DevTools
    // protocol, which needs a Chromium browser.
    const keyboard = await page.context().newCDPSession(page);
    // Both typed texts are three characters long, so 3 puts the caret at their end. From here on a
    // composition is open, and the Enter below falls into it.
    await keyboard.send("Input.imeSetComposition", { text: typed, selectionStart: 3, selectionEnd: 3 });
    await page.keyboard.press("Enter");
    await keyboard.send("Input.imeSetComposition", { text: chosen, selectionStart: 2, selectionEnd: 2 });
    // Ends the composition by committing the chosen text. Only then do the ordinary keys follow,
    // with Control+Enter as the one press that may send.
    await keyboard.send("Input.insertText", { text: chosen });
    await page.keyboard.type(` ${mark}`);
    await page.keyboard.press("Control+Enter");
    await waitForEnd(page);
    // A list of exactly one post shows that the Enter in the composition sent nothing. A post sent
    // at that point would stand here as a second entry.
    expect((await listPosts(page)).map(({ content }) => content)).toEqual([
      expect.stringContaining(`${chosen} ${mark}`),
    ]);
  },
);

test.each([
  ["phone", { width: 390, height: 844 }],
  ["desk", { width: 1280, height: 700 }],
])("on a %s two messages at once leave a long text free", async (_name, viewport) => {
  const page = await openClient({ account: "oda", hostName: HOST, viewport });
  await openComposer(page, "Low tide\n".repeat(30));
  // The calls have to turn up as `.toastify.alert` elements, since these are what `measure`
  // counts.
  await page.evaluate(() => {
    for (const place of [1, 2]) alert(`Attachment #${place} failed`);
  });
  const measure = () =>
    page.evaluate(() => {
      // Returns the number of messages, whether the field starts at or below the lowest of them,
      // and whether more than 100 px of it are left. The number is needed: without messages
      // `Math.max()` is -Infinity, and the second value would be true for nothing.
      const alerts = [...document.querySelectorAll(".toastify.alert")];
      const end = Math.max(...alerts.map((alert) => alert.getBoundingClientRect().bottom));
      const text = document.querySelector(".compose-field")?.getBoundingClientRect();
      return [alerts.length, (text?.top ?? 0) >= end, (text?.height ?? 0) > 100];
    });
  // Polled because messages and layout may still be moving. All three values have to hold at the
  // same moment.
  await expect.poll(measure).toEqual([2, true, true]);
});

test("whoever types on at once loses no letter, neither in a new post nor in a minimised one", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page);
  // Nothing is clicked first, so the field must already have the focus when the composer opens.
  await page.keyboard.type("Low tide");
  await page.getByRole("button", { name: "Minimize" }).click();
  await page.locator("#compose-button.min").waitFor();
  // On a slow device the next letter is there before anything else can run.
  const hearsNextLetter = await page.evaluate(async () => {
    const press = { key: "c", code: "KeyC", keyCode: 67, bubbles: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", press));
    // `await null` gives way to microtasks only. Timers, frames and network answers can't run in
    // these hundred steps, so the focus must have moved by the key's own handler or by promises
    // that follow directly.
    for (let step = 0; step < 100; step++) await null;
    return document.activeElement?.matches(".compose-field");
  });
  expect(hearsNextLetter).toBe(true);
  await page.keyboard.type(" at six");
  // The made-up key press types no letter itself, so a "c" in the text would come from the client.
  // The new words have to land behind the old ones, which also fixes where the caret stands.
  expect(await getField(page).inputValue()).toBe("Low tide at six");
});

test.each([390, 1280])(
  "an answer that is minimised to read on in its post can be gone on with there, %i px wide",
  async (width) => {
    const page = await openClient({ account: "oda", hostName: HOST, viewport: { width, height: 800 } });
    await page
      .locator("#home-page .timeline-item")
      .first()
      .click({ position: { x: 80, y: 8 } });
    await page.locator(".status-deck .hero .reply-button").click();
    await getField(page).fill(`Before I answer ${mark}`);
    await page.getByRole("button", { name: "Minimize" }).click();
    await page.locator("#compose-button").click();
    // The post being answered is still open beside or behind the composer, and both widths must
    // bring the field back into view.
    expect(await getField(page).isVisible()).toBe(true);
    expect(await getField(page).inputValue()).toContain(mark);
  },
);

test("a pasted link becomes a quote, and a reopened draft never pushes a minimised text away", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const { posts } = getClient<MastodonNetwork>().urls;
  await openComposer(page, `${mark} `);
  await getField(page).focus();
  // A paste event made by a script inserts nothing. The handlers get the link from
  // `clipboardData`, and `insertText` then does what the browser would have done, including the
  // input event.
  await page.evaluate((url) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", url);
    const field = document.querySelector<HTMLTextAreaElement>(".compose-field");
    field?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
    document.execCommand("insertText", false, url);
  }, posts.night ?? "");
  await page.getByRole("button", { name: "Turn into quote" }).click();
  await page.locator(".quote-preview .status").waitFor();
  // The link must be gone from the text once it is a quote. What is left is the mark and blanks,
  // which `trim` takes off.
  expect((await getField(page).inputValue()).trim()).toBe(mark);

  await page.getByRole("button", { name: "Minimize" }).click();
  await page.evaluate(async () => {
    const { __ACCOUNT__: account, __STATES__: states } = globalThis;
    // Opened without a version, so the existing database is used as it is and no upgrade starts.
    const opening = indexedDB.open("drafts-db");
    const database = await new Promise<IDBDatabase>((done) => {
      opening.onsuccess = () => done(opening.result);
    });
    // The key begins with the current account, which makes the record one of this account's
    // drafts. Its `uid` differs from that of the minimised text, so it doesn't replace that one.
    const key = `${account}#other`;
    const record = { key, replyTo: null, quote: null, state: "unsaved", updatedAt: 1 };
    const draftStatus = { uid: "other", status: "Another text" };
    const changes = database.transaction("drafts-store", "readwrite");
    changes.objectStore("drafts-store").put({ ...record, draftStatus }, key);
    // The list is opened only after the transaction is complete. Otherwise it might be read before
    // the draft is in it.
    await new Promise((done) => {
      changes.oncomplete = done;
    });
    if (states) states.showDrafts = true;
  });
  await page.locator(".draft-button").click();
  await page.getByText("A draft post is currently minimized.").waitFor();
  // Choosing the draft changes neither side: the minimised text keeps its mark, and the draft is
  // still in the list.
  expect((await getField(page).inputValue()).trim()).toBe(mark);
  expect(await page.locator(".draft-button").textContent()).toBe("Another text");
});

test("a GIF is found and attached, and a picture described by a service or by itself", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  resolveLocalhostNames();
  const service = new URL(getClient<MastodonNetwork>().urls.first);
  service.hostname = "gifs.localhost";
  // Requests to the GIF service are fetched from a local one instead, with path and query
  // unchanged. The page has another origin than that address, so the answer needs the header that
  // allows it to be read.
  await page.context().route("https://api.giphy.com/**", async (route) => {
    const { pathname, search } = new URL(route.request().url());
    const answer = await fetch(new URL(pathname + search, service));
    await route.fulfill({ json: await answer.json(), headers: { "access-control-allow-origin": "*" } });
  });
  await openComposer(page, mark);
  await page.evaluate(() => {
    const { __STATES__: states } = globalThis;
    // Both features depend on settings, which are changed in the running page, before their
    // buttons are looked for.
    if (states) Object.assign(states.settings, { composerGIFPicker: true, mediaAltGenerator: true });
  });
  await page.getByRole("button", { name: "Add GIF" }).click();
  await page.getByPlaceholder("Search GIFs").fill("cat");
  await page.keyboard.press("Enter");
  await page.locator(".gif-button").first().click();
  await page.getByPlaceholder("Video description").waitFor();

  const { name, mimeType, buffer } = await createPicture("teal");
  const words = { IFD0: { ImageDescription: "A teal wall" } };
  // The description is written into the file's EXIF data. It has to show up in the field without
  // anyone typing it.
  const speaking = await sharp(buffer).withExif(words).jpeg().toBuffer();
  await page
    .locator("input[type=file]")
    .last()
    .setInputFiles([
      { name: "wall.jpg", mimeType: "image/jpeg", buffer: speaking },
      { name, mimeType, buffer },
    ]);
  // The GIF's field is labelled "Video description" and isn't counted here, so the first match is
  // `wall.jpg` and not the first attachment.
  const fields = page.getByPlaceholder("Image description");
  await expect.poll(() => fields.first().inputValue()).toBe("A teal wall");
  await page.locator(".media-preview").last().click();
  await page.locator(".media-sheet").getByRole("button", { name: "More" }).click();
  await page.getByRole("menuitem", { name: "Generate description…" }).click();
  // The wording is up to the service, so it is enough that the field doesn't stay empty.
  await expect.poll(() => page.locator(".media-sheet textarea").inputValue()).not.toBe("");
  await page.getByRole("button", { name: "Done" }).click();
  await send(page);
  await waitForEnd(page);
  const [post] = await listPosts(page);
  expect(post?.media_attachments.map(({ description }) => Boolean(description))).toEqual([true, true, true]);
});

test("on a page without encryption, where browsers offer less, writing and drafts work as well", async () => {
  // Browsers treat names under `localhost` as secure even over plain HTTP, but not this one. Here
  // `crypto.randomUUID`, `crypto.subtle` and the like are missing.
  const page = await openClient({ account: "oda", hostName: "writing.home.arpa" });
  page.on("dialog", (dialog) => dialog.accept());
  await openComposer(page, `Plain line ${mark}`);
  await attach(page, "teal", "The sea");
  await page.reload();
  await openDrafts(page);
  await page.locator(".draft-button").click();
  await page.getByPlaceholder("Image description").waitFor();
  await send(page);
  await waitForEnd(page);
  expect((await listPosts(page))[0]?.media_attachments).toMatchObject([{ description: "The sea" }]);
});
