/*
 * Runs the chat detail view in a real browser page against answers that each test supplies as
 * plain functions. A test calls open, waits until the expected bubbles are drawn, acts through
 * userEvent, then reads the DOM, the mocks or the data layer. HeldAnswers keeps a request
 * unanswered until the test releases it, so that something can happen in between. The last opened
 * view is kept in screen, which afterEach takes down along with the drafts in memory and in
 * session storage. The style sheets are loaded because several tests measure heights and scroll
 * positions.
 */
import "../../../styles/base.css";
import "../../../styles/buttons.css";
import "../../../styles/layout.css";
import "../../../styles/post.css";
import "../../../styles/chat.css";
import "../../../styles/composer-input.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../../core/page/scrollLocks.ts";
import { isPageHeld } from "../../../core/utils.ts";
import type { ChatMessage, ReactionView } from "../../../core/wire.ts";
import { HeldAnswers, makePost } from "../../../dataLayer/requests/fixture.ts";
import { frames } from "../../../ui/testKit.ts";
import { chatDetailView } from "../chatDetail.view.ts";
import {
  ana,
  makeConvo,
  makeGroup,
  makeMessage,
  makeMessages,
  me,
  refuse,
  type ShownScreen,
  showScreen,
} from "../testKit.ts";
import { unsentTexts } from "./state.ts";

/**
 * vi.mock is moved above the imports, so its factory would meet an uninitialised constant if the
 * mock were not hoisted with it.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../../core/page/toasts.ts", () => ({ showToast, liftToasts: () => () => {} }));

let screen: ShownScreen | null = null;
/**
 * The operations of the test are spread last and so replace the defaults of the same name. Without
 * any, the conversation holds messages 1 to 3, which is why many tests wait for three bubbles
 * before they act.
 */
async function open(operations: object, context: object = {}): Promise<ShownScreen> {
  screen = await showScreen(
    chatDetailView,
    {
      getConvo: async () => ({ convo: makeConvo() }),
      getMessages: async () => ({ messages: makeMessages(1, 3) }),
      markConvoAsRead: async () => {},
      ...operations,
    },
    context,
  );
  return screen;
}
const texts = () =>
  [...document.querySelectorAll(".message-bubble")].map((bubble) => bubble.textContent?.trim());
/**
 * Call it after the list has been drawn: the assertion hides a null, and reading scrollTop of that
 * would throw.
 */
const scroller = () => document.querySelector<HTMLElement>("infinite-scroll-container")!;
/**
 * The exact match matters because names overlap: "Reply" would otherwise also find "Clear reply",
 * the button on the staged answer.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = () => page.getByRole("textbox");
/**
 * One entry of the chat log, as the answer to getChatLogs carries it. It belongs to conversation
 * "c", the one the view shows, and its type goes behind the # of $type.
 */
const logEntry = (type: string, message: object) => ({
  $type: `chat.bsky.convo.defs#${type}`,
  convoId: "c",
  rev: "1",
  message,
});

beforeEach(async () => {
  // A fixed size keeps line breaks, and with them the measured heights, the same from run to run.
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "debug").mockReturnValue();
});
afterEach(async () => {
  // Leaving comes before the body is emptied, so that the view ends while its elements are still
  // there. The frames after it let work that was already scheduled run out.
  screen?.leave();
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
  await frames();
  document.body.replaceChildren();
  // Drafts live in this map and outlast a view in session storage. Both have to be emptied, or the
  // next test would open with text in its field.
  unsentTexts.clear();
  sessionStorage.clear();
  // The toast mock is one object for the whole file, so calls from an earlier test would count in
  // the next one.
  showToast.mockClear();
  vi.restoreAllMocks();
});

