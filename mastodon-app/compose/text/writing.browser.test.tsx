/*
 * Types into the composer's fields in a real browser, while a stubbed server answers with what
 * each test needs. Tests of plain typing draw one bare field with write(), others the whole
 * composer, the mention dialog or the drafts sheet. Suggestions arrive asynchronously, so tests
 * poll for what should appear, and wait a fixed 50 ms where something should stay away. Emoji
 * cache, stored account and client are set anew before each test, page and global stubs cleared
 * after it.
 */
import "../../styles/base.css";
import { useState } from "preact/hooks";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { states } from "../../core/state/states.ts";
import { db } from "../../core/storage/databases.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { Compose } from "../Compose.tsx";
import { getDraftKey } from "../drafts/DraftKeeper.ts";
import { DraftsSheet } from "../drafts/DraftsSheet.tsx";
import { getCustomEmojis } from "../emoji/customEmojis.ts";
import { ComposeTextarea } from "./ComposeTextarea.tsx";
import { insertTextAtCursor } from "./insertTextAtCursor.ts";
import { MentionModal } from "./MentionModal.tsx";

const trigger = vi.fn();

/**
 * Gives the text area a parent that keeps its value, so that typed text comes back to it as a
 * prop.
 */
function Field({ text }: { text: string }) {
  const [value, setValue] = useState(text);
  return (
    <ComposeTextarea
      value={value}
      onInput={({ currentTarget }) => setValue(currentTarget.value)}
      onTrigger={trigger}
    />
  );
}

function write(text = ""): HTMLTextAreaElement {
  // State takes its first value only on mounting. The key makes another text a new Field instead
  // of one that keeps the old value.
  draw(<Field key={text} text={text} />);
  const field = find<HTMLTextAreaElement>("textarea");
  field.focus();
  field.setSelectionRange(text.length, text.length);
  return field;
}

beforeEach(() => {
  trigger.mockClear();
  // Emojis are kept between calls, so one test's list would otherwise answer for the next test's
  // stub.
  getCustomEmojis.cache.clear();
  localStorage.accounts = JSON.stringify([createAccount("1", "mastodon.social")]);
  initClient({ instance: "mastodon.social" });
});

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

// The next number is counted and the indentation kept: 9 becomes 10. Behind an empty "- " the mark
// is deleted and Enter still makes its own line break, hence two breaks after "- tea". A dash
// without a space, or a number without a dot, is no list.
test.each([
  ["- tea", "- tea\n- "],
  ["  9. tea", "  9. tea\n  10. "],
  ["- tea\n- ", "- tea\n\n"],
  ["-tea", "-tea\n"],
  ["3 - tea", "3 - tea\n"],
])("Enter behind %j gives %j", async (text, expected) => {
  const field = write(text);
  await userEvent.keyboard("{Enter}");
  expect(field.value).toBe(expected);
});

test("Enter replaces what is selected behind a list's mark", async () => {
  const field = write("- tea\n- milk");
  // 8 to 12 is "milk", so the line up to the caret is just the mark. Mark and selection go in one
  // deletion from 6 to 12, and then Enter breaks the line.
  field.setSelectionRange(8, 12);
  await userEvent.keyboard("{Enter}");
  expect(field.value).toBe("- tea\n\n");
});

// A space is put in front only where none is there, and one behind only if the text doesn't go on
// with one. In "hi there" the existing space is used and the caret steps over it, so the x lands
// right before "there".
test.each([
  ["hi", 2, "hi :blob: x"],
  ["hi ", 3, "hi :blob: x"],
  ["hi there", 2, "hi :blob: xthere"],
  ["", 0, ":blob: x"],
])("an emoji chosen in %j at %i, and an x behind it, give %j", async (text, caret, expected) => {
  const field = write(text);
  field.setSelectionRange(caret, caret);
  insertTextAtCursor(field, ":blob:");
  await userEvent.keyboard("x");
  expect(field.value).toBe(expected);
  // Undoes the x and then the emoji. That works because replaceText goes through execCommand,
  // which the browser records in its undo history.
  await userEvent.keyboard("{Control>}zz{/Control}");
  expect(field.value).toBe(text);
});

const BLOB = { shortcode: "blob", url: "data:,", static_url: "data:,", visible_in_picker: true };

