/*
 * Drives the rich text field in a real browser with real keys, pastes, clicks and an input method,
 * and compares the text it reports with what stands in its elements. Before each test a new field
 * is mounted into `field`, and the details of its input events gather in `inputs`; afterwards the
 * page is emptied and spies are undone. The mention tests also replace `fetch`, so that they
 * decide when a search is answered, in which order and whether it fails.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/post.css";
import "../../styles/composer-input.css";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import type { RichTextInput, RichTextInputDetail } from "./rich-text-input.ts";
import "./rich-text-input.ts";

/** The browser's own debugging protocol, which can act as an input method. */
const devTools = () =>
  cdp() as unknown as { send(method: string, parameters: Record<string, unknown>): Promise<void> };
/**
 * Each call replaces the text being composed and puts the caret at its end. Nothing is final until
 * text is committed.
 */
const compose = (text: string) =>
  devTools().send("Input.imeSetComposition", {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  });

let field: RichTextInput;
let inputs: RichTextInputDetail[];

/**
 * Takes the first field within the parent, so a second field in the same test needs a parent of
 * its own.
 */
function mount(attributes = "", parent: HTMLElement = document.body): RichTextInput {
  parent.insertAdjacentHTML("beforeend", `<rich-text-input ${attributes}></rich-text-input>`);
  const element = parent.querySelector<RichTextInput>("rich-text-input");
  if (!element) throw new Error("no field");
  inputs = [];
  element.addEventListener("input", (event) => {
    // The browser's own input events carry no such detail and are passed over.
    if (event instanceof CustomEvent) inputs.push(event.detail);
  });
  return element;
}
const editable = () => field.querySelector<HTMLElement>(".rich-text-input-editable") as HTMLElement;
/**
 * The texts of the highlighted links, tags and mentions, in the order of the page.
 */
const painted = () => [...editable().querySelectorAll(".facet")].map((facet) => facet.textContent);
const press = (keys: string) => userEvent.keyboard(keys);