/** Pages of twenty messages, of which the oldest holds message 1. */
function servePages(count: number) {
  // The cursor is the number of the page, counted down. With a count of 2, the request without a
  // cursor gets messages 21 to 40 and the cursor "1"; the next gets 1 to 20 and no cursor, which
  // ends the list.
  return vi.fn(async (_convoId: string, { cursor }: { cursor?: string }) => {
    const number = cursor ? Number(cursor) : count;
    const messages = makeMessages((number - 1) * 20 + 1, number * 20);
    return { messages, cursor: number > 1 ? String(number - 1) : undefined };
  });
}
async function scrollToTop(): Promise<void> {
  // The list asks for more only after it has stood at its end.
  await vi.waitFor(() => expect(scroller().hasAttribute("disabled")).toBe(false));
  // Shift types nothing but counts as input, so the list lets go of its end and the jump to the
  // top isn't undone.
  await userEvent.keyboard("{Shift}");
  scroller().scrollTop = 0;
}

test("opens at the newest message and keeps the view in its place when older ones come", async () => {
  const getMessages = servePages(2);
  await open({ getMessages });
  await vi.waitFor(() => expect(texts().at(-1)).toBe("Message 40"));
  await vi.waitFor(() => {
    const { scrollHeight, clientHeight, scrollTop } = scroller();
    // A precision of -1 allows a difference of less than 5 pixels.
    expect(scrollTop).toBeCloseTo(scrollHeight - clientHeight, -1);
  });
  await scrollToTop();
  // Message 21 is the oldest of the first page, so older messages are put in directly above it.
  const first = document.querySelector('[data-message-id="m21"]')!;
  const before = first.getBoundingClientRect().top;
  await vi.waitFor(() => expect(texts()).toHaveLength(40));
  // The same element has to survive, not just an equal one: a redrawn bubble would leave the
  // measurement below on a detached node.
  expect(document.querySelector('[data-message-id="m21"]')).toBe(first);
  // The heading of the day has gone up with the first message, and the spinner has given way to the panel.
  expect(Math.abs(first.getBoundingClientRect().top - before)).toBeLessThan(150);
  // The second page came without a cursor, so there is nothing left to ask for.
  expect(getMessages).toHaveBeenCalledTimes(2);
});

test("the newest message ends above the field, which lies over the list", async () => {
  await open({ getMessages: servePages(1) });
  await vi.waitFor(() => expect(texts().at(-1)).toBe("Message 20"));
  const bar = document.querySelector(".chat-input-area")!;
  const newest = document.querySelector('[data-message-id="m20"]')!;
  const isAboveBar = () =>
    expect(newest.getBoundingClientRect().bottom).toBeLessThanOrEqual(bar.getBoundingClientRect().top);
  await vi.waitFor(isAboveBar);
  // Three lines make the field taller, and the list has to make room again for its newest message.
  await field().fill("One\nTwo\nThree");
  await vi.waitFor(isAboveBar);
  // Safari doesn't hand on what changes of it to elements that inherit it.
  const content = scroller().firstElementChild as HTMLElement;
  await vi.waitFor(() =>
    expect(content.style.getPropertyValue("--input-bar-height")).toBe(
      `${bar.getBoundingClientRect().height}px`,
    ),
  );
});

test("what was written before the newest message stands above it, and the list at its end", async () => {
  const log = new HeldAnswers<object>();
  // Message 38 is left out here and comes later through the log, when 39 and 40 are already drawn.
  // It must be put in its place by order, not appended.
  const messages = makeMessages(1, 40).filter(({ id }) => id !== "m38");
  await open({ getMessages: async () => ({ messages }), getChatLogs: log.ask });
  const distanceToEnd = () => scroller().scrollHeight - scroller().clientHeight - scroller().scrollTop;
  await vi.waitFor(() => expect(texts().at(-1)).toBe("Message 40"));
  // Less than one pixel instead of zero, since scrollTop can be a fraction while the two heights
  // are rounded.
  await vi.waitFor(() => expect(distanceToEnd()).toBeLessThan(1));
  await frames(3);
  // Ends the moment in which the list holds itself at its end.
  await userEvent.keyboard("{Shift}");
  expect(distanceToEnd()).toBeLessThan(1);
  // Index 0 is the first request for the log, which has been waiting since the view opened.
  log.release(0, { logs: [logEntry("logCreateMessage", makeMessage(38))], cursor: "1" });
  await vi.waitFor(() => expect(texts().slice(-3)).toEqual(["Message 38", "Message 39", "Message 40"]));
  await vi.waitFor(() => expect(distanceToEnd()).toBeLessThan(1));
});

