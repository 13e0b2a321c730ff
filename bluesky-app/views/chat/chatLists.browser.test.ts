/*
 * Mounts the list of chats, the list of requests and the settings of a group in a browser, with
 * made-up answers in place of the server's. `open` shows a view and remembers it in `screen`,
 * which the cleanup leaves after each test; the helpers below it read the drawn rows anew at each
 * call, so they can be polled with `vi.waitFor`. Toasts are replaced by one spy for the whole
 * file, through which the tests see what the reader is told. Several tests also count requests,
 * because a list that asks too often fails as much as one that never does.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/chat.css";
import "../../styles/layout.css";
import "../../styles/post.css";
import "../../styles/profile.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { ConvoView } from "../../core/wire.ts";
import { HeldAnswers } from "../../dataLayer/requests/fixture.ts";
import { frames } from "../../ui/testKit.ts";
import { chatView } from "./chat.view.ts";
import { chatRequestsView } from "./chatRequests.view.ts";
import { groupChatDetailsView } from "./groupChatDetails.view.ts";
import {
  ana,
  bo,
  makeConvo,
  makeGroup,
  makeMessage,
  me,
  refuse,
  type ShownScreen,
  showScreen,
} from "./testKit.ts";

/**
 * `vi.mock` is moved above the imports, and its factory needs the spy by then; an ordinary
 * constant would not be initialised yet.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

let screen: ShownScreen | null = null;
/**
 * Keeps only the latest screen: a test that opens several has to leave the earlier ones itself.
 */