test("an emoji is offered for the word that is typed, not for the line before it", async () => {
  stubServer(() => [BLOB]);
  const field = write();
  await userEvent.keyboard("Well done :bl");
  await expect.poll(() => document.querySelector("[role=option]")?.textContent).toContain("blob");
  // Turns the text into "Well done :)" and a second line "blo", without an input event. The b
  // typed next lets the field notice. The colon now has a line break behind it, which rules out a
  // suggestion.
  field.setRangeText(")\nblo", field.value.length - 2, field.value.length, "end");
  await userEvent.keyboard("b");
  await expect.poll(() => document.querySelector("[role=option]")).toBeNull();
  // A single letter behind the colon is too short for an emoji search, which asks for at least two
  // characters.
  await userEvent.keyboard(" :b");
  // As long as an answer takes at most here
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(document.querySelector("[role=option]")).toBeNull();
});

test.each([
  ["Hi @an", "Hi @annabel "],
  ["Hi @Ann", "Hi @Ann\n"],
  ["#mos", "#mosses "],
  ["#Moss", "#Moss\n"],
])("Enter behind %j, where others begin alike, gives %j", async (text, expected) => {
  const accounts = ["annabel", "ann"].map((acct) => ({ id: acct, acct, username: acct, emojis: [] }));
  const hashtags = ["mosses", "moss"].map((name) => ({ name, history: [] }));
  stubServer(({ url }) => (url.pathname.includes("accounts") ? accounts : { hashtags }));
  const field = write();
  await userEvent.keyboard(text);
  await expect.poll(() => document.querySelector('[role=option][aria-selected="true"]')).not.toBeNull();
  await userEvent.keyboard("{Enter}");
  expect(field.value).toBe(expected);
});

test("a friend on another server stands before a stranger who has the same name here", async () => {
  // The first name goes on with "@" right after what was typed, so the server's order is kept.
  // Moving full matches to the front would choose the plain "ann" here.
  const accounts = ["ann@two.example", "ann"].map((acct) => ({
    id: acct,
    acct,
    username: "ann",
    emojis: [],
  }));
  stubServer(() => accounts);
  const field = write();
  await userEvent.keyboard("Hi @ann");
  await expect.poll(() => document.querySelector('[role=option][aria-selected="true"]')).not.toBeNull();
  await userEvent.keyboard("{Enter}");
  expect(field.value).toBe("Hi @ann@two.example ");
});

test("an emoji with a hyphen in its name is offered behind the hyphen, too", async () => {
  stubServer(() => [{ ...BLOB, shortcode: "blob-cat", visible_in_picker: undefined }]);
  write();
  await userEvent.keyboard("A :blob-c");
  await expect.poll(() => document.querySelector("[role=option]")?.textContent).toContain("blob-cat");
});

test("whoever types while the sheet still opens gets the menu where the text comes to rest", async () => {
  stubServer(() => [BLOB]);
  draw(
    <div class="rising" style={{ margin: "200px 0 0 100px" }}>
      <Field text="" />
    </div>,
  );
  // An hour is far longer than the test, so the animation ends only when finish() is called. Until
  // then the field stands up to 40px below its final place, and the menu is asked for in that
  // state.
  const opening = find(".rising").animate({ translate: ["0 40px", "0 0"] }, { duration: 3_600_000 });
  find("textarea").focus();
  await userEvent.keyboard(":blob");
  await new Promise((resolve) => setTimeout(resolve, 50));
  opening.finish();
  await expect.poll(() => document.querySelector(".suggestion-menu")).not.toBeNull();
  // Both boxes are measured after the end, so a menu left where the field was during the opening
  // can be told from one that followed it.
  const [menu, field] = [find(".suggestion-menu"), find("textarea")].map((one) =>
    one.getBoundingClientRect(),
  );
  expect(Math.abs((menu?.top ?? 0) - (field?.top ?? 0))).toBeLessThan(60);
  expect(Math.abs((menu?.left ?? 0) - (field?.left ?? 0))).toBeLessThan(90);
});

test("a composer whose suggestions were seen leaves the memory once it is closed", async () => {
  stubServer(() => [BLOB]);
  // The element is not put into a variable, because a strong reference from the test itself would
  // keep it in memory.
  const field = new WeakRef(write());
  await userEvent.keyboard(":blob");
  await expect.poll(() => document.querySelector(".suggestion-menu")).not.toBeNull();
  clearPage();
  const devTools = cdp() as unknown as { send(method: string): Promise<void> };
  await expect
    .poll(async () => {
      // Asks the browser for a collection on each try, since one may come too early. Only the
      // class name is handed out, so the assertion doesn't hold on to the element.
      await devTools.send("HeapProfiler.collectGarbage");
      return field.deref()?.className;
    })
    .toBeUndefined();
});