test("a long message has its whole height before anybody scrolls up to it", async () => {
  const text = "ReactでTypeScriptを使ってWebアプリを作った。iPhoneのSafariでもOK。".repeat(17);
  // Pages list the newest message first, so message 1 comes last in the array and is drawn at the
  // top, far above the visible end.
  await open({ getMessages: async () => ({ messages: [...makeMessages(2, 60), makeMessage(1, { text })] }) });
  await vi.waitFor(() => expect(texts()).toHaveLength(60));
  await frames(3);
  // The first bubble in the document is the long one. Nothing has scrolled to it, so a height that
  // was filled in only on sight would fail here.
  expect(document.querySelector(".message-bubble")?.clientHeight).toBeGreaterThan(300);
});

test("a page that fails leaves the messages where they are", async () => {
  const getMessages = servePages(2);
  await open({
    // The first request has no cursor and is served; the one for older messages carries the cursor
    // "1" and fails.
    getMessages: (convoId: string, options: { cursor?: string }) =>
      options.cursor ? Promise.reject(refuse("InternalError")) : getMessages(convoId, options),
  });
  await vi.waitFor(() => expect(texts()).toHaveLength(20));
  await scrollToTop();
  // A failed page changes nothing in the list that could be waited for, so the test waits for the
  // error in the request status.
  await vi.waitFor(() =>
    expect(screen?.dataLayer.requests.getStatus("loadConvoMessages-c").error).not.toBeNull(),
  );
  await frames();
  expect(texts()).toHaveLength(20);
  // An error view in place of the list would be right for a failed opening, but here twenty
  // messages can still be read.
  expect(document.querySelector('[role="alert"]')).toBeNull();
});

test("older messages load again after the list was begun anew", async () => {
  const getMessages = servePages(2);
  const { showAgain } = await open({ getMessages });
  await vi.waitFor(() => expect(texts()).toHaveLength(20));
  await scrollToTop();
  await vi.waitFor(() => expect(texts()).toHaveLength(40));
  // More has come meanwhile than a page holds.
  getMessages.mockImplementation(servePages(4));
  await showAgain();
  // The newest page now holds 61 to 80, which doesn't join up with the 1 to 40 known before. The
  // list therefore starts over with these twenty, and scrolling up has to bring 41 to 60 with the
  // new cursor, not the old one.
  await vi.waitFor(() => expect(texts()).toHaveLength(20));
  await scrollToTop();
  await vi.waitFor(() => expect(texts()).toHaveLength(40));
});

test("a return through history finds the list where it was left", async () => {
  const { showAgain, root, leave } = await open({ getMessages: servePages(1) });
  await vi.waitFor(() => expect(texts()).toHaveLength(20));
  await userEvent.keyboard("{Shift}");
  scroller().scrollTop = 100;
  await frames();
  leave();
  root.hidden = true;
  scroller().scrollTop = 0;
  root.hidden = false;
  // The scrollY in the event is that of the page, which is 0. The messages scroll in a container
  // of their own, and its position is the 100 expected below.
  root.dispatchEvent(new CustomEvent("page-show", { detail: { scrollY: 0, action: "restore" } }));
  await frames();
  expect(scroller().scrollTop).toBe(100);
  // Restoring keeps the messages that were loaded, and they must not be drawn twice.
  await showAgain("restore");
  expect(texts()).toHaveLength(20);
});

test("an unknown conversation is not found", async () => {
  await open({ getConvo: () => Promise.reject(refuse("InvalidConvo")) });
  await vi.waitFor(() =>
    expect(document.querySelector('[role="alert"]')?.textContent).toContain("Conversation not found"),
  );
});