const open = async (...args: Parameters<typeof showScreen>) => {
  screen = await showScreen(...args);
  return screen;
};
/**
 * Exact, so that "Leave group chat" does not also find "Leave this group chat". The locator
 * searches again at each use and follows rows that come and go.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const names = () => [...document.querySelectorAll(".convo-row-name")].map(({ textContent }) => textContent);
const rowTexts = () =>
  [...document.querySelectorAll(".convo-row-text")].map((row) =>
    row.textContent?.replace(/\s+/g, " ").trim(),
  );

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  for (const method of ["error", "warn", "debug"] as const) vi.spyOn(console, method).mockReturnValue();
});
afterEach(async () => {
  screen?.leave();
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
  await frames();
  document.body.replaceChildren();
  // The spy outlives the single test, and a later one expects that no toast was shown at all.
  showToast.mockClear();
  vi.restoreAllMocks();
});

test("a row tells who, what and whether it was read", async () => {
  // An account with this handle is drawn as deleted, and so is the other side of a conversation
  // that has the reader as its only member.
  const gone = { did: "did:plc:gone", handle: "missing.invalid" };
  const convos = [
    makeConvo({ id: "1", unreadCount: 2, lastMessage: makeMessage(3, { sentAt: new Date().toISOString() }) }),
    makeGroup({}, { id: "2", muted: true, lastMessage: makeMessage(2) }),
    makeConvo({ id: "3", members: [me, gone] }),
    makeConvo({ id: "4", members: [me] }),
  ];
  await open(chatView, { listConvos: async () => ({ convos }) });
  await vi.waitFor(() => expect(names()).toHaveLength(4));
  const texts = rowTexts();
  // The message was sent just now, so its time is matched as any one word rather than as a fixed
  // text.
  expect(texts[0]).toMatch(/^Ana Unread \S+ @ana.example Message 3$/);
  expect(texts[1]).toMatch(/^Friends .* You: Message 2$/);
  expect(texts.slice(2)).toEqual(["Deleted Account No messages yet", "Deleted Account No messages yet"]);
  expect(document.querySelectorAll(".convo-row.unread")).toHaveLength(1);
  expect(document.querySelectorAll('[aria-label="Muted"]')).toHaveLength(1);
});

test("a line in two directions keeps the order of its words, and the beginning of each", async () => {
  // As narrow as a phone, so that the long quote has to be cut.
  await page.viewport(390, 800);
  const reem = { ...ana, displayName: "ريم الحسن" };
  const text = "درجٌ في جبل عمّان لا يظهر على أي خريطة، أحصيت مئةً واثنتي عشرة درجة";
  const lastReaction = {
    $type: "chat.bsky.convo.defs#messageAndReactionView",
    message: makeMessage(2, { text }),
    reaction: { value: "👍", sender: { did: reem.did }, createdAt: "2026-01-06T09:00:00.000Z" },
  };
  await open(chatView, {
    listConvos: async () => ({ convos: [makeConvo({ members: [me, reem], lastReaction })] }),
  });
  await vi.waitFor(() => expect(rowTexts()[0]).toContain(`${reem.displayName} reacted 👍 to "${text}"`));
  const pieces = [...document.querySelectorAll(".convo-row-preview > *")];
  const lefts = pieces.map((piece) => piece.getBoundingClientRect().left);
  // The pieces are compared in document order with their left edges sorted. Were the Arabic name
  // to turn the direction of the whole line, a later piece would stand further left than an
  // earlier one.
  expect(lefts).toEqual(lefts.toSorted((a, b) => a - b));
  const range = document.createRange();
  // The third piece holds the quote; its first text node is where the message begins.
  const quote = document.createTreeWalker(pieces[2] as Node, NodeFilter.SHOW_TEXT).nextNode() as Text;
  range.setStart(quote, 0);
  range.setEnd(quote, 2);
  const box = pieces[2]?.getBoundingClientRect();
  // Arabic begins at the right, so the first two characters must end within the right edge of the
  // box, give or take a pixel of rounding, and must not touch the left one. A cut at the wrong end
  // would push them out of the box.
  expect(range.getBoundingClientRect().right).toBeLessThanOrEqual((box?.right ?? 0) + 1);
  expect(range.getBoundingClientRect().left).toBeGreaterThan(box?.left ?? 0);
});

test.each([
  ["🎉", false],
  ["A sentence that is much longer than a phone has room for", true],
])("beside %j a long name is cut: %s", async (text, isCut) => {
  await page.viewport(390, 800);
  const long = { ...ana, displayName: "Wilhelmine Friederike Sophie" };
  const convo = makeGroup({}, { members: [me, long], lastMessage: makeMessage(1, { text, sender: long }) });
  await open(chatView, { listConvos: async () => ({ convos: [convo] }) });
  await vi.waitFor(() => expect(rowTexts()[0]).toContain(`${long.displayName}: ${text}`));
  // The piece between the name and the message is skipped.
  const [name, , said] = document.querySelectorAll<HTMLElement>(".convo-row-preview > *");
  // Content wider than its box is cut. Beside a single emoji the name has room enough; beside a
  // long sentence both give way, so neither takes the whole line from the other.
  expect((name?.scrollWidth ?? 0) > (name?.clientWidth ?? 0)).toBe(isCut);
  expect((said?.scrollWidth ?? 0) > (said?.clientWidth ?? 0)).toBe(isCut);
});

test("conversations behind a page of requests are reached, and again after a reload", async () => {
  // By cursor: the call without one gets a page that holds nothing but a request, which this list
  // does not show. It has to go on to page 2 by itself, since there is no row to scroll past.
  const pages: Record<string, { convos: ConvoView[]; cursor?: string }> = {
    "": { convos: [makeConvo({ id: "r", status: "request" })], cursor: "2" },
    "2": { convos: [makeConvo({ id: "a" })] },
  };
  const listConvos = vi.fn(async ({ cursor = "" }: { cursor?: string }) => pages[cursor]);
  const { showAgain } = await open(chatView, { listConvos });
  await vi.waitFor(() => expect(names()).toEqual(["Ana"]));
  expect(document.querySelector(".convo-row-skeleton")).toBeNull();
  await showAgain();
  // Two pages at first and the same two after the reload; stopping at the first page again would
  // make three.
  await vi.waitFor(() => expect(listConvos).toHaveBeenCalledTimes(4));
  await vi.waitFor(() => expect(names()).toEqual(["Ana"]));
});

test("of thousands only those near the window are drawn, and one that moves to the top shows there", async () => {
  const sentAt = (minute: number) => new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString();
  // Position 0 was written in minute 1000 and position 999 in minute 1, so the positions are also
  // the expected order, newest first.
  const convos = Array.from({ length: 1000 }, (_, position) =>
    makeConvo({
      id: `3kq${position}`,
      lastMessage: makeMessage(1, { text: `Chat ${position}`, sentAt: sentAt(1000 - position) }),
    }),
  );
  const { dataLayer } = await open(chatView, { listConvos: async () => ({ convos }) });
  const shown = () => [...document.querySelectorAll(".convo-row-preview")].map((row) => row.textContent);
  await vi.waitFor(() => expect(shown()[0]).toBe("Chat 0"));
  await vi.waitFor(() => expect(shown().length).toBeLessThan(200));
  const latest = makeMessage(3, { text: "News", sentAt: sentAt(2000) });
  // Put straight into the store, without a request. Minute 2000 is later than any other, which
  // takes number 500 from far outside the drawn part to the top.
  dataLayer.dataStore.$convos.set("3kq500", makeConvo({ id: "3kq500", lastMessage: latest }));
  await vi.waitFor(() => expect(shown().slice(0, 2)).toEqual(["News", "Chat 0"]));
  window.scrollTo(0, document.documentElement.scrollHeight);
  await vi.waitFor(() => expect(shown().at(-1)).toBe("Chat 999"));
  // Rows must not pile up on the way down: the end is drawn, yet still fewer than 200 of the 1000.
  expect(shown().length).toBeLessThan(200);
});

test.each([
  ["accepted", chatView],
  ["request", chatRequestsView],
] as const)(
  "the list of chats with the status %j follows what others write, and what is read on another device",
  async (status, view) => {
    const listConvos = vi.fn();
    // Only prepares what the next request for the list will get; nothing is asked here.
    const answer = (lastMessage: number, unreadCount: number) =>
      listConvos.mockResolvedValue({
        convos: [makeConvo({ status, unreadCount, lastMessage: makeMessage(lastMessage) })],
      });
    const getChatLogs = vi.fn(async (): Promise<object> => ({ logs: [], cursor: "1" }));
    // The event stands for a return to the tab, upon which the log is asked for at once instead of
    // after a pause.
    const poll = (cursor: string, ...logs: object[]) => {
      getChatLogs.mockResolvedValue({ logs, cursor });
      document.dispatchEvent(new Event("visibilitychange"));
    };
    const settle = async (asked: number, text: string) => {
      await vi.waitFor(() => expect(rowTexts()[0]).toContain(text));
      // Leaves a superfluous request the time to go out before the calls are counted.
      await frames(3);
      expect(listConvos).toHaveBeenCalledTimes(asked);
    };
    answer(1, 1);
    await open(view, { listConvos, getChatLogs });
    await settle(1, "Message 1");
    // The number of unread chats is the same as before.
    answer(3, 1);
    poll("2", {});
    await settle(2, "Message 3");
    // The cursor of the log's first answer is handed back, so only what came after it is news.
    expect(getChatLogs).toHaveBeenLastCalledWith({ cursor: "1" });
    answer(5, 0);
    // An entry, but the cursor stands where it stood: the list is not asked for again, and message
    // 5 stays unseen until the cursor moves on to 3.
    poll("2", {});
    await settle(2, "Message 3");
    poll("3", {});
    await settle(3, "Message 5");
  },
);

test("a list of chats that is read further down takes over the news at its start", async () => {
  // Enough rows to make the page longer than the window, or there would be no way to scroll down.
  const convos = Array.from({ length: 60 }, (_, id) => makeConvo({ id: String(id) }));
  const listConvos = vi.fn(async () => ({ convos }));
  let cursor = 0;
  const getChatLogs = vi.fn(async () => ({ logs: [{}], cursor: String(++cursor) }));
  await open(chatView, { listConvos, getChatLogs });
  await vi.waitFor(() => expect(names()).not.toHaveLength(0));
  window.scrollTo(0, document.documentElement.scrollHeight);
  document.dispatchEvent(new Event("visibilitychange"));
  // The first answer only tells where the log stands; it takes a second one to bring news.
  await vi.waitFor(() => expect(getChatLogs.mock.calls.length).toBeGreaterThan(1));
  await frames(3);
  // The news has arrived, but a new list would disturb a reader further down. It is asked for only
  // once the window is back at its start.
  expect(listConvos).toHaveBeenCalledOnce();
  window.scrollTo(0, 0);
  await vi.waitFor(() => expect(listConvos).toHaveBeenCalledTimes(2));
});

test("a request is answered once, however often its button is pressed, and not in place of its neighbour", async () => {
  // The answer is held back until `release`, so the second click of the double click falls into
  // the time in which the request is still under way.
  const accepted = new HeldAnswers<object>();
  const acceptConvo = vi.fn(accepted.ask);
  const convos = [
    makeConvo({ id: "d", status: "request", lastMessage: makeMessage(1) }),
    makeGroup({ lockStatus: "locked" }, { id: "g", status: "request" }),
  ];
  const leaveConvo = vi.fn().mockRejectedValueOnce(new TypeError("offline")).mockResolvedValue({});
  const { go } = await open(chatRequestsView, {
    listConvos: async () => ({ convos }),
    acceptConvo,
    leaveConvo,
  });
  await vi.waitFor(() => expect(names()).toHaveLength(2));
  expect(rowTexts()[0]).toContain("Not followed by anyone you're following");
  // Two requests but one button: a locked group can't be joined, only rejected.
  expect(button("Accept").elements()).toHaveLength(1);
  await userEvent.dblClick(button("Accept"));
  await vi.waitFor(() => expect(acceptConvo).toHaveBeenCalled());
  // The clock stands still from here on, so the next click counts as made in the very moment in
  // which the first row goes and its neighbour moves up to its place.
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now());
  accepted.release(0, {});
  await vi.waitFor(() => expect(go).toHaveBeenCalledExactlyOnceWith("/messages/d"));
  expect(acceptConvo).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(names()).toHaveLength(1));
  await userEvent.click(button("Reject"));
  // Such a click was most likely meant for the row that has gone, so it must do nothing.
  expect(leaveConvo).not.toHaveBeenCalled();
  // `performance.now()` gives the frozen time here, which makes this exactly one second later:
  // late enough for a press to count.
  clock.mockReturnValue(performance.now() + 1000);
  await userEvent.click(button("Reject").last());
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledWith("Failed to reject chat request", { style: "error" }),
  );
  // The first attempt failed as if offline and has to leave the row in place, or there would be
  // nothing to press again.
  await userEvent.click(button("Reject").last());
  await vi.waitFor(() => expect(names()).not.toContain("Friends"));
});

test("a request that another device has answered goes with the next press", async () => {
  const convos = ["a", "b"].map((id) => makeConvo({ id, status: "request" }));
  const listConvos = vi.fn(async () => ({ convos }));
  // Both answers to a request meet a conversation that no longer exists for the reader.
  const fail = () => Promise.reject(refuse("InvalidConvo"));
  await open(chatRequestsView, { listConvos, acceptConvo: fail, leaveConvo: fail });
  await vi.waitFor(() => expect(names()).toHaveLength(2));
  await userEvent.click(button("Reject").last());
  await vi.waitFor(() => expect(names()).toHaveLength(1));
  // Rejecting was to make the request go, and gone it is, so there is no failure to tell.
  // Accepting, further down, was to open a chat and does say that it failed.
  expect(showToast).not.toHaveBeenCalled();
  // Whoever asks for the list from here on gets it without the request.
  listConvos.mockResolvedValue({ convos: [] });
  await userEvent.click(button("Accept"));
  await vi.waitFor(() => expect(names()).toHaveLength(0));
  expect(showToast).toHaveBeenCalledWith("Failed to accept chat request", { style: "error" });
});

/**
 * `members` come last in `kind`, so a role given there takes the place of "standard".
 */
