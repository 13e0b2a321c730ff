/*
 * Runs the publishing actions of an account against relays that can be told to refuse, and reads
 * back what those relays have stored. The tests look at retries, dates, proof of work, account
 * switches, signers that answer for somebody else, deletion, and the limit on telling other
 * devices. Where time has to pass, a draft date or a replaced Date.now stands for it, so no test
 * waits.
 */
import { nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, verifyEvent } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { toast } from "../../providers/toast.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { createReactionDraftEvent } from "../../services/events/actionDrafts.ts";
import {
  createFollowListDraftEvent,
  createSeenNotificationsAtDraftEvent,
} from "../../services/events/listDrafts.ts";
import { countLeadingZeroBits } from "../../services/events/proofOfWork.ts";
import { startTestAccounts } from "../testAccounts.ts";

beforeEach(() => {
  // The deletion test reads its message from this spy, and no toast is drawn meanwhile.
  vi.spyOn(toast, "success").mockReturnValue(0);
});
// Date.now and window.confirm are replaced in single tests; left in place, they would give later
// tests a clock that stands still or an answer nobody gave.
afterEach(() => void vi.restoreAllMocks());

/**
 * Counts below filter by kind alone, so each test passes a name that no other test here uses. On a
 * shared relay the events of one would be counted in another.
 */
const createRelays = (name: string, count = 1) =>
  Array.from({ length: count }, (_, index) => getTestRelay(`${name}-${index}`));

/** Somebody new is logged in, who writes to the given relays. */
async function logIn(relays: ReturnType<typeof createRelays>) {
  const accounts = await startTestAccounts({ relays });
  const pubkey = await accounts.actions.nsecLogin(nsecEncode(generateSecretKey()));
  return { ...accounts, pubkey };
}

/**
 * Counts different events, not copies: one like stored by six relays has one id and counts as 1,
 * two likes signed separately count as 2.
 */
const countStored = async (relays: ReturnType<typeof createRelays>, filter: object) => {
  const stored = await Promise.all(relays.map((relay) => relay.stored(filter)));
  return new Set(stored.flat().map(({ id }) => id)).size;
};

test("a like whose answers got lost is there once after the second press", async () => {
  const relays = createRelays("publish-lost", 6);
  const { actions, pubkey } = await logIn(relays);
  // The first relay takes the like while the other five refuse. That makes publish reject although
  // the event is already stored once.
  for (const relay of relays.slice(1)) await relay.behave({ refusesEvents: "error: busy" });
  const note = createPerson().sign({ content: "like me" });
  const draft = createReactionDraftEvent(note);
  // The date moves on with each press: d, d + 1, d + 2. The key under which signDraft remembers an
  // event has no date in it, so the second press still gets the event signed at d.
  const like = () => actions.publish({ ...draft, created_at: draft.created_at++ });
  await expect(like()).rejects.toThrow(AggregateError);
  for (const relay of relays) await relay.behave({ refusesEvents: null });
  const event = await like();
  expect(event.pubkey).toBe(pubkey);
  // A second signature would have a later date and so another id; the first relay would hold both,
  // and this would be 2.
  expect(await countStored(relays, { kinds: [7] })).toBe(1);
  // Once it is there, another one is meant.
  expect((await like()).id).not.toBe(event.id);
});

test("a like that failed some time ago goes out with today's date", async () => {
  const relays = createRelays("publish-later");
  const { actions } = await logIn(relays);
  const draft = createReactionDraftEvent(createPerson().sign({}));
  const likeAt = (created_at: number) => actions.publish({ ...draft, created_at });
  await relays[0]?.behave({ refusesEvents: "error: busy" });
  // The failed event of second 1000 stays remembered. The next press comes 1000 seconds later,
  // beyond SAME_DRAFT_PERIOD, so it is signed anew.
  await expect(likeAt(1000)).rejects.toThrow(AggregateError);
  await relays[0]?.behave({ refusesEvents: null });
  expect((await likeAt(2000)).created_at).toBe(2000);
});