test("a conversation that was left is gone, also for who comes back through history", async () => {
  // Answers a single time: until the rejection is set further down, another call would get
  // undefined.
  const getConvo = vi.fn().mockResolvedValueOnce({ convo: makeConvo() });
  const { go, showAgain } = await open({ getConvo, leaveConvo: async () => ({}) });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  await userEvent.click(button("Conversation actions"));
  await userEvent.click(button("Leave conversation"));
  // The menu item and the confirming button share their name, so the search is limited to the
  // dialog.
  await userEvent.click(page.getByRole("dialog").getByRole("button", { name: "Leave conversation" }));
  await vi.waitFor(() => expect(go).toHaveBeenCalledWith("/messages"));
  // From here on the server no longer knows the conversation. The copy loaded before must not be
  // shown in its place, even though "restore" otherwise keeps what is there.
  getConvo.mockRejectedValue(refuse("InvalidConvo"));
  await showAgain("restore");
  await vi.waitFor(() =>
    expect(document.querySelector('[role="alert"]')?.textContent).toContain("Conversation not found"),
  );
});

test("a message that arrives while the reader looks on is said aloud and marked as read, once", async () => {
  const log = new HeldAnswers<object>();
  const markConvoAsRead = vi.fn(async () => {});
  const markNotificationsAsReadForConvo = vi.fn();
  const recount = vi.fn();
  await open(
    { getChatLogs: log.ask, markConvoAsRead },
    { chatNotificationService: { markNotificationsAsReadForConvo, recount } },
  );
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  // The conversation has nothing unread when it opens, so a call counted later can come only from
  // the new message.
  expect(markConvoAsRead).not.toHaveBeenCalled();
  log.release(0, { logs: [logEntry("logCreateMessage", makeMessage(5))], cursor: "1" });
  await vi.waitFor(() => expect(texts()).toHaveLength(4));
  await frames(3);
  expect(markConvoAsRead).toHaveBeenCalledExactlyOnceWith("c");
  // The text of the status element is what a screen reader speaks when it changes.
  expect(page.getByRole("status").element().textContent).toBe("Message 5");
  // Whether a poll has counted it by now is unknown, so the badge doesn't fall but is asked for again.
  expect(markNotificationsAsReadForConvo).not.toHaveBeenCalled();
  expect(recount).toHaveBeenCalledOnce();
});

test("the first answer in a new conversation is marked as read too", async () => {
  const log = new HeldAnswers<object>();
  const markConvoAsRead = vi.fn(async () => {});
  await open({
    // A conversation with a single message, which is there from the start and isn't news. The next
    // one has to be noticed although so little came before it.
    getMessages: async () => ({ messages: [makeMessage(2)] }),
    getChatLogs: log.ask,
    markConvoAsRead,
  });
  await vi.waitFor(() => expect(texts()).toHaveLength(1));
  await frames();
  expect(markConvoAsRead).not.toHaveBeenCalled();
  log.release(0, { logs: [logEntry("logCreateMessage", makeMessage(3))], cursor: "1" });
  await vi.waitFor(() => expect(markConvoAsRead).toHaveBeenCalledOnce());
});

test("a message that came before the conversation was first drawn is marked as read too", async () => {
  const markConvoAsRead = vi.fn(async () => {});
  // Dated one second ahead, so that it is newer than the opening although it arrives with the
  // first page and not through the log.
  const news = makeMessage(3, { sentAt: new Date(Date.now() + 1000).toISOString() });
  await open({ getMessages: async () => ({ messages: [news, makeMessage(2)] }), markConvoAsRead });
  await vi.waitFor(() => expect(markConvoAsRead).toHaveBeenCalledOnce());
});

test("opening an unread conversation marks it as read and lowers the badge", async () => {
  const markConvoAsRead = vi.fn(async () => {});
  const markNotificationsAsReadForConvo = vi.fn();
  // The status "request" has to reach the notification service as isRequest, because the test
  // expects it to be told which kind of conversation was read.
  await open(
    { getConvo: async () => ({ convo: makeConvo({ unreadCount: 2, status: "request" }) }), markConvoAsRead },
    { chatNotificationService: { markNotificationsAsReadForConvo } },
  );
  await vi.waitFor(() => expect(markConvoAsRead).toHaveBeenCalledOnce());
  expect(markNotificationsAsReadForConvo).toHaveBeenCalledWith("c", { isRequest: true });
});

