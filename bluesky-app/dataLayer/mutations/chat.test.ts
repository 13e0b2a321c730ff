/*
 * Runs the chat operations against a fake service, with real stores and the derived views that the
 * screens read. Answers can be held back and released by number, which lets a test look at the
 * state between a tap and its answer. Several tests also count the patches left over, since an
 * optimistic change must end in the store or vanish. Others lose an answer on purpose and check
 * what the next try makes of it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ConvoView, JoinLinkPreview, MessageView, ReactionView } from "../../core/wire.ts";
import { setUpDerived } from "../derived/fixture.ts";
import { createOutage, createRefusal, HeldAnswers, makeProfile, settle } from "../requests/fixture.ts";
import { createChatMutations } from "./chat.ts";

const me = makeProfile("did:plc:me");
const message = (id: string, reactions?: ReactionView[]): MessageView => ({
  id,
  rev: id,
  text: id,
  sender: { did: me.did },
  sentAt: "2026-01-01T00:00:00.000Z",
  ...(reactions ? { reactions } : {}),
});
const reaction = (did: string, value: string): ReactionView => ({
  value,
  sender: { did },
  createdAt: "2026-01-01T00:00:00.000Z",
});
/**
 * Three unread messages by default, so that marking as read has something to change.
 */
const convo = (members: Partial<ConvoView> = {}): ConvoView => ({
  id: "c",
  rev: "1",
  members: [me],
  muted: false,
  unreadCount: 3,
  ...members,
});

/**
 * The conversation is stored under the id "c" whatever the given one is called, so tests pass
 * conversations that keep that id.
 */
function setUp(api: object = {}, stored: ConvoView = convo()) {
  const setup = setUpDerived({ api });
  setup.dataStore.$convos.set("c", stored);
  return { ...setup, operations: createChatMutations(setup) };
}

// Failed writes are logged by design, which would clutter the output of the tests that provoke
// them.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("a sent message", () => {
  // In the first case the answer is the first to bring the message, so it goes to the front. In
  // the second the list has it already, between a newer and an older one, and must keep that
  // order.
  it.each([
    ["comes first", ["old"], ["new", "old"]],
    ["stays where a quicker poll has put it", ["newer", "new", "old"], ["newer", "new", "old"]],
  ])("%s", async (_, listed, expected) => {
    const { operations, derived, dataStore } = setUp({ sendMessage: async () => message("new") });
    dataStore.$convoMessages.set("c", { messages: listed.map((id) => message(id)), cursor: "next" });
    await operations.createMessage("c", { text: "new" });
    const shown = derived.$hydratedConvoMessages.get("c");
    expect(shown?.messages.map(({ id }) => id)).toEqual(expected);
    // The fake answer has no type, as with the real service, so the type must have been added on
    // the way to the store.
    expect(shown?.messages.find(({ id }) => id === "new")?.$type).toBe("chat.bsky.convo.defs#messageView");
    expect(derived.$convos.get("c")?.lastMessage).toMatchObject({ id: "new" });
  });
});

