/*
 * Runs the chat loaders against a fake API and checks what ends up in the data store. Most cases
 * are about timing: an answer is held back, something changes meanwhile through the log or the
 * store, and the late answer must not undo it. Small builders make messages, log entries and
 * groups whose ids, times and revisions agree, so expected lists can be written as plain numbers,
 * newest first. The order in which requests are started and released is part of each such case.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ChatLogEntry, ChatMessage, ConvoView } from "../../core/wire.ts";
import { HeldAnswers, makeProfile, settle, setUpRequests } from "./fixture.ts";

/**
 * The builders and `ids` fall back on this id, so a test names another conversation only where
 * that matters.
 */
const CONVO = "convo";

/** The message's time follows from its id. */
function message(id: number, members: object = {}): ChatMessage {
  // Id 3 is sent at three seconds past the epoch, so a higher id is also a later message.
  // `members` is spread last and can override what stands above it, even `$type`.
  return {
    $type: "chat.bsky.convo.defs#messageView",
    id: String(id),
    rev: "",
    text: `message ${id}`,
    sender: { did: "did:plc:a" },
    sentAt: new Date(id * 1000).toISOString(),
    ...members,
  } as ChatMessage;
}
function entry(type: string, content: ChatMessage, convoId = CONVO): ChatLogEntry {
  // The entry's `rev` is the message id. It is compared with the conversation's `rev` to decide
  // whether a group event is still to be counted.
  return {
    $type: `chat.bsky.convo.defs#${type}`,
    convoId,
    rev: content.id,
    message: content,
  } as ChatLogEntry;
}
/**
 * The empty `rev` sorts before that of any entry built here, so group events count as later than
 * this group.
 */
function group(id = CONVO): ConvoView {
  return {
    id,
    rev: "",
    members: [],
    muted: false,
    unreadCount: 0,
    kind: {
      $type: "chat.bsky.convo.defs#groupConvo",
      name: "Friends",
      lockStatus: "unlocked",
      memberCount: 3,
    },
  } as unknown as ConvoView;
}

/**
 * `api` needs just the calls that a test makes. `ids` reads the store when called and gives
 * undefined as long as no list of messages exists.
 */
function setUp(api: object) {
  const requests = setUpRequests({ api });
  const ids = () => requests.dataStore.$convoMessages.get(CONVO)?.messages.map(({ id }) => Number(id));
  return { requests, ids };
}

// Keeps the expected warnings out of the output and lets a test check for them.
beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