test("each version of a list is newer than the one before, whatever the clocks say", async () => {
  const relays = createRelays("publish-list");
  const { actions, lists } = await logIn(relays);
  const inAnHour = Math.floor(Date.now() / 1000) + 3600;
  // This is what another device with a fast clock would leave behind.
  const first = await actions.publish({ ...createFollowListDraftEvent([]), created_at: inAnHour });
  await actions.updateFollowListEvent(first);
  // The draft is dated now, an hour before the stored version, so its date becomes the greater of
  // now and inAnHour + 1. Mining comes after that choice and must keep the date.
  const second = await actions.publish(createFollowListDraftEvent([["p", first.pubkey]]), { minPow: 4 });
  expect(second.created_at).toBe(inAnHour + 1);
  await actions.updateFollowListEvent(second);
  expect(lists.get().followListEvent).toEqual(second);
});

test("an event shows the work that is asked for", async () => {
  const { actions } = await logIn(createRelays("publish-work"));
  const draft = { kind: 1, content: "hard", tags: [["t", "x"]], created_at: 5 };
  const event = await actions.publish(draft, { minPow: 10 });
  // Eight hex digits are 32 bits, enough to find the ten asked for. An id that begins with 003f
  // has exactly 10: eight from 00 and two from 3f.
  expect(
    countLeadingZeroBits(
      Uint8Array.from(event.id.slice(0, 8).match(/../g) ?? [], (byte) => Number(`0x${byte}`)),
    ),
  ).toBeGreaterThanOrEqual(10);
  expect(event.tags.at(-1)).toEqual(["nonce", expect.any(String), "10"]);
  // The nonce goes into a clone. If it ended up in the caller's draft, the next press would have
  // other tags and no longer count as the same draft.
  expect(draft.tags).toHaveLength(1);
});

test("what was begun as one account ends as that one", async () => {
  const relays = createRelays("publish-switch");
  const { actions, pubkey, lists } = await logIn(relays);
  // Not awaited on purpose: publish reads account and signer before its first pause, so the login
  // on the next line comes too late to change who signs.
  const publishing = actions.publish(createFollowListDraftEvent([["p", pubkey]]));
  const otherPubkey = await actions.nsecLogin(nsecEncode(generateSecretKey()));
  const event = await publishing;
  expect(event.pubkey).toBe(pubkey);
  await actions.updateFollowListEvent(event);
  expect(lists.get().followListEvent?.pubkey).not.toBe(pubkey);
  expect(otherPubkey).not.toBe(pubkey);
});

test("an extension that signs for somebody else is noticed", async () => {
  const relays = createRelays("publish-other");
  const [shown, other] = [createPerson(), createPerson()];
  // The login sees the key of one person while signatures come from another, as when the account
  // is changed inside an extension.
  vi.stubGlobal("nostr", { getPublicKey: async () => shown.pubkey, ...other.signer });
  const { actions } = await startTestAccounts({ relays });
  await actions.nip07Login();
  vi.unstubAllGlobals();
  // The question names the signer by profile, so the profile has to be on the relay before publish
  // looks it up.
  await relays[0]?.publish(other.sign({ kind: 0, content: '{"name":"Olga"}' }));
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(false);
  const draft = { kind: 1, content: "from whom?", tags: [], created_at: 5 };
  await expect(actions.publish(draft)).rejects.toThrow("Cancelled");
  expect(confirm.mock.calls[0]?.[0]).toContain("signed by [Olga]");
  expect(await countStored(relays, { kinds: [1] })).toBe(0);
  const follows = createFollowListDraftEvent([["p", shown.pubkey]]);
  await expect(actions.publish(follows)).rejects.toThrow("works for another account");
  expect(await countStored(relays, { kinds: [3] })).toBe(0);
  // To that account's other devices it would say that its notifications have been seen.
  const seen = createSeenNotificationsAtDraftEvent();
  await expect(actions.publish(seen)).rejects.toThrow("works for another account");
  expect(await countStored(relays, { kinds: [30078] })).toBe(0);
  // Three attempts, one question: the follow list and the seen mark are replaceable and were
  // refused without asking.
  expect(confirm).toHaveBeenCalledOnce();

  // This note passes the first ownership check. The refusal comes after signing, when the request
  // turns out to bear the other key.
  const own = shown.sign({ content: "mine" });
  await expect(actions.attemptDelete(own)).rejects.toThrow("You can only delete your own notes");
  expect(await countStored(relays, { kinds: [5] })).toBe(0);
});

