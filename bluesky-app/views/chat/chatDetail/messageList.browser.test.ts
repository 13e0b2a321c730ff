/*
 * Mounts the conversation screen in a browser and compares the drawn text with what the messages
 * should read like: rows, captions and quotes of replies, and reactions with their dialog. A test
 * hands its messages to `show`, which answers the screen's requests with them and waits for a
 * first row, so at least one message has to be drawable. The screen is kept in `screen` for the
 * cleanup, which leaves it before the page is emptied.
 */
import "../../../styles/base.css";
import "../../../styles/buttons.css";
import "../../../styles/bottom-sheet.css";
import "../../../styles/chat.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../../core/page/scrollLocks.ts";
import type { ChatMessage, ReactionView } from "../../../core/wire.ts";
import { frames } from "../../../ui/testKit.ts";
import { chatDetailView } from "../chatDetail.view.ts";
import { ana, bo, makeConvo, makeGroup, makeMessage, me, type ShownScreen, showScreen } from "../testKit.ts";

let screen: ShownScreen | null = null;
/** Shows these messages, of which the newest comes first. */
async function show(messages: ChatMessage[], convo = makeConvo(), operations: object = {}): Promise<void> {
  screen = await showScreen(chatDetailView, {
    getConvo: async () => ({ convo }),
    getMessages: async () => ({ messages }),
    markConvoAsRead: async () => {},
    ...operations,
  });
  await vi.waitFor(() => expect(document.querySelector(".message-row")).not.toBeNull());
}
/**
 * Line breaks and indents of the templates shrink to one space, so the expected texts can be
 * written on one line.
 */
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent?.replace(/\s+/g, " ").trim());
const react = (value: string, did: string): ReactionView => ({ value, sender: { did }, createdAt: "" });

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  for (const method of ["error", "warn", "debug"] as const) vi.spyOn(console, method).mockReturnValue();
});
afterEach(async () => {
  screen?.leave();
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
  // What the screen still had planned for the next frames finds its elements there; only then is
  // the body emptied.
  await frames();
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

test("a deleted message has no row", async () => {
  const deleted = { $type: "chat.bsky.convo.defs#deletedMessageView", text: undefined };
  await show([makeMessage(3), makeMessage(2, deleted), makeMessage(1)]);
  // Handed over as 3, 2, 1 and drawn with the oldest at the top, which leaves 1 and 3 in this
  // order.
  expect(textsOf(".message-bubble")).toEqual(["Message 1", "Message 3"]);
  expect(document.querySelectorAll(".message-row")).toHaveLength(2);
});

test("a message that can't be drawn takes no other along", async () => {
  // It calls itself an ordinary quoted post but has no author, which drawing it would need.
  const quote = { $type: "app.bsky.embed.record#viewRecord", uri: "at://a/b/c", author: null };
  const embed = { $type: "app.bsky.embed.record#view", record: quote };
  await show([makeMessage(3), makeMessage(2, { embed }), makeMessage(1)]);
  expect(textsOf(".message-bubble")).toEqual(["Message 1", "Message 3"]);
});

test("a reply says who answers whom, and quotes it", async () => {
  // `members` come last, so a case can replace the empty text or add a type or an embed.
  const quote = (id: string, did: string, members: object = {}) => ({
    replyTo: { id, sender: { did }, text: "", ...members },
  });
  const embed = { $type: "chat.bsky.embed.joinLink#view" };
  await show(
    [
      makeMessage(8, {
        replyTo: { $type: "chat.bsky.convo.defs#messageBeforeUserJoinedGroupView" },
      }),
      makeMessage(7, quote("m2", bo.did, { $type: "chat.bsky.convo.defs#deletedMessageView" })),
      makeMessage(6, quote("m0", "did:plc:stranger")),
      makeMessage(5, quote("m2", me.did, { text: "Tea?" })),
      makeMessage(4, quote("m2", me.did, { embed })),
      makeMessage(3, { sender: { did: bo.did }, text: "🐦" }),
      makeMessage(1),
    ],
    makeGroup(),
  );
  // From the oldest reply, 4, to the newest, 8. Without a sender of their own, odd numbers are
  // Ana's and even ones the reader's: 5 quotes the reader's m2 and gives "Ana replied to you".
  expect(textsOf(".message-reply-caption")).toEqual([
    "You replied to yourself",
    "Ana replied to you",
    "You replied to someone",
    "Ana replied to Bo",
    "You replied to someone",
  ]);
  // Without a text the quote names its embed, as in 4; 6 has neither and says "No text".
  expect(textsOf(".message-reply-quote")).toEqual([
    "me (chat invite link)",
    "me Tea?",
    "Unknown No text",
    "Bo Deleted message",
    "Unknown Sent before you joined",
  ]);
  // An emoji stands for itself, and a reply's caption names its author already.
  expect(textsOf(".message-author")).toEqual(["Ana"]);
});

// The label names each emoji once after the number of people. The bubbles add a number only where
// reactions outnumber the emojis drawn: two different ones give none, the same one twice gives 2,
// and of eleven ten are drawn, followed by 11.
test.each([
  ["one of somebody else", [react("👍", ana.did)], "Ana reacted 👍", "👍"],
  ["one of somebody unknown", [react("👍", "did:plc:x")], "Someone reacted 👍", "👍"],
  ["two different ones", [react("👍", ana.did), react("👀", me.did)], "2 people reacted – 👍 👀", "👍👀"],
  ["the same one twice", [react("👍", ana.did), react("👍", me.did)], "2 people reacted – 👍", "👍 2"],
  [
    "more than there is room for",
    [..."abcdefghijk"].map((value) => react(value, value)),
    "11 people reacted – a b c d e f g h i j k",
    "abcdefghij 11",
  ],
])("reactions: %s", async (_, reactions, label, text) => {
  await show([makeMessage(1, { reactions })]);
  const bubbles = document.querySelector(".reaction-bubbles");
  expect(bubbles?.ariaLabel).toBe(label);
  expect(textsOf(".reaction-bubbles")).toEqual([text]);
  // In this conversation there is nothing to press; the group in the next test does offer a
  // button.
  expect(bubbles?.matches("button")).toBe(false);
});

test("the list of reactions shows all again when those of the chosen emoji are gone", async () => {
  // What is left once the reader's own reaction is gone: no 🐦, so the chosen tab loses its last
  // row.
  const others = [react("👀", bo.did), react("👍", "did:plc:x")];
  await show([makeMessage(1, { reactions: [...others, react("🐦", me.did)] })], makeGroup(), {
    removeMessageReaction: async () => makeMessage(1, { reactions: others }),
  });
  await userEvent.click(page.getByRole("button", { name: /Tap to view reactions/ }));
  await userEvent.click(page.getByRole("tab", { name: "🐦 1" }));
  expect(textsOf(".reaction-row strong")).toEqual(["me"]);
  await userEvent.click(page.getByRole("button", { name: "Tap to remove your 🐦 reaction" }));
  // Staying with the vanished emoji would leave an empty list. Both remaining reactions show
  // instead, the one from an unknown account as "Someone".
  await vi.waitFor(() => expect(textsOf(".reaction-row strong")).toEqual(["Bo", "Someone"]));
  expect(textsOf('[role="tab"][aria-selected="true"]')).toEqual(["All 2"]);
});