const member = (profile: object, members: object) => ({
  ...profile,
  kind: { $type: "chat.bsky.actor.defs#groupConvoMember", role: "standard", ...members },
});

test("a group's settings name its owner, and who brought whom", async () => {
  const members = [
    member(bo, {}),
    { did: "did:plc:gone", handle: "missing.invalid" },
    member(me, { addedBy: ana }),
    member(ana, { role: "owner" }),
  ];
  await open(groupChatDetailsView, {
    getConvo: async () => ({ convo: makeGroup({}, { members }) }),
    getConvoMembers: async () => ({ members }),
    leaveConvo: () => Promise.reject(refuse("OwnerCannotLeave")),
  });
  const rows = () =>
    [...document.querySelectorAll(".profile-row")].map((row) =>
      [".profile-row-name", ".profile-row-right"].map((part) => row.querySelector(part)?.textContent?.trim()),
    );
  // The order differs from that of the answer: the owner first, then the reader, the others, and
  // the deleted account at the end. Bo has no `addedBy` and so counts as having come by the invite
  // link.
  await vi.waitFor(() =>
    expect(rows()).toEqual([
      ["Ana", "Admin"],
      ["me", "Added by Ana"],
      ["Bo", "Added by invite link"],
      ["Deleted Account", ""],
    ]),
  );
  expect(document.querySelector(".members-heading")?.textContent).toMatch(/3\/50/);
  // This button only opens the dialog; the one pressed next, inside it, sends the request.
  await userEvent.click(button("Leave this group chat"));
  await userEvent.click(button("Leave group chat"));
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledWith(
      "Owner must lock the group before leaving. That needs another client.",
      { style: "error" },
    ),
  );
  expect(document.querySelector("dialog")?.textContent).toContain('leave "Friends"?');
  // Whatever turns the direction within the name ends with it.
  expect(document.querySelector("dialog bdi")?.textContent).toBe("Friends");
});