beforeEach(() => {
  field = mount('placeholder="What is up?"');
});
afterEach(() => {
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

describe("the text", () => {
  // Every line is an element of its own, and an empty one holds a `<br>`. A line break at the end
  // therefore makes one more line: "one\n\ntwo\n" has four.
  test.each([
    ["", ["<br>"]],
    ["one\n\ntwo\n", ["one", "<br>", "two", "<br>"]],
    ["<b>&", ["&lt;b&gt;&amp;"]],
    [
      "😀 #日本\nexample.com",
      ['😀 <span class="facet">#日本</span>', '<span class="facet">example.com</span>'],
    ],
  ])("%j stands in lines and reads back", async (text, lines) => {
    field.setText(text);
    expect([...editable().children].map((line) => line.innerHTML)).toEqual(lines);
    // Every place for the caret, from 0 to the length, counted in UTF-16 units. In the text with
    // the emoji, offset 1 lies between its two halves and must read back as 1 too.
    const offsets = Array.from({ length: text.length + 1 }, (_, offset) => offset);
    expect(
      offsets.map((offset) => {
        field.setCursor(offset);
        return field.getCursor();
      }),
    ).toEqual(offsets);
    // Lets the browser itself edit the last line and undo that, which must not leave anything
    // behind in the text.
    await press("{End}!{Backspace}");
    expect(field.text).toBe(text);
  });

  // Under default styles a browser writes non-breaking spaces for doubled or trailing ones in
  // editable content; the text must still have plain spaces.
  it("has the spaces that were typed also while the styles are still on their way", async () => {
    const sheets = [...document.styleSheets];
    for (const sheet of sheets) sheet.disabled = true;
    // Runs also when the test fails, since the sheets belong to the page and later tests need
    // them.
    onTestFinished(() => {
      for (const sheet of sheets) sheet.disabled = false;
    });
    field.focus();
    await press("at  the #sea ");
    expect(field.text).toBe("at  the #sea ");
  });

  it("is typed as it shows, with lines, spaces and links, and the caret stays where it is", async () => {
    field.focus();
    // Enter and Shift+Enter both have to give one line break. The address ends in ".con" for now,
    // which isn't painted as a link.
    await press("see  example.con{Enter}{Enter}two{Shift>}{Enter}{/Shift}three");
    expect(field.text).toBe("see  example.con\n\ntwo\nthree");
    expect(painted()).toEqual([]);
    field.setCursor("see  example.con".length);
    // Turns ".con" into ".com", and the link must appear although the line was left and entered
    // again.
    await press("{Backspace}m");
    expect(painted()).toEqual(["example.com"]);
    field.setCursor("see  ex".length);
    // Typing inside a painted link repaints it; the caret must stay behind the new letters, at 9,
    // and not jump to an end of the link.
    await press("XY");
    expect(field.text).toBe("see  exXYample.com\n\ntwo\nthree");
    expect(field.getCursor()).toBe("see  exXY".length);
    // The link starts at byte 5, after "see" and two spaces.
    expect(inputs.at(-1)).toMatchObject({ inputType: "insertText", facets: [{ index: { byteStart: 5 } }] });
  });

  it("holds no formatting", async () => {
    field.focus();
    // Control+B would make the next letter bold in a plain editable element.
    await press("a{Control>}b{/Control}b");
    expect(editable().innerHTML).toBe("<div>ab</div>");
    // Loose text, a block and a list item each become a line, while bold text within a line adds
    // just its words. The event makes the field read its elements again.
    editable().innerHTML = "bare<div>line</div><ul><li>item <b>bold</b></li></ul>";
    editable().dispatchEvent(new InputEvent("input"));
    expect(field.text).toBe("bare\nline\nitem bold");
  });

  it("shows its hint only while it is empty", async () => {
    await expect.element(page.getByText("What is up?")).toBeVisible();
    field.focus();
    await press("a");
    await expect.element(page.getByText("What is up?")).not.toBeVisible();
    // Selecting all and deleting must leave one empty line, as at the start, or the hint would not
    // return.
    await press("{Control>}a{/Control}{Backspace}");
    expect([field.text, editable().innerHTML]).toEqual(["", "<div><br></div>"]);
    await expect.element(page.getByText("What is up?")).toBeVisible();
  });
});

test("a name in an Arabic line keeps its sign before it, and a tag of that language after", () => {
  field.setText("مرحبا @jonas.com #سلام");
  // In a right-to-left line, the sign of a handle must still stand left of its first letter, while
  // the sign of an Arabic tag stands right of it. The comparison of positions on the screen shows
  // this, as the text itself is the same either way.
  const isSignLeft = [...editable().querySelectorAll(".facet")].map(({ firstChild }) => {
    const range = document.createRange();
    // Measures one character through a range, because the sign has no element of its own.
    const leftOf = (offset: number) => {
      range.setStart(firstChild as Text, offset);
      range.setEnd(firstChild as Text, offset + 1);
      return range.getBoundingClientRect().left;
    };
    return leftOf(0) < leftOf(1);
  });
  expect(isSignLeft).toEqual([true, false]);
});

describe("undo", () => {
  const undo = () => press("{Control>}z{/Control}");

  it("goes back word by word through painted links, and forth again", async () => {
    field.focus();
    await press("go example.com now");
    const seen = [field.text];
    // Three steps empty the field; the fourth finds nothing to undo and must change nothing.
    for (let step = 0; step < 4; step++) {
      await undo();
      seen.push(field.text);
    }
    expect(seen).toEqual(["go example.com now", "go example.com ", "go ", "", ""]);
    // Both ways to redo, one after the other: the first brings back "go ", the second the link
    // with its space.
    await press("{Control>}{Shift>}z{/Shift}y{/Control}");
    expect([field.text, painted()]).toEqual(["go example.com ", ["example.com"]]);
    expect(inputs.at(-1)?.inputType).toBe("historyRedo");
    // Redo must also bring the caret back to the end, or the sign would land elsewhere.
    await press("!");
    expect(field.text).toBe("go example.com !");
  });

  // The letter on the key decides where it is a Latin one, so the German "z" counts although it
  // lies at `KeyY`. The position decides for letters of other scripts, such as the Russian "я" at
  // `KeyZ`. The ";" and "à" at that position must do nothing.
  it.each([
    ["a Russian", "я", "KeyZ", "н", "KeyY", true],
    ["a Greek", "ζ", "KeyZ", "υ", "KeyY", true],
    ["a Hebrew", "ז", "KeyZ", "ט", "KeyY", true],
    ["a German", "z", "KeyY", "y", "KeyZ", true],
    // Where others have "z" and "y"
    ["a Dvorak", ";", "KeyZ", "f", "KeyY", false],
    ["a French BÉPO", "à", "KeyZ", "^", "KeyY", false],
  ])("goes by the keys of %s keyboard", (_keyboard, key, code, redoKey, redoCode, isUndone) => {
    field.insertText("words");
    const pressKey = (init: KeyboardEventInit) =>
      editable().dispatchEvent(new KeyboardEvent("keydown", { ctrlKey: true, cancelable: true, ...init }));
    // Undo, redo, undo again and redo with Shift. On the last two keyboards none of these may
    // touch the text.
    pressKey({ key, code });
    expect(field.text).toBe(isUndone ? "" : "words");
    pressKey({ key: redoKey, code: redoCode });
    expect(field.text).toBe("words");
    pressKey({ key, code });
    pressKey({ key: key.toUpperCase(), code, shiftKey: true });
    expect(field.text).toBe("words");
  });

  // The text given by `setText` is where the history begins: the first undo removes the emoji, and
  // the second finds nothing and leaves "ab".
  it("takes back what was inserted, and never another text of the page", async () => {
    field.setText("ab");
    field.insertText("😀", 1);
    // The emoji went in at offset 1 and is two units long, so the caret is at 3.
    expect([field.text, field.getCursor()]).toEqual(["a😀b", 3]);
    await undo();
    await undo();
    expect(field.text).toBe("ab");
  });
});

describe("pasting", () => {
  const paste = (data: Record<string, string>) => {
    const clipboardData = new DataTransfer();
    for (const [type, text] of Object.entries(data)) clipboardData.setData(type, text);
    // A browser doesn't insert anything for an event made by a script, so whatever arrives in the
    // text was put there by the field.
    const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    editable().dispatchEvent(event);
  };

  it("puts plain text in place of the selection", async () => {
    field.setText("one two");
    field.setCursor(7);
    await press("{Shift>}{ArrowLeft}{ArrowLeft}{ArrowLeft}{/Shift}");
    // Windows line breaks become plain ones and the HTML is ignored. "two" is replaced, so the
    // caret is at 4 + 4 = 8.
    paste({ "text/plain": "2\r\n\r\n3", "text/html": "<b>2</b>" });
    expect([field.text, field.getCursor()]).toEqual(["one 2\n\n3", 8]);
    expect(inputs.at(-1)?.inputType).toBe("insertFromPaste");
    await press("{Control>}z{/Control}");
    expect(field.text).toBe("one two");
  });

  it("takes addresses where there is no text", () => {
    // In this format a line that begins with "#" is a comment and must not be pasted.
    paste({ "text/uri-list": "# a comment\r\nhttps://a.com/\r\nhttps://b.com/" });
    expect(field.text).toBe("https://a.com/\nhttps://b.com/");
  });

  it("is left to a page that has taken the files", () => {
    // In the capture phase the page comes before the field, which has to respect that the event
    // was already prevented.
    document.body.addEventListener("paste", (event) => event.preventDefault(), { capture: true, once: true });
    paste({ "text/plain": "photo.jpg" });
    expect(field.text).toBe("");
  });
});

describe("an input method", () => {
  // Ends the composition with this text, as choosing a word in the input method does.
  const commit = (text: string) => devTools().send("Input.insertText", { text });

  it("composes undisturbed; the text is known at once and painted at the end", async () => {
    field.focus();
    await press("#");
    await compose("に");
    await compose("にほ");
    // Remembered to check below that the line is still the same element: replacing it would break
    // the composition off.
    const [line] = editable().children;
    expect([field.text, painted(), field.isComposing]).toEqual(["#にほ", [], true]);
    await compose("日本");
    expect(editable().firstElementChild).toBe(line);
    await commit("日本");
    // The tag is painted only now, and the caret is behind its three characters.
    expect([field.text, painted(), field.getCursor()]).toEqual(["#日本", ["#日本"], 3]);
    await press(" ok");
    expect(field.text).toBe("#日本 ok");
  });

  it("is broken off cleanly when the page changes the text", async () => {
    field.focus();
    await compose("にほ");
    field.setText("");
    expect([field.text, field.isComposing]).toEqual(["", false]);
    // The next key must not bring the abandoned letters back, neither in the text nor in the
    // elements.
    await press("a");
    expect([field.text, editable().textContent]).toEqual(["a", "a"]);
  });
});

describe("mentions", () => {
  const actor = (handle: string, displayName = "") => ({ did: `did:plc:${handle}`, handle, displayName });
  // Every search is kept here with a function that answers it; null stands for a failing server.
  let requests: { url: URL; answer: (actors: object[] | null) => void }[];
  const list = () => document.querySelector(".mention-suggestions");
  const rows = () =>
    [...document.querySelectorAll(".mention-suggestion-handle")].map((row) => row.textContent);
  // Answers the newest search and waits until the list shows something else than before. It would
  // time out for an answer that changes nothing; such tests use `settle`.
  const answerLast = async (actors: object[] | null) => {
    const known = list()?.textContent;
    requests.at(-1)?.answer(actors);
    await vi.waitFor(() => expect(list()?.textContent ?? "").not.toBe(known ?? ""));
  };
  // Gives pending promises time to run where the expected result is that nothing happens and there
  // is no change to wait for.
  const settle = () => new Promise((resolve) => setTimeout(resolve));

  beforeEach(() => {
    requests = [];
    vi.spyOn(window, "fetch").mockImplementation(
      (url) =>
        new Promise((resolve) => {
          const answer = (actors: object[] | null) =>
            resolve(actors ? Response.json({ actors }) : new Response("", { status: 500 }));
          requests.push({ url: new URL(String(url)), answer });
        }),
    );
  });

  it("are offered from the first letter and chosen by key", async () => {
    field.focus();
    await press("hi @");
    // The sign alone doesn't start a search.
    expect(requests).toEqual([]);
    await press("a");
    expect(requests[0]?.url.search).toBe("?q=a&limit=8");
    await answerLast([actor("ana.com", "Ana"), actor("ali.com"), actor("amy.com")]);
    // Who sends with this key sends what stands there.
    field.addEventListener("keydown", (event) => event.preventDefault(), { once: true });
    // The host's listener prevents the event, and the field must then neither choose a name nor
    // break the line.
    await press("{Control>}{Enter}{/Control}");
    expect(field.text).toBe("hi @a");
    // The focus stays in the field, which names the highlighted row by its id.
    const highlighted = () =>
      document.getElementById(editable().getAttribute("aria-activedescendant") ?? "")?.textContent;
    expect(highlighted()).toContain("@ana.com");
    await press("{ArrowDown}");
    expect(highlighted()).toContain("@ali.com");
    await press("{Tab}");
    // The choice replaces the letters typed so far, adds a space and closes the list.
    expect([field.text, painted(), list()]).toEqual(["hi @ali.com ", ["@ali.com"], null]);
    expect(field.getCursor()).toBe(field.text.length);
    // The choice is one step of the history, so one undo leads back to what was typed.
    await press("{Control>}z{/Control}");
    expect(field.text).toBe("hi @a");
  });

  it("are offered by the account's own server when the public service fails", async () => {
    vi.spyOn(console, "error").mockReturnValue();
    const searchProfilesTypeahead = vi.fn(async () => ({ actors: [actor("ana.com")] }));
    field.ownServer = { searchProfilesTypeahead };
    field.focus();
    await press("@a");
    // The public search fails, and the names that appear come from the field's own server, asked
    // for the same letters.
    await answerLast(null);
    expect(rows()).toEqual(["@ana.com"]);
    expect(searchProfilesTypeahead).toHaveBeenCalledExactlyOnceWith("a", { limit: 8 });
  });

  it("don't hold the keyboard back on its way to what stands before", async () => {
    const button = document.createElement("button");
    document.body.prepend(button);
    field.focus();
    await press("mail @a");
    await answerLast([actor("ana.com")]);
    // Tab chooses a name, but Shift+Tab must still move the focus to the button before the field.
    await press("{Shift>}{Tab}{/Shift}");
    expect([field.text, document.activeElement]).toEqual(["mail @a", button]);
  });

  it("are never somebody who fitted only the letters before", async () => {
    field.focus();
    await press("@jo");
    await answerLast([actor("jonas.com"), actor("x.com", "Johnny"), actor("jo.com")]);
    // Until the new answer comes, the known names are sifted: "joh" fits "Johnny", but neither
    // "jonas.com" nor "jo.com".
    await press("h");
    expect(rows()).toEqual(["@x.com"]);
    await answerLast([actor("john.com"), actor("x.com", "Johnny")]);
    // No known name fits "joha", so the list is gone and Enter breaks the line.
    await press("a{Enter}");
    expect([field.text, list()]).toEqual(["@joha\n", null]);
  });

  it("stay while a Japanese keyboard writes wide letters", async () => {
    field.focus();
    await press("@jo");
    await answerLast([actor("x.com", "Johnny"), actor("jo.com")]);
    // The wide letter must count as a plain "h", or no known name would fit.
    await press("ｈ");
    expect(rows()).toEqual(["@x.com"]);
  });

  test.each([
    ["ありがとう@a", "{Enter}", "ありがとう @ana.com "],
    ["(@a", "{Enter}", "(@ana.com "],
    ["\u3000＠a", "{Enter}", "\u3000@ana.com "],
    ["bob@a", "{Enter}", "bob@a\n"],
    ["https://example.com/@a", "{Enter}", "https://example.com/@a\n"],
    ["and/@a", "{ArrowDown}{Enter}", "and/ @ana.com "],
    ["@ana.com?", "{Enter}", "@ana.com?\n"],
    ["@Ana.com.", "{Enter}", "@Ana.com.\n"],
    ["@ana.com's", "{Enter}", "@ana.com's\n"],
    ["@ana.co", "{Enter}", "@ana.com "],
  ])("after %s, %s gives %j", async (text, keys, expected) => {
    // The last character is typed with a real key, so the search starts as it does for a user.
    field.insertText(text.slice(0, -1));
    await press(text.slice(-1));
    await answerLast([actor("ana.com")]);
    await press(keys);
    expect(field.text).toBe(expected);
  });

  test.each([
    ["@ana.co", "{Enter}", "@ana.company "],
    ["@Ana.com", "{Enter}", "@Ana.com\n"],
    ["@ana.com", "{Tab}", "@ana.com "],
    ["@ana.com", "{ArrowUp}{Enter}", "@ana.company "],
  ])("after %s, %s gives %j where a better known name begins alike", async (text, keys, expected) => {
    field.insertText(text.slice(0, -1));
    await press(text.slice(-1));
    await answerLast([actor("ana.company"), actor("ana.com")]);
    await press(keys);
    expect(field.text).toBe(expected);
  });

  it("are chosen by a click, which leaves the focus in the field", async () => {
    field.focus();
    await press("@a");
    await answerLast([actor("ana.com"), actor("ali.com")]);
    // A click normally moves the focus away, which would close the list before the choice.
    await userEvent.click(page.getByText("@ali.com"));
    expect(field.text).toBe("@ali.com ");
    expect(document.activeElement).toBe(editable());
  });

  it("come from the latest answer only", async () => {
    field.focus();
    await press("@an");
    await answerLast([actor("ana.com")]);
    // This late answer belongs to the search for "a", while the list already shows the one for
    // "an".
    requests[0]?.answer([actor("old.com")]);
    await settle();
    expect(rows()).toEqual(["@ana.com"]);
    await press("a");
    // With no server of its own to ask, the field says that there are no results, and Enter is
    // free to break the line.
    await answerLast(null);
    expect(list()?.textContent).toContain("No results");
    await press("{Enter}");
    expect(field.text).toBe("@ana\n");
    expect(list()).toBeNull();
  });

  // The search is still open when the field is emptied, left or removed, and its answer must not
  // open a list any more.
  test.each([
    ["emptied", () => field.setText("")],
    ["left", () => field.blur()],
    ["removed", () => field.remove()],
  ])("are not offered once the field is %s", async (_case, leave) => {
    field.focus();
    await press("@al");
    leave();
    requests.at(-1)?.answer([actor("ana.com")]);
    await settle();
    expect(list()).toBeNull();
  });

  it("leave the keys to an input method that is composing", async () => {
    field.focus();
    await press("@a");
    await answerLast([actor("ana.com")]);
    // Browsers mark keys that an input method handles by `isComposing` or by the key code 229, and
    // either sign must be enough.
    for (const composing of [{ isComposing: true }, { keyCode: 229 }]) {
      const event = new KeyboardEvent("keydown", {
        key: "Enter",
        bubbles: true,
        cancelable: true,
        ...composing,
      });
      editable().dispatchEvent(event);
      // A prevented key would never reach the input method, which needs Enter to accept its own
      // word.
      expect(event.defaultPrevented).toBe(false);
    }
    expect(field.text).toBe("@a");
  });

  it("are chosen while a phone's keyboard is still composing the name", async () => {
    field.focus();
    await press("hi @");
    await compose("an");
    await answerLast([actor("ana.com")]);
    await userEvent.click(page.getByText("@ana.com"));
    expect(field.text).toBe("hi @ana.com ");
    await press("ok");
    // The elements are compared too, as leftovers of the broken composition could stand there
    // without being in the text.
    expect([field.text, editable().textContent]).toEqual(["hi @ana.com ok", "hi @ana.com ok"]);
  });

  it("stand beside the name, in a dialog that Escape leaves open", async () => {
    const dialog = document.createElement("dialog");
    document.body.append(dialog);
    // From here on the helpers work with this field in the dialog. The margin leaves room above it
    // for a list that opens upwards.
    field = mount('typeahead-direction="up" style="margin-top: 300px; width: 300px"', dialog);
    dialog.showModal();
    field.focus();
    await press("@a");
    await answerLast([actor("ana.com", "Ana")]);
    // The list may get its place after its rows, so the distance is measured until it fits.
    await vi.waitFor(() => {
      const bottom = list()?.getBoundingClientRect().bottom ?? 0;
      const top = editable().getBoundingClientRect().top;
      expect(Math.abs(top - bottom)).toBeLessThan(12);
    });
    // The first Escape closes the list alone; the second finds no list and reaches the dialog.
    await press("{Escape}");
    expect([list(), dialog.open]).toEqual([null, true]);
    await press("{Escape}");
    expect(dialog.open).toBe(false);
  });
});