test("a message is sent once, and an answer chosen meanwhile stays", async () => {
  const sent = new HeldAnswers<ChatMessage>();
  // The parameters go unused but give the mock its types, so that lastCall can be read by
  // position.
  const sendMessage = vi.fn((_convoId: string, _message: object) => sent.ask());
  await open({ sendMessage });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  await userEvent.click(field());
  // The second Enter falls into the time when the first message is still under way, and must not
  // send it again.
  await userEvent.keyboard("Hello{Enter}{Enter}");
  await vi.waitFor(() => expect(sendMessage).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect(document.querySelector("chat-input[loading]")).not.toBeNull());
  // Otherwise the keyboard of a phone goes away after every message.
  expect(document.activeElement).toBe(field().element());
  // Typed while "Hello" is being sent. Once the answer is there, the sent part is taken off the
  // front along with the space, which leaves "Yes".
  await userEvent.keyboard(" Yes");
  expect(sendMessage.mock.lastCall?.[1]).toMatchObject({ text: "Hello", replyTo: null, embed: null });
  await userEvent.hover(page.getByText("Message 3"));
  // Buttons come in the order of the messages, so the last one belongs to message 3.
  await userEvent.click(button("Message actions").last());
  await userEvent.click(button("Reply"));
  await vi.waitFor(() => expect(document.querySelector(".staged-reply")).not.toBeNull());
  sent.release(0, makeMessage(4, { text: "Hello" }));
  await vi.waitFor(() => expect(texts().at(-1)).toBe("Hello"));
  // The answer was chosen after sending began, so it belongs to the next message. Clearing it
  // along with the sent one would lose the reader's choice.
  expect(document.querySelector(".staged-reply")?.textContent).toContain("Message 3");
  await vi.waitFor(() => expect(field().element().textContent).toBe("Yes"));
  await vi.waitFor(() => expect(document.querySelector("chat-input[loading]")).toBeNull());
  await userEvent.keyboard("!{Enter}");
  await vi.waitFor(() => expect(sendMessage).toHaveBeenCalledTimes(2));
  expect(sendMessage.mock.lastCall?.[1]).toMatchObject({ text: "Yes!", replyTo: { messageId: "m3" } });
});

// Two rounds in one view: in the first the focus moves to another input before the answer comes,
// in the second it stays. The position picks the held answer and the new message, so the list
// grows to 4 and then to 5.
test("whoever writes elsewhere when a message has been sent keeps the focus, and gets it back otherwise", async () => {
  const sent = new HeldAnswers<ChatMessage>();
  await open({ sendMessage: sent.ask });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  const search = document.createElement("input");
  document.body.append(search);
  for (const [position, isElsewhere] of [true, false].entries()) {
    // The added search input is a textbox as well. It was appended after the view, so the first
    // match is the message field.
    await userEvent.click(field().first());
    await userEvent.keyboard("Hello{Enter}");
    await vi.waitFor(() => expect(sent.count).toBe(position + 1));
    if (isElsewhere) search.focus();
    sent.release(position, makeMessage(4 + position));
    await vi.waitFor(() => expect(texts()).toHaveLength(4 + position));
    await frames(3);
    expect(document.activeElement === search).toBe(isElsewhere);
  }
  expect(document.activeElement?.closest("chat-input")).not.toBeNull();
});

test("an answered request is no request any more", async () => {
  const getConvo = vi.fn(async () => ({ convo: makeConvo() }));
  // Applies to the first call and goes before the general answer, so the conversation opens as a
  // request and later calls get the default one.
  getConvo.mockResolvedValueOnce({ convo: makeConvo({ status: "request" }) });
  const { dataLayer } = await open({ getConvo, sendMessage: async () => makeMessage(4) });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  await userEvent.click(field());
  await userEvent.keyboard("Hello{Enter}");
  await vi.waitFor(() => expect(dataLayer.derived.$convos.get("c")?.status).toBe("accepted"));
});