test("a deleted note is forgotten, and asked for where it was seen; a protected one only there", async () => {
  const relays = createRelays("publish-delete", 2);
  const [first] = relays;
  const { actions, client, database, addDeletedEvent, pubkey } = await logIn(relays);
  const urls = [first?.url ?? ""];
  // The "-" tag makes the note protected. Naming one relay leaves the second without it, so there
  // is a place where the request must not go.
  const note = await actions.publish(
    { kind: 1, content: "oops", tags: [["-"]], created_at: 5 },
    { specifiedRelayUrls: urls },
  );
  // publish itself doesn't write to the database. Without this line the note would be missing
  // there even if attemptDelete removed nothing.
  await database.putEvents([{ event: note, relays: [] }]);
  await actions.attemptDelete(note);
  expect(await database.getEventById(note.id)).toBeUndefined();
  expect(addDeletedEvent).toHaveBeenCalledExactlyOnceWith(note);
  const stored = await Promise.all(relays.map((relay) => relay.stored({ kinds: [5] })));
  expect(stored.map(({ length }) => length)).toEqual([1, 0]);
  expect(client.getSeenEventRelayUrls(note.id)).toEqual(urls);
  expect(vi.mocked(toast.success).mock.calls).toEqual([["Deletion request sent to 1 relays"]]);
  await expect(actions.attemptDelete(createPerson().sign({}))).rejects.toThrow("only delete your own notes");
  expect(pubkey).toBe(note.pubkey);
});

test("nobody and who only looks can't publish", async () => {
  const { actions } = await startTestAccounts();
  const draft = { kind: 1, content: "hi", tags: [], created_at: 5 };
  await expect(actions.publish(draft)).rejects.toThrow("You need to login first");
  expect(await actions.nip44Encrypt("a".repeat(64), "text")).toBe("");
  // This login has an account and a signer, so here it is the check of signerType in publish that
  // refuses.
  await actions.npubLogin("npub180cvv07tjdrrgpa0j7j7tmnyl2yr6yr7l8j4s3evf6u64th6gkwsyjh6w6");
  await expect(actions.publish(draft)).rejects.toThrow("You need to login first");
});

test("other devices hear of seen notifications once in ten minutes", async () => {
  const relays = createRelays("publish-seen");
  const { actions, lists, storage, pubkey } = await logIn(relays);
  const now = vi.spyOn(Date, "now").mockReturnValue(1.8e12);
  // With true the mark is set on this device and not sent while the page is visible. The clock's
  // 1.8e12 milliseconds become 1.8e9 seconds.
  await actions.updateNotificationsSeenAt(true);
  expect([
    lists.notificationsSeen.get().notificationsSeenAt,
    storage.getLastReadNotificationTime(pubkey),
  ]).toEqual([1.8e9, 1.8e9]);
  const countPublished = async (seconds: number) => {
    now.mockReturnValue(1.8e12 + seconds * 1000);
    await actions.updateNotificationsSeenAt();
    const [event, ...more] = (await relays[0]?.stored({ kinds: [30078] })) ?? [];
    expect(more).toEqual([]);
    return event && verifyEvent(event) ? event.created_at - 1.8e9 : undefined;
  };
  // The first call finds no earlier sending and publishes 0. At 100 the age is within 600 seconds,
  // so the relay still has 0. At 700 the limit has passed and the new mark replaces the old one.
  expect([await countPublished(0), await countPublished(100), await countPublished(700)]).toEqual([
    0, 0, 700,
  ]);
});