describe("the messages of a conversation", () => {
  it("keeps what arrived while a reload was on its way, and the older messages that somebody may be reading", async () => {
    // Answers are released by the order in which they were asked for, starting at 0.
    const pages = new HeldAnswers<object>();
    const { requests, ids } = setUp({
      getMessages: pages.ask,
      getChatLogs: async () => ({
        logs: [entry("logCreateMessage", message(4)), entry("logCreateMessage", message(5))],
        cursor: "log",
      }),
    });
    const first = requests.loadConvoMessages(CONVO);
    // The loader awaits the labelers before it asks for messages, so the request isn't there yet
    // right after the call.
    await vi.waitFor(() => expect(pages.count).toBe(1));
    pages.release(0, { messages: [message(3), message(2), message(1)], cursor: "older" });
    await first;
    const reload = requests.loadConvoMessages(CONVO, { reload: true });
    // Lets the reload note which messages are listed before the poll adds 4 and 5. Noted later, 5
    // would count as known and be dropped.
    await settle();
    expect(await requests.pollConvoMessages(CONVO)).toBe("log");
    pages.release(1, { messages: [message(4), message(3)], cursor: "3" });
    await reload;
    // The page brings 4 and 3. Message 5 is unknown to it and newer, so it stays in front; 3 is
    // found in the old list, so 2 and 1 behind it are kept.
    expect(ids()).toEqual([5, 4, 3, 2, 1]);
    // The list still reaches down to 1, so the old cursor holds. Taking the page's "3" would fetch
    // 2 and 1 again.
    expect(requests.dataStore.$convoMessages.get(CONVO)?.cursor).toBe("older");
  });

  it("knows what the log has said while a page was on its way, the first one too", async () => {
    const pages = new HeldAnswers<object>();
    const logs = [
      [entry("logCreateMessage", message(3))],
      [entry("logAddReaction", message(2, { text: "changed" })), entry("logDeleteMessage", message(1))],
    ];
    const { requests, ids } = setUp({
      getMessages: pages.ask,
      // Each poll takes the next batch: the first falls into the first load, the second into the
      // reload.
      getChatLogs: async () => ({ logs: logs.shift(), cursor: "log" }),
    });
    const first = requests.loadConvoMessages(CONVO);
    await vi.waitFor(() => expect(pages.count).toBe(1));
    // There is no list to add to yet, but the entry is also noted for the page on its way and
    // applied once that has been written.
    await requests.pollConvoMessages(CONVO);
    pages.release(0, { messages: [message(2), message(1)] });
    await first;
    expect(ids()).toEqual([3, 2, 1]);
    const reload = requests.loadConvoMessages(CONVO, { reload: true });
    await settle();
    await requests.pollConvoMessages(CONVO);
    // This page was made before the changes: it brings back 1 and the old text of 2. Replaying the
    // noted entries puts both right.
    pages.release(1, { messages: [message(3), message(2), message(1)] });
    await reload;
    expect(ids()).toEqual([3, 2]);
    expect(requests.dataStore.$messages.get("2")).toMatchObject({ text: "changed" });
  });

  it("keeps the order of time: older pages during a reload, and what was written before one's own last message", async () => {
    const pages = new HeldAnswers<object>();
    const { requests, ids } = setUp({
      getMessages: pages.ask,
      getChatLogs: async () => ({ logs: [entry("logCreateMessage", message(6))], cursor: "log" }),
    });
    const first = requests.loadConvoMessages(CONVO);
    await vi.waitFor(() => expect(pages.count).toBe(1));
    pages.release(0, { messages: [message(5), message(4)], cursor: "4" });
    await first;
    const reload = requests.loadConvoMessages(CONVO, { reload: true });
    // Asked for after the reload, so its answer is number 2 although it is released first.
    const older = requests.loadConvoMessages(CONVO);
    await settle();
    pages.release(2, { messages: [message(3)] });
    await older;
    pages.release(1, { messages: [message(7), message(5), message(4)], cursor: "4" });
    await reload;
    // The reload's page ends at 4, which is found in the list 5, 4, 3; so 3 is carried over behind
    // it.
    expect(ids()).toEqual([7, 5, 4, 3]);
    await requests.pollConvoMessages(CONVO);
    // Message 6 goes before the first listed one that isn't newer, which is 5, and so lands behind
    // 7.
    expect(ids()).toEqual([7, 6, 5, 4, 3]);
  });

  it("applies the log once, and leaves out what belongs further down than the list reaches", async () => {
    // In turn: 1 is older than the oldest listed while a cursor promises more, 3 is listed
    // already, 9 belongs elsewhere, 2 is replaced, 4 goes in front, and 3 is removed. That leaves
    // 4 and 2.
    const logs = [
      entry("logCreateMessage", message(1)),
      entry("logCreateMessage", message(3)),
      entry("logCreateMessage", message(9), "elsewhere"),
      entry("logAddReaction", message(2, { text: "changed" })),
      entry("logCreateMessage", message(4)),
      entry("logDeleteMessage", message(3)),
    ];
    const { requests, ids } = setUp({
      getMessages: async () => ({ messages: [message(3), message(2)], cursor: "older" }),
      getChatLogs: async () => ({ logs, cursor: "log" }),
    });
    await requests.loadConvoMessages(CONVO);
    await requests.pollConvoMessages(CONVO);
    expect(ids()).toEqual([4, 2]);
    expect(requests.dataStore.$convoMessages.get(CONVO)).toMatchObject({
      messages: [{ id: "4" }, { id: "2", text: "changed" }],
      cursor: "older",
    });
    expect(requests.dataStore.$messages.has("3")).toBe(false);
  });

  it("waits for the first page before it adds messages", async () => {
    const logs = [entry("logAddReaction", message(1)), entry("logCreateMessage", message(2))];
    const { requests, ids } = setUp({ getChatLogs: async () => ({ logs, cursor: "log" }) });
    expect(await requests.pollConvoMessages(CONVO)).toBe("log");
    // The reaction stores its message even without a list, whereas the new message stops the run
    // with a warning before it is stored.
    expect([ids(), [...requests.dataStore.$messages.keys()]]).toEqual([undefined, ["1"]]);
    expect(console.warn).toHaveBeenCalledWith("No messages data found for convoId", CONVO);
  });

  it.each([
    ["logLockConvoPermanently", {}, { lockStatus: "locked-permanently" }],
    ["logUnlockConvo", {}, { lockStatus: "unlocked" }],
    ["logMemberLeave", {}, { memberCount: 2 }],
    ["logAddMember", {}, { memberCount: 4 }],
    ["logEditGroup", { newName: "Family" }, { name: "Family" }],
    ["logEditGroup", {}, { name: "Friends" }],
    ["logCreateJoinLink", {}, { memberCount: 3 }],
  ])("follows %s of a group", async (type, data, kind) => {
    // The type is taken off because the log may leave it out; the stored message must carry it all
    // the same.
    const logs = [entry(type, message(2, { $type: undefined, data }))];
    const { requests, ids } = setUp({
      getConvo: async () => ({ convo: group() }),
      getMessages: async () => ({
        messages: [message(1)],
        relatedProfiles: [makeProfile("did:plc:member")],
      }),
      getChatLogs: async () => ({ logs, cursor: "" }),
    });
    await requests.loadConvo(CONVO);
    await requests.loadConvoMessages(CONVO);
    await requests.pollConvoMessages(CONVO);
    // The same entry comes twice. Its message is listed by then, so the group isn't changed again:
    // one member leaving gives 2, not 1.
    await requests.pollConvoMessages(CONVO);
    expect(ids()).toEqual([2, 1]);
    expect(requests.dataStore.$convos.get(CONVO)).toMatchObject({
      kind,
      lastMessage: { $type: "chat.bsky.convo.defs#systemMessageView", id: "2" },
    });
    expect(requests.dataStore.$profiles.has("did:plc:member")).toBe(true);
  });

  it("doesn't count somebody again who joined before the group was loaded", async () => {
    const { requests, ids } = setUp({
      // The group already has revision "2", the same as the entry's. As the entry isn't later, the
      // message is listed but the count stays at 3.
      getConvo: async () => ({ convo: { ...group(), rev: "2" } }),
      getMessages: async () => ({ messages: [message(1)] }),
      getChatLogs: async () => ({ logs: [entry("logMemberJoin", message(2))], cursor: "" }),
    });
    await requests.loadConvoMessages(CONVO);
    await requests.loadConvo(CONVO);
    await requests.pollConvoMessages(CONVO);
    expect(ids()).toEqual([2, 1]);
    expect(requests.dataStore.$convos.get(CONVO)).toMatchObject({ kind: { memberCount: 3 } });
  });
});