// The first reason has wording of its own; the second has none and is put in brackets behind a
// general sentence.
test.each([
  ["Block between recipient and sender", "Can't send: block between you and recipient"],
  ["Account is suspended", "Failed to send message (Account is suspended)"],
])("a message that could not be sent stays in the field: %s", async (reason, words) => {
  await open({ sendMessage: () => Promise.reject(refuse("InvalidRequest", reason)) });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  await userEvent.click(field());
  await userEvent.keyboard("Hello{Enter}");
  await vi.waitFor(() => expect(showToast).toHaveBeenCalledWith(words, { style: "error" }));
  // The text has to stay, or the writer would need to type it again after the failure.
  expect(field().element().textContent).toBe("Hello");
});

test("a message begins the conversation again that was left on another device", async () => {
  // Sending is refused until getConvoForMembers has run. The first attempt therefore fails, the
  // conversation is begun again, and the second attempt gets message 4.
  let hasLeft = true;
  const getConvoForMembers = vi.fn(async () => {
    hasLeft = false;
    return { convo: makeConvo() };
  });
  const sendMessage = vi.fn(async () => {
    if (hasLeft) throw refuse("InvalidConvo", "Convo not found");
    return makeMessage(4, { text: "Hello" });
  });
  await open({ sendMessage, getConvoForMembers });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  await userEvent.click(field());
  await userEvent.keyboard("Hello{Enter}");
  await vi.waitFor(() => expect(texts().at(-1)).toBe("Hello"));
  // The request names the other member and not the reader's own account.
  expect(getConvoForMembers).toHaveBeenCalledWith([ana.did], expect.anything());
  expect(showToast).not.toHaveBeenCalled();
});

test("a group that is locked meanwhile takes no more messages", async () => {
  const log = new HeldAnswers<object>();
  await open({ getConvo: async () => ({ convo: makeGroup() }), getChatLogs: log.ask });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  await userEvent.hover(page.getByText("Message 3"));
  await userEvent.click(button("Message actions").last());
  await userEvent.click(button("Reply"));
  await vi.waitFor(() => expect(document.querySelector(".staged-reply")).not.toBeNull());
  await userEvent.click(field());
  await userEvent.keyboard("Half a thought");
  // Turns an ordinary message into a system message by replacing its $type and giving it data; the
  // number still sets its place in the list.
  const makeEvent = (number: number, type: string) =>
    makeMessage(number, {
      $type: "chat.bsky.convo.defs#systemMessageView",
      data: { $type: `chat.bsky.convo.defs#systemMessageData${type}` },
    });
  log.release(0, { logs: [logEntry("logLockConvo", makeEvent(4, "LockConvo"))], cursor: "1" });
  await vi.waitFor(() =>
    expect(document.querySelector(".chat-notice")?.textContent).toContain("This chat is locked."),
  );
  // Field and message buttons both have to go, since a reply could otherwise still be started from
  // the list.
  expect(document.querySelector("chat-input")).toBeNull();
  expect(document.querySelector(".message-buttons")).toBeNull();
  expect(document.querySelector(".system-message")?.textContent).toBe("Chat locked");
  // Unlocked again, it still holds what was typed, but nothing that the message was to answer.
  screen?.dataLayer.dataStore.$convos.set("c", makeGroup());
  await expect.element(field()).toHaveTextContent("Half a thought");
  expect(document.querySelector(".staged-reply")).toBeNull();
});

test.each([
  ["listed without a name", [me, { ...ana, displayName: undefined, handle: "missing.invalid" }]],
  ["no longer listed", [me]],
])("nobody writes to a deleted account, %s", async (_, members) => {
  await open({ getConvo: async () => ({ convo: makeConvo({ members }) }) });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  expect(document.querySelector(".chat-notice")?.textContent).toContain("This account was deleted.");
  expect(document.querySelector("chat-input")).toBeNull();
});