test("of a large group the list of members names the owner, and says why it does not go on", async () => {
  const members = [member(bo, {}), member(ana, { role: "owner" })];
  // The first page succeeds and points to a second, which is refused.
  const getConvoMembers = vi.fn(async (_convoId: string, { cursor }: { cursor?: string } = {}) => {
    if (cursor) throw refuse("InvalidRequest");
    return { members, cursor: "2" };
  });
  // The conversation itself names those who matter to the reader.
  const convo = makeGroup({ memberCount: 80 }, { members: [member(me, {}), member(bo, {})] });
  await open(groupChatDetailsView, { getConvo: async () => ({ convo }), getConvoMembers });
  await expect.element(page.getByText("Admin")).toBeVisible();
  // The owner is missing from the conversation's own members and stands second on the page, yet
  // has to be drawn first.
  expect(document.querySelector(".profile-row")?.textContent).toMatch(/Ana[\s\S]*Admin/);
  await expect.element(page.getByText("There was an error loading the group chat.")).toBeVisible();
  // A failed second page adds its message but does not take away the two members of the first.
  expect(document.querySelectorAll(".profile-row")).toHaveLength(2);
});

test("a direct conversation has no such settings", async () => {
  const getConvoMembers = async () => ({ members: [] });
  await open(groupChatDetailsView, { getConvo: async () => ({ convo: makeConvo() }), getConvoMembers });
  await expect
    .element(page.getByText("This screen is only available for group conversations."))
    .toBeVisible();
});