describe("reactions", () => {
  const others = reaction("did:plc:a", "👍");
  const mine = reaction(me.did, "🎉");
  function setUpReactions(lastReaction?: ReactionView) {
    // Both calls draw on the same held answers, so release(0) settles the first request, be it an
    // add or a remove, and release(1) the second.
    const answers = new HeldAnswers<MessageView>();
    const calls: string[] = [];
    const ask = (name: string) => (_convoId: string, _id: string, value: string) => {
      calls.push(`${name} ${value}`);
      return answers.ask();
    };
    const type = "chat.bsky.convo.defs#messageAndReactionView" as const;
    const setup = setUp(
      { addMessageReaction: ask("add"), removeMessageReaction: ask("remove") },
      lastReaction
        ? convo({ lastReaction: { $type: type, message: message("m"), reaction: lastReaction } })
        : convo(),
    );
    const { dataStore, derived } = setup;
    dataStore.$messages.set("m", message("m", [others]));
    dataStore.$convoMessages.set("c", { messages: [message("m", [others])], cursor: null });
    // Reads the values as a screen would, with the patches laid over the stored message.
    const read = () => {
      const [shown] = derived.$hydratedConvoMessages.get("c")?.messages ?? [];
      return shown && "reactions" in shown ? shown.reactions?.map(({ value }) => value) : undefined;
    };
    return { ...setup, answers, calls, read };
  }

  it("show at once and end as the last tap says", async () => {
    const { operations, answers, calls, read, derived, countPatches, watchRemovals } = setUpReactions();
    const removals = watchRemovals(read);
    const adding = operations.addMessageReaction("c", "m", "🎉", me.did);
    expect(read()).toEqual(["👍", "🎉"]);
    const removing = operations.removeMessageReaction("c", "m", "🎉", me.did);
    expect(read()).toEqual(["👍"]);
    // The removal is already visible but not yet sent: both taps use the key of the message, so it
    // waits for the answer to the add.
    expect(calls).toEqual(["add 🎉"]);
    answers.release(0, message("m", [others, mine]));
    await adding;
    expect(derived.$convos.get("c")?.lastReaction?.reaction).toEqual(mine);
    // The queue starts the second request after the first has ended, so it needs a moment before
    // there is an answer to release.
    await settle();
    answers.release(1, message("m", [others]));
    await removing;
    expect(derived.$convos.get("c")?.lastReaction).toBeUndefined();
    // Taking a patch away must not change what is seen. When the add's patch goes, the store has
    // both reactions and the removal's patch still hides 🎉. When that one goes, the store itself
    // has just 👍.
    expect(removals.map(({ before, after }) => [before, after])).toEqual([
      [["👍"], ["👍"]],
      [["👍"], ["👍"]],
    ]);
    expect(countPatches()).toBe(0);
  });

  // The four taps share one queue but have two subjects. When the turn of the removal of 🎉 comes,
  // a newer tap on 🎉 waits behind it, so it is skipped. The 🌱 between them has no newer tap and is
  // sent. That leaves three requests for four taps.
  it("of each emoji end as its own last tap says, whatever is tapped after it", async () => {
    const { operations, answers, calls } = setUpReactions();
    const tap = (name: "addMessageReaction" | "removeMessageReaction", value: string) =>
      operations[name]("c", "m", value, me.did);
    const taps = [
      tap("addMessageReaction", "🎉"),
      tap("addMessageReaction", "🌱"),
      tap("removeMessageReaction", "🎉"),
      tap("addMessageReaction", "🎉"),
    ];
    // Three answers are enough, as the skipped removal asks for none. Each release is followed by
    // a pause in which the next request can start.
    for (const call of [0, 1, 2]) {
      answers.release(call, message("m", [others, mine]));
      await settle();
    }
    await Promise.all(taps);
    expect(calls).toEqual(["add 🎉", "add 🌱", "add 🎉"]);
  });

  // The last reaction is 👍 by somebody else, so removing one's own 🎉 must leave it alone.
  it("of others stay the conversation's last one", async () => {
    const { operations, answers, derived } = setUpReactions(others);
    const removing = operations.removeMessageReaction("c", "m", "🎉", me.did);
    answers.release(0, message("m", [others]));
    await removing;
    expect(derived.$convos.get("c")?.lastReaction?.reaction).toEqual(others);
  });
});