test("what was typed holds the tab, and is there again when the conversation is opened anew", async () => {
  const { leave, root } = await open({});
  await userEvent.click(field());
  await userEvent.keyboard("Half a thought");
  leave();
  root.remove();
  expect(isPageHeld()).toBe(true);
  // A phone has ended the whole client meanwhile.
  unsentTexts.clear();
  await open({});
  // The map in memory was emptied, so the text has to come from a copy kept elsewhere.
  await expect.element(field()).toHaveTextContent("Half a thought");
});

test("a phone that ends the client leaves the answer an answer, with its card, and knows what has arrived", async () => {
  const theirs = makePost("ana/theirs");
  // The sendMessage here never settles, so after a restart the view can't learn from an answer
  // whether the message went out.
  const operations = {
    getPost: async () => theirs,
    getPosts: async () => [theirs],
    sendMessage: vi.fn((_convoId: string, _message: object) => new Promise<never>(() => {})),
  };
  // Imitates a client that was ended and started again: the view and the drafts in memory go,
  // session storage stays. The old root is removed as well, or its field and bubbles would be
  // found beside the new ones.
  const restart = async (more: object = {}) => {
    screen?.leave();
    screen?.root.remove();
    unsentTexts.clear();
    await open({ ...operations, ...more });
    await vi.waitFor(() => expect(texts().length).toBeGreaterThan(2));
  };
  await restart();
  await userEvent.hover(page.getByText("Message 3"));
  await userEvent.click(button("Message actions").last());
  await userEvent.click(button("Reply"));
  const preview = () => document.querySelector(".chat-input-area")?.textContent;
  await vi.waitFor(() => expect(preview()).toContain("Message 3"));
  // Before a word of it was written, too.
  await restart();
  await vi.waitFor(() => expect(preview()).toContain("Message 3"));
  await userEvent.click(field());
  await userEvent.keyboard("https://bsky.app/profile/did:plc:ana/post/theirs look");
  // The order is answer, card, text. The s flag lets the dots run across line breaks in the
  // markup.
  await vi.waitFor(() => expect(preview()).toMatch(/Message 3.*ana\/theirs.*look/s));

  await restart();
  await vi.waitFor(() => expect(preview()).toMatch(/Message 3.*ana\/theirs.*look/s));
  await userEvent.click(field());
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(operations.sendMessage).toHaveBeenCalledOnce());
  // The link has become the embed and is no longer part of the text, which leaves "look".
  const sent = { text: "look", replyTo: { messageId: "m3" }, embed: { record: { uri: theirs.uri } } };
  expect(operations.sendMessage.mock.lastCall?.[1]).toMatchObject(sent);

  // Ended before the answer: without a trace of it in the conversation it is still to be sent.
  await restart();
  await vi.waitFor(() => expect(preview()).toMatch(/Message 3.*ana\/theirs.*look/s));
  // Has the same words as the draft and the reader as its sender, which is the trace that tells a
  // message has arrived after all.
  const arrived = makeMessage(4, { text: "look", sender: { did: me.did } });
  await restart({ getMessages: async () => ({ messages: [arrived, ...makeMessages(1, 3)] }) });
  const staged = () => document.querySelector(".staged-reply");
  // Both are compared in one step, so the wait ends when text and answer are gone together.
  await vi.waitFor(() => expect([field().element().textContent, staged()]).toEqual(["", null]));

  await userEvent.click(field());
  await userEvent.keyboard("https://bsky.app/profile/did:plc:ana/post/theirs ");
  await userEvent.click(button("Remove embed"));
  await restart();
  await vi.waitFor(() => expect(preview()).toContain("post/theirs"));
  // The link is still in the text after the restart, but the card that was taken away must not
  // come back with it.
  expect(document.querySelector("chat-input[has-embed]")).toBeNull();
});

/**
 * Without a second argument the reaction is the reader's own, the kind that can be taken back.
 */
const react = (value: string, did = me.did): ReactionView => ({ value, sender: { did }, createdAt: "" });

