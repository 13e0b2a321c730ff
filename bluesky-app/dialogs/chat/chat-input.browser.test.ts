/*
 * Drives the chat input in a real browser with real key presses and checks what it sends, what
 * stays in its field and where the caret ends up. The tests play the part of the conversation:
 * they collect the "send" events, set and remove the loading attribute, and call onSuccess when a
 * message counts as delivered. A message whose onSuccess is never called counts as failed.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/composer-input.css";
import { afterEach, beforeEach, describe, expect, it, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { EmojiPickerDialog } from "../text-input/emoji-picker-dialog.ts";
import type { RichTextInput } from "../text-input/rich-text-input.ts";
import type { ChatInput, ChatInputSendDetail } from "./chat-input.ts";
import "./chat-input.ts";

let chat: ChatInput;
let field: RichTextInput;
let sent: ChatInputSendDetail[];
let heights: number[];
const sendButton = () => page.getByRole("button", { name: "Send message" });
const press = (keys: string) => userEvent.keyboard(keys);

beforeEach(() => {
  sent = [];
  heights = [];
  chat = document.createElement("chat-input") as ChatInput;
  // Listeners are attached before the element joins the page, because it reports its first height
  // while connecting.
  chat.addEventListener("send", (event) => sent.push((event as CustomEvent).detail));
  chat.addEventListener("height-change", (event) => heights.push((event as CustomEvent).detail.height));
  document.body.append(chat);
  field = chat.querySelector("rich-text-input") as RichTextInput;
  chat.focus();
});
afterEach(() => {
  chat.remove();
  vi.restoreAllMocks();
});

describe("Enter", () => {
  it("sends the trimmed text, which stays until it is delivered", async () => {
    const changes: object[] = [];
    chat.addEventListener("input-change", (event) => changes.push((event as CustomEvent).detail));
    await press(" one{Shift>}{Enter}{/Shift}two {Enter}");
    expect(sent).toMatchObject([{ message: "one\ntwo" }]);
    expect(field.text).toBe(" one\ntwo ");
    sent[0]?.onSuccess();
    expect([field.text, changes.at(-1)]).toEqual(["", { text: "", inputType: null }]);
    // One report for the empty field, one for the second line, one when the delivered text is
    // gone; typing within a line reports nothing.
    const [oneLine = 0, twoLines = 0, ...rest] = heights;
    expect(twoLines).toBeGreaterThan(oneLine);
    expect(rest).toEqual([oneLine]);
  });

  // The field holds "zero one two" when "one" is taken out at 5; both blanks around it stay, and
  // the caret at 5 doesn't move.
  it("leaves what was written before and behind the text since it went out", async () => {
    await press("one{Enter} two{Home}zero ");
    sent[0]?.onSuccess();
    expect([field.text, field.getCursor()]).toEqual(["zero  two", 5]);
  });

  // The second Enter records "one\ntwo"; delivery of "one" leaves "two" to go next, while "thr",
  // written after that Enter, stays behind.
  it("sends what was written while another message was on its way once that is delivered", async () => {
    await press("one{Enter}");
    chat.toggleAttribute("loading", true);
    await press("{Enter}two{Enter}thr");
    expect(sent).toHaveLength(1);
    sent[0]?.onSuccess();
    chat.toggleAttribute("loading", false);
    await vi.waitFor(() => expect(sent).toHaveLength(2));
    expect(sent[1]?.message).toBe("two");
    sent[1]?.onSuccess();
    expect(field.text).toBe("thr");
  });

  // Without onSuccess nothing is lined up, so the end of loading sends nothing and the whole text
  // stays.
  it("sends nothing by itself behind a message that failed", async () => {
    await press("one{Enter}");
    chat.toggleAttribute("loading", true);
    await press("{Enter}two{Enter}");
    chat.toggleAttribute("loading", false);
    await press("!");
    expect([sent.length, field.text]).toEqual([1, "one\ntwo\n!"]);
  });

  it("begins a line where the keyboard is on the screen", async () => {
    vi.spyOn(window, "matchMedia").mockReturnValue({ matches: false } as MediaQueryList);
    await press("a{Enter}b");
    expect([field.text, sent]).toEqual(["a\nb", []]);
    await userEvent.click(sendButton());
    expect(sent).toMatchObject([{ message: "a\nb" }]);
  });

  // Browsers give keyCode 229 for a key that an input method is handling. The event has to be
  // cancelable, or defaultPrevented would be false whatever the handler did.
  test.each([{ isComposing: true }, { keyCode: 229 }])(
    "is left to an input method: %j",
    async (composing) => {
      field.setText("にほん");
      const event = new KeyboardEvent("keydown", {
        key: "Enter",
        bubbles: true,
        cancelable: true,
        ...composing,
      });
      field.querySelector("[contenteditable]")?.dispatchEvent(event);
      expect([event.defaultPrevented, sent]).toEqual([false, []]);
    },
  );
});

// The family emoji is one grapheme of 25 bytes, so 400 of them make exactly 10,000 bytes and 401
// exceed the byte limit, far below 1000 graphemes.
test.each([
  ["a".repeat(1000), "", true],
  ["a".repeat(1001), "", false],
  ["👨‍👩‍👧‍👦".repeat(400), "", true],
  ["👨‍👩‍👧‍👦".repeat(401), "", false],
  [" \n ", "", false],
  ["", "has-embed", true],
  ["text", "loading", false],
  ["text", "disabled", false],
])("a message of %j with %j is sent: %s", async (text, attribute, isSent) => {
  field.setText(text);
  if (attribute) chat.setAttribute(attribute, "");
  chat.querySelector<HTMLElement>(".chat-input-send-button")?.click();
  chat.focus();
  await press("{Enter}");
  // The click and Enter each send once, since nothing here sets loading or takes the text out.
  expect(sent.length).toBe(isSent ? 2 : 0);
});

test("an emoji comes where the caret was, and the writing goes on behind it", async () => {
  await press("ab{ArrowLeft}");
  await userEvent.click(page.getByRole("button", { name: "Open emoji picker" }));
  const picker = chat.querySelector("emoji-picker-dialog") as EmojiPickerDialog;
  expect(picker.isOpen).toBe(true);
  picker.dispatchEvent(new CustomEvent("select", { detail: { emoji: "😀" } }));
  await press("!");
  expect([field.text, picker.isOpen]).toEqual(["a😀!b", false]);
});

// The caret stands at 8 in "one two three" when the picker opens. Delivery removes "one" and the
// blank behind it, four characters, so the emoji goes in at 4.
test("an emoji can be chosen while a message is on its way, and stays with the words written since", async () => {
  await press("one{Enter}");
  chat.toggleAttribute("loading", true);
  await press(" two three{ArrowLeft>5/}");
  await userEvent.click(page.getByRole("button", { name: "Open emoji picker" }));
  sent[0]?.onSuccess();
  chat.toggleAttribute("loading", false);
  const picker = chat.querySelector("emoji-picker-dialog") as EmojiPickerDialog;
  picker.dispatchEvent(new CustomEvent("select", { detail: { emoji: "😀" } }));
  expect(field.text).toBe("two 😀three");
});