describe("conversations", () => {
  it("move to the accepted ones as they are now, not as the screen held them", async () => {
    const request = convo({ status: "request" });
    const { operations, dataStore, derived } = setUp({ acceptConvo: async () => ({}) }, request);
    dataStore.$convoRequestList.set({ convos: [request], cursor: null });
    dataStore.$convoList.set({ convos: [convo({ id: "other" })], cursor: null });
    // The store has moved on to 5 unread messages while the argument still says 3. The result must
    // be built from the stored one.
    dataStore.$convos.set("c", { ...request, unreadCount: 5 });
    expect(await operations.acceptConvo(request)).toMatchObject({ status: "accepted", unreadCount: 5 });
    expect(dataStore.$convoList.get()?.convos.map(({ id }) => id)).toEqual(["c", "other"]);
    expect(derived.$convoRequestList.get()).toEqual([]);
    // An answer that was on its way before the accept still says "request", and the remembered
    // change must correct it.
    expect(dataStore.recentConvoChanges.applyTo("c", request).status).toBe("accepted");
  });

  it("are gone from every list once refused", async () => {
    const request = convo({ status: "request" });
    const { operations, dataStore, derived } = setUp({ leaveConvo: async () => ({}) }, request);
    dataStore.$convoRequestList.set({ convos: [request], cursor: null });
    // Listed in both lists, though a refusal filters just the list of requests. The other one must
    // lose it because the stored conversation is gone.
    dataStore.$convoList.set({ convos: [request], cursor: null });
    dataStore.$profileChatStatus.set("did:plc:a", { canChat: true, convo: request });
    await operations.rejectConvo(request);
    expect(dataStore.$convoRequestList.get()?.convos).toEqual([]);
    expect(derived.$convoList.get()).toEqual([]);
    // The profile's button would lead to a conversation that isn't there.
    expect(derived.$profileChatStatus.get("did:plc:a")).toEqual({ canChat: true });
  });

  // The fake refuses with InvalidConvo unless told otherwise. Alone, that refusal is an error,
  // since nothing suggests an earlier leave. After a lost answer it counts as success, because the
  // lost try may have worked.
  it("are gone as well when the service doesn't know them after a try that got no answer", async () => {
    const unknown = createRefusal(400, { error: "InvalidConvo" });
    const lost = createOutage();
    const leaveConvo = vi.fn().mockRejectedValue(unknown);
    const { operations, derived } = setUp({ leaveConvo });
    await expect(operations.leaveConvo(convo())).rejects.toBe(unknown);
    // One lost answer is followed by a second try within the same call, which meets the refusal
    // and completes.
    leaveConvo.mockRejectedValueOnce(lost);
    await operations.leaveConvo(convo());
    expect(derived.$convos.get("c")).toBeNull();
    // Both tries are lost this time, so the call fails. The id stays remembered, and the next call
    // accepts the refusal.
    leaveConvo.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost);
    await expect(operations.leaveConvo(convo())).rejects.toBe(lost);
    await operations.leaveConvo(convo());
  });

  // Muting is held back and unmuting will fail. Meanwhile the later patch decides what is seen,
  // which is unmuted. After the failure the view must return to the muted state that the service
  // confirmed, not to the one before both taps.
  it("are muted as the last tap says, and not at all when it fails", async () => {
    const answers = new HeldAnswers<object>();
    const { operations, derived, countPatches } = setUp({
      muteConvo: answers.ask,
      unmuteConvo: () => Promise.reject(new Error("away")),
    });
    const muting = operations.setConvoMuted(convo(), true);
    const unmuting = operations.setConvoMuted(convo(), false);
    expect(derived.$convos.get("c")?.muted).toBe(false);
    answers.release(0, {});
    await muting;
    await expect(unmuting).rejects.toThrow("away");
    expect(derived.$convos.get("c")?.muted).toBe(true);
    expect(countPatches()).toBe(0);
  });

  // The first call tells of 3 unread messages. The second finds 0 and the third no conversation,
  // so neither asks the service. With alsoWhenRead the request goes out although the count is 0.
  it("are marked as read only when there is something to tell", async () => {
    const markConvoAsRead = vi.fn(async () => {});
    const { operations, derived } = setUp({ markConvoAsRead });
    await operations.markConvoAsRead("c");
    expect(derived.$convos.get("c")?.unreadCount).toBe(0);
    await operations.markConvoAsRead("c");
    await operations.markConvoAsRead("unknown");
    expect(markConvoAsRead).toHaveBeenCalledTimes(1);
    await operations.markConvoAsRead("c", { alsoWhenRead: true });
    expect(markConvoAsRead).toHaveBeenCalledTimes(2);
  });
});

describe("an invitation to a group", () => {
  const preview = {
    $type: "chat.bsky.group.defs#joinLinkPreviewView",
    code: "abcdefg",
    convoId: "c",
    viewer: { following: true },
  } as unknown as JoinLinkPreview;

  // An answer with a conversation puts it into the preview and the list. A pending one just notes
  // the time of the request and must keep what the viewer already had, here following.
  it.each([
    ["joined", { status: "joined", convo: convo({ status: "accepted" }) }, { convo: { id: "c" } }],
    [
      "asked to join",
      { status: "pending" },
      { viewer: { following: true, requestedAt: expect.any(String) } },
    ],
  ])("says that the user has %s", async (_, answer, expected) => {
    const { operations, dataStore } = setUp({ requestJoinGroupChat: async () => answer });
    dataStore.$joinLinkPreviewsByCode.set("abcdefg", preview);
    dataStore.$convoList.set({ convos: [], cursor: null });
    expect(await operations.requestJoinGroupChat("abcdefg")).toBe(answer);
    expect(dataStore.$joinLinkPreviewsByCode.get("abcdefg")).toMatchObject(expected);
    expect(dataStore.$convoList.get()?.convos).toHaveLength(answer.status === "joined" ? 1 : 0);
  });
});

// The first call fails without an answer, though the group exists. The second call must find it in
// the list by its name, its time and its members.
it("a group whose answer got lost is not made a second time", async () => {
  const kind = {
    $type: "chat.bsky.convo.defs#groupConvo",
    name: "Friends",
    createdAt: new Date().toISOString(),
  } as ConvoView["kind"];
  const group = convo({ id: "group", kind });
  const lost = createOutage();
  // A second request would succeed and return the same group, so the count of calls at the end is
  // what shows that none was made.
  const createGroupChat = vi.fn(async () => ({ convo: group })).mockRejectedValueOnce(lost);
  const { operations } = setUp({
    createGroupChat,
    // The first conversation has no kind and must be passed over. The group fits, as its members
    // are the user and the one who was invited.
    listConvos: async () => ({ convos: [convo(), group] }),
    getConvoMembers: async () => ({ members: [me, makeProfile("did:plc:ana")] }),
  });
  await expect(operations.createGroupChat("Friends", ["did:plc:ana"])).rejects.toBe(lost);
  expect(await operations.createGroupChat("Friends", ["did:plc:ana"])).toBe(group);
  expect(createGroupChat).toHaveBeenCalledTimes(1);
});