test("six different reactions are one too many, and a failed one leaves the palette open", async () => {
  const addMessageReaction = vi.fn(() => Promise.reject(new TypeError("offline")));
  // Five reactions of the reader's own fill the limit, so a sixth has to be refused before any
  // request is made.
  const full = makeMessage(1, { reactions: ["1", "2", "3", "4", "👍"].map((value) => react(value)) });
  await open({ getMessages: async () => ({ messages: [makeMessage(3), full] }), addMessageReaction });
  await vi.waitFor(() => expect(texts()).toHaveLength(2));
  await userEvent.hover(page.getByText("Message 1"));
  await userEvent.click(button("React to message").first());
  const palette = () => [...document.querySelectorAll<HTMLButtonElement>(".reaction-palette-button")];
  await vi.waitFor(() => expect(palette().filter(({ disabled }) => disabled)).toHaveLength(4));
  // The message field may hold a picker of its own, which the selector leaves out. Choosing in the
  // picker goes round the disabled palette buttons, so the limit has to hold there too.
  const picker = document.querySelector("emoji-picker-dialog:not(chat-input *)");
  picker?.dispatchEvent(new CustomEvent("select", { detail: { emoji: "🐦" } }));
  expect(showToast).toHaveBeenCalledWith("You cannot add more than 5 emoji reactions", { style: "info" });
  expect(addMessageReaction).not.toHaveBeenCalled();

  await userEvent.hover(page.getByText("Message 3"));
  await userEvent.click(button("React to message").last());
  await userEvent.click(button("React with 👀"));
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledWith("Failed to add emoji reaction", { style: "error" }),
  );
  // All six buttons are still there, so the reader can try again at once.
  expect(palette()).toHaveLength(6);
});

test("in a group the reactions tell who they are from, and end with the last one", async () => {
  // Two people with the same emoji are counted as people in the label, not as two emojis.
  const message = makeMessage(1, { reactions: [react("👍", ana.did), react("👍")] });
  const removeMessageReaction = vi.fn(async () => makeMessage(1, { reactions: [] }));
  await open({
    getConvo: async () => ({ convo: makeGroup() }),
    getMessages: async () => ({ messages: [message] }),
    removeMessageReaction,
  });
  await userEvent.click(button("2 people reacted – 👍. Tap to view reactions"));
  const rows = () =>
    [...document.querySelectorAll(".reaction-row strong")].map(({ textContent }) => textContent);
  // The reader comes first although Ana's reaction stands first in the message.
  await vi.waitFor(() => expect(rows()).toEqual(["me", "Ana"]));
  await userEvent.click(button("Tap to remove your 👍 reaction"));
  await vi.waitFor(() => expect(removeMessageReaction).toHaveBeenCalledWith("c", "m1", "👍"));
  // The answer to the removal has no reactions left, so there is nothing more for the dialog to
  // show.
  await vi.waitFor(() => expect(document.querySelector("reactions-dialog")).toBeNull());
});

test("a link to a post becomes a card, unless the card was taken away", async () => {
  await open({ getPost: () => Promise.reject(refuse("NotFound")), getPosts: async () => ({ posts: [] }) });
  await vi.waitFor(() => expect(texts()).toHaveLength(3));
  // Uses the address the app itself runs at, so links to it have to be recognised too.
  const link = `${location.origin}/profile/did:plc:ana/post/3kabc`;
  const staged = () => document.querySelector(".staged-embed")?.textContent?.trim();
  await userEvent.click(field());
  await userEvent.keyboard(`See ${link}`);
  // No space has followed yet, so the address could still be growing and isn't taken up.
  expect(staged()).toBeUndefined();
  // As a Japanese keyboard writes it.
  await userEvent.keyboard("　");
  await vi.waitFor(() => expect(staged()).toBe("Couldn't load embed"));
  await userEvent.click(button("Remove embed"));
  await userEvent.click(field());
  // More typing reads the text again, and the link in it must not bring back the card that was
  // removed.
  await userEvent.keyboard("it ");
  await frames();
  expect(staged()).toBeUndefined();
});