test("Enter in a field chooses an emoji or goes on to the next field, and never sends the post", async () => {
  const requests = stubServer(({ url }) => (url.pathname.includes("custom_emojis") ? [BLOB] : {}));
  const poll = { options: ["", ""], expiresIn: 300 };
  draw(<Compose draftStatus={{ status: "Tea?", sensitive: true, poll }} onClose={() => {}} />);
  const warning = find<HTMLInputElement>("input[name=spoilerText]");
  warning.focus();
  await userEvent.keyboard(":blo");
  await expect.poll(() => document.querySelector("[role=option]")?.textContent).toContain("blob");
  await userEvent.keyboard("{Enter}");
  expect([warning.value, document.activeElement]).toEqual([":blob: ", warning]);
  // The first Enter was used up by the menu. With the menu gone, this one moves on from the
  // warning to the text.
  await userEvent.keyboard("{Enter}");
  expect(document.activeElement).toBe(find("textarea"));
  const choices = document.querySelectorAll<HTMLInputElement>(".poll-choice input");
  choices[0]?.focus();
  await userEvent.keyboard("Yes{Enter}No{Enter}");
  expect([...choices].map(({ value }) => value)).toEqual(["Yes", "No"]);
  // Loading emojis also makes requests, so only those that could send a post are counted.
  expect(requests.filter(({ method }) => method === "POST")).toEqual([]);
});

test("a picture whose box is unchecked goes out uncovered, also when all media are covered by default", async () => {
  const requests = stubServer(({ url }) => (url.pathname.includes("custom_emojis") ? [] : { id: "1" }));
  const picture = { id: "m", type: "image", url: "data:,", description: "A boat" };
  const draftStatus = { status: "Tea", sensitive: true, sensitiveMedia: true, mediaAttachments: [picture] };
  draw(<Compose draftStatus={draftStatus} onClose={() => {}} />);
  await userEvent.click(find("input[name=sensitiveMedia]"));
  await userEvent.click(find("button[type=submit]"));
  // Until the post is sent there is no such request and the body is undefined, which fails the
  // match and makes the poll try again.
  const isPost = ({ method }: (typeof requests)[number]) => method === "POST";
  await expect.poll(() => requests.find(isPost)?.body).toMatchObject({ sensitive: false });
});

// The clipboard holds the same picture file in all three cases. Only the text and markup beside it
// decide: an image element or the file's name speaks for the picture, formatted words speak for
// the text.
test.each([
  ["a picture, also with its place on the web", "https://a.example/a.png", "<img>", true],
  ["a file, with its name", "a.png", "", true],
  ["words, with a picture of them", "Tea", "<b>Tea</b>", false],
])("%s: pasted, what was copied is attached or left to the text", (_name, text, html, isAttached) => {
  stubServer(() => []);
  draw(<Compose onClose={() => {}} />);
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File(["x"], "a.png", { type: "image/png" }));
  clipboardData.setData("text/plain", text);
  if (html) clipboardData.setData("text/html", html);
  const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  find("textarea").dispatchEvent(paste);
  // A paste event made by a script inserts nothing by itself. Whether its default was prevented
  // shows if the composer took the file.
  expect(paste.defaultPrevented).toBe(isAttached);
});

const account = (acct: string, displayName: string) => ({
  id: acct,
  acct,
  username: acct,
  displayName,
  emojis: [],
  url: `https://a.example/@${acct}`,
  avatarStatic: "data:,",
});

test("Enter behind another name looks for it, and mentions nobody who was found with the first", async () => {
  // Echoes the searched name as the account, so the list shows which search it belongs to.
  stubServer(({ url }) =>
    url.pathname.endsWith("/search") ? [account(url.searchParams.get("q") ?? "", "")] : [],
  );
  const select = vi.fn();
  draw(<MentionModal defaultSearchTerm="ann" onClose={() => {}} onSelect={select} />);
  await expect.poll(() => find(".mention-list").textContent).toContain("@ann");
  const field = find<HTMLInputElement>("input");
  field.focus();
  field.select();
  // Enter follows before the search for "bob" has been answered, while the list may still show
  // ann. It must not choose her; the second Enter, after the poll, takes bob.
  await userEvent.keyboard("bob{Enter}");
  expect(select).not.toHaveBeenCalled();
  await expect.poll(() => find(".mention-list").textContent).toContain("@bob");
  await userEvent.keyboard("{Enter}");
  expect(select).toHaveBeenCalledWith("bob");
});