test("names without a space leave phones no wider", async () => {
  await page.viewport(360, 740);
  // Underscores offer no place to break the line, so only styles that break within a word, or cut
  // it, keep the page narrow.
  const name = "_".repeat(64);
  const owner = {
    ...ana,
    displayName: name,
    kind: { $type: "chat.bsky.actor.defs#groupConvoMember", role: "owner" },
  };
  // The same name for the group and its owner, and the status of a request, so that one
  // conversation serves both screens.
  const convo = makeGroup({ name }, { status: "request", members: [me, owner] });
  const screens = [
    [chatRequestsView, ".known-followers"],
    [groupChatDetailsView, ".group-card h2"],
  ] as const;
  for (const [view, selector] of screens) {
    await open(view, {
      listConvos: async () => ({ convos: [convo] }),
      getConvo: async () => ({ convo }),
      getConvoMembers: async () => ({ members: [] }),
    });
    await vi.waitFor(() => expect(document.querySelector(selector)?.textContent).toContain(name));
    // Exactly the width of the window: a single pixel more would let the page scroll sideways.
    expect(document.documentElement.scrollWidth).toBe(360);
    // The next round replaces `screen`, and the cleanup would only know the last one. That one is
    // left twice, here and in the cleanup, which `leave` has to bear.
    screen?.leave();
    document.body.replaceChildren();
  }
});