it("lists a conversation once when a later page brings it again", async () => {
  const pages = [
    { convos: [group("1")], cursor: "2" },
    { convos: [group("new"), group("2")], cursor: "" },
  ];
  const { requests } = setUp({
    listConvos: async () => pages.shift(),
    getConvo: async () => ({ convo: group("new") }),
  });
  await requests.loadConvoList();
  // Puts "new" at the top between the two pages. The second page brings it again, and the entry
  // that already stands there keeps its place.
  await requests.loadConvo("new");
  await requests.loadConvoList();
  expect(requests.dataStore.$convoList.get()?.convos.map(({ id }) => id)).toEqual(["new", "1", "2"]);
});

it("leaves out what was left or accepted while the list of requests was on its way, and only that", async () => {
  const lists = new HeldAnswers<object>();
  const { requests } = setUp({ listConvos: lists.ask });
  const { $convos, $convoRequestList, recentConvoChanges } = requests.dataStore;
  for (const id of ["left", "kept"]) $convos.set(id, group(id));
  // Was gone before the list was asked for, so its return in the answer is news and must be shown.
  $convos.set("asked again", null);
  const listing = requests.loadConvoRequestList();
  // What is present is noted just before the request goes out. Changes made earlier than that
  // wouldn't count as having happened meanwhile.
  await vi.waitFor(() => expect(lists.count).toBe(1));
  $convos.set("left", null);
  // Recorded as a change rather than set in the store: the loader applies it to the answer, sees
  // the status "accepted" and leaves the conversation out of the requests.
  recentConvoChanges.add("accepted", (convo) => ({ ...convo, status: "accepted" }));
  lists.release(0, { convos: ["left", "accepted", "kept", "asked again"].map((id) => group(id)) });
  await listing;
  expect($convoRequestList.get()?.convos.map(({ id }) => id)).toEqual(["kept", "asked again"]);
});

it("keeps the last message when the list of conversations was asked for before it came", async () => {
  const lists = new HeldAnswers<object>();
  const { requests } = setUp({
    listConvos: lists.ask,
    getConvo: async () => ({ convo: group() }),
    getMessages: async () => ({ messages: [message(1)] }),
    getChatLogs: async () => ({ logs: [entry("logCreateMessage", message(2))], cursor: "log" }),
  });
  await requests.loadConvo(CONVO);
  await requests.loadConvoMessages(CONVO);
  const listing = requests.loadConvoList();
  // The list must be asked for before the poll, so that its answer can be behind.
  await settle();
  await requests.pollConvoMessages(CONVO);
  // The answer still names message 1 as the last. The poll recorded message 2 as a recent change,
  // which is applied to the answer before it is stored.
  lists.release(0, { convos: [{ ...group(), lastMessage: message(1) }] });
  await listing;
  expect(requests.dataStore.$convos.get(CONVO)?.lastMessage).toMatchObject({ id: "2" });
});