test("who is chosen by the arrows is named, and a press anywhere on a person takes them", async () => {
  stubServer(({ url }) =>
    url.pathname.endsWith("/search") ? [account("ann", "Ann"), account("anna", "Anna")] : [],
  );
  const select = vi.fn();
  draw(<MentionModal defaultSearchTerm="ann" onClose={() => {}} onSelect={select} />);
  const first = page.getByRole("option", { name: "Ann @ann" });
  const second = page.getByRole("option", { name: "Anna @anna" });
  await expect.element(first).toHaveAttribute("aria-selected", "true");
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(second).toHaveAttribute("aria-selected", "true");
  const field = page.getByRole("combobox");
  // The focus stays in the field while the arrows move the choice, so this attribute is what tells
  // a screen reader which person is meant.
  await expect.element(field).toHaveAttribute("aria-activedescendant", second.element().id);
  await userEvent.keyboard("{Enter}");
  // Three presses on the same person, on the link, the button and the row itself, each have to
  // report "ann" exactly once.
  await userEvent.click(first.getByRole("link"));
  await userEvent.click(first.getByRole("button"));
  first.element().dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect(select.mock.calls).toEqual([["anna"], ["ann"], ["ann"], ["ann"]]);
});

test("Enter looks again for a name that could not be looked for", async () => {
  let isOnline = false;
  stubServer(({ url }) => {
    if (!isOnline) return Response.json({}, { status: 503 });
    return url.pathname.endsWith("/search") ? [account("ann", "Ann")] : [];
  });
  draw(<MentionModal defaultSearchTerm="ann" onClose={() => {}} onSelect={() => {}} />);
  await expect.poll(() => document.body.textContent).toContain("Error loading accounts");
  // The search term stays the same, so nothing but Enter can start the second search.
  isOnline = true;
  find("input").focus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => document.querySelector(".mention-list")?.textContent).toContain("@ann");
});

test("a draft opens no composer any more once its sheet has closed", async () => {
  const key = getDraftKey("u");
  const answered = { id: "9", account: { id: "2", username: "ann", acct: "ann" } };
  const draft = { key, replyTo: answered, draftStatus: { uid: "u", status: "Tea" }, quote: null };
  // What other tests have left in a composer is kept too.
  await db.drafts.clear();
  await db.drafts.set(key, { ...draft, state: "unsaved", updatedAt: 1 });
  let answer: ((post: object) => void) | undefined;
  // The answer is held back until the test gives it, so that the sheet can be closed between
  // request and answer.
  stubServer(() => new Promise<object>((resolve) => (answer = resolve)));
  draw(<DraftsSheet />);
  await expect.poll(() => document.querySelector(".draft-button")).not.toBeNull();
  find(".draft-button").click();
  await expect.poll(() => answer).toBeDefined();
  // Takes the sheet off the page with its request still open. The answer that follows must not set
  // the shared state that shows a composer.
  draw(null);
  answer?.({ id: "9" });
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(states.showCompose).toBeFalsy();
  await db.drafts.del(key);
});

test("people are offered as they call themselves, markup and all, and an answer that comes too late isn't", async () => {
  // Keeps each open request under its search term, so the test can answer them in any order it
  // likes.
  const answers = new Map<string, (accounts: object[]) => void>();
  stubServer(({ url }) =>
    url.pathname.includes("custom_emojis")
      ? []
      : new Promise<object[]>((resolve) => answers.set(url.searchParams.get("q") ?? "", resolve)),
  );
  const field = write();
  await userEvent.keyboard("Hi @a");
  await userEvent.keyboard("n");
  await expect.poll(() => answers.size).toBe(2);
  // The later search is answered first. If the name were taken as markup, its tag would be missing
  // from the text content checked next.
  answers.get("an")?.([account("ann", "<img src=x onerror=alert(1)>Ann")]);
  await expect.poll(() => document.querySelector("[role=option] b")?.textContent).toContain("<img src=x");
  answers.get("a")?.([account("abe", "Abe")]);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(document.querySelector("[role=listbox]")?.textContent).not.toContain("Abe");
  await userEvent.keyboard("{Enter}");
  expect(field.value).toBe("Hi @ann ");
});

test("Ctrl+Enter, which sends the post, chooses nothing on a Mac either", async () => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Macintosh");
  stubServer(({ url }) => (url.pathname.includes("custom_emojis") ? [] : [account("ann", "Ann")]));
  const field = write();
  await userEvent.keyboard("See you @an");
  await expect.poll(() => document.querySelector("[role=option]")).not.toBeNull();
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  expect(field.value).toMatch(/^See you @an\s*$/);
  // The clean-up after each test resets only stubbed globals, so the user agent's spy is undone
  // here.
  vi.restoreAllMocks();
});
