/*
 * Runs the account code against test relays, to check where an account's lists come from, which
 * version wins and how they reach the relays that should have them. A test makes an owner with a
 * fresh key, puts signed events on relays or into the database, logs in with the nsec and mostly
 * polls until lists or relays hold what is expected. The order of steps carries the meaning:
 * relays are cut off, accounts switched and clocks moved between them. Event times count from one
 * shared NOW, which decides which of two events is newer.
 */
import type { NostrEvent } from "nostr-tools/core";
import { nsecEncode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SeenMessage } from "../../../practice/nostr/control.ts";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { createTestDevice } from "../../services/settings/testStorage.ts";
import { accountServices, provideAccountServices } from "../accountServices.ts";
import { eventually } from "../eventually.ts";
import { startTestAccounts } from "../testAccounts.ts";

/**
 * In seconds, as created_at of Nostr events; where a key's age or the clock is passed on, it is
 * multiplied by 1000 again.
 */
const NOW = Math.floor(Date.now() / 1000);

/**
 * A copy, so it still holds the first services after a test has provided its own; afterEach gives
 * them back.
 */
const firstServices = { ...accountServices };

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  // Also brings back Date.now, which one test leaves an hour ahead for whatever runs next.
  vi.restoreAllMocks();
  provideAccountServices(firstServices);
});

/**
 * The key stays in the closure, so whatever `sign` returns belongs to this one account. Without a
 * time an event is 100 seconds old, and thus older than those that a test dates NOW - 50 or later.
 * The way through JSON drops symbol keys, which is where nostr-tools puts its mark.
 */
function createOwner() {
  const key = generateSecretKey();
  const sign = (
    kind: number,
    created_at = NOW - 100,
    more: { content?: string; tags?: string[][] } = {},
  ): NostrEvent =>
    // Without the library's mark that says that the event was checked.
    JSON.parse(JSON.stringify(finalizeEvent({ kind, created_at, content: "", tags: [], ...more }, key)));
  return { pubkey: getPublicKey(key), nsec: nsecEncode(key), sign };
}

test("an account's lists come from its relays, the newest of each", async () => {
  // The app is told of `known` alone; it can learn of `own` just from the relay list that `known`
  // holds.
  const [known, own] = [getTestRelay("lists-known"), getTestRelay("lists-own")];
  const { sign, nsec, pubkey } = createOwner();
  const relayList = sign(10002, NOW - 100, { tags: [["r", own.url]] });
  // The older follow list goes to `known`, the newer to `own`: taking the first answer would show
  // the one from NOW - 50 instead of NOW - 40.
  const [oldFollows, follows] = [sign(3, NOW - 50), sign(3, NOW - 40, { tags: [["p", pubkey]] })];
  const profile = sign(0, NOW - 90, { content: '{"name":"Ada"}' });
  const emojis = sign(10030);
  const [like, seen] = [sign(7), sign(30078, NOW - 30, { tags: [["d", "seen_notifications_at"]] })];
  await known.publish(relayList, oldFollows, profile);
  await own.publish(follows, emojis, like, seen);
  const [initEmojis, updateStuffStatsByEvents] = [vi.fn(), vi.fn()];
  provideAccountServices({ initEmojis, updateStuffStatsByEvents });

  const { actions, lists, storage } = await startTestAccounts({ relays: [known] });
  await actions.nsecLogin(nsec);
  // The time is the created_at of the kind 30078 event, as its content is empty. The checks after
  // this one do not poll, so they need the other lists to be there by now.
  await eventually(() => expect(lists.notificationsSeen.get().notificationsSeenAt).toBe(NOW - 30));
  expect(lists.get()).toMatchObject({
    relayList: { write: [own.url] },
    profile: { username: "Ada" },
    followListEvent: follows,
    userEmojiListEvent: emojis,
    muteListEvent: null,
  });
  expect(storage.getLastReadNotificationTime(pubkey)).toBe(NOW - 30);
  expect(initEmojis).toHaveBeenLastCalledWith(emojis);
  expect(updateStuffStatsByEvents).toHaveBeenCalledExactlyOnceWith([like]);

  // This owner has published nothing. The checks follow without polling, so anything left over
  // from the first account fails them. The time is -1 right after the login; the test without
  // network waits until it becomes 0.
  await actions.nsecLogin(createOwner().nsec);
  expect(lists.get()).toMatchObject({ followListEvent: null, profile: null });
  expect(lists.notificationsSeen.get().notificationsSeenAt).toBe(-1);
  expect(initEmojis).toHaveBeenLastCalledWith(null);
});

test("on a slow line messages, emoji and own likes wait for the page, which comes long after the login", async () => {
  const relay = getTestRelay("lists-slow-page");
  const { sign, nsec, pubkey } = createOwner();
  const [emojis, like] = [sign(10030), sign(7)];
  await relay.publish(sign(10002, NOW - 100, { tags: [["r", relay.url]] }), emojis, like);
  // The first start only fills the device: it logs in and stores an encryption key, which the
  // second start then finds there.
  const { actions, storage, device, stop } = await startTestAccounts({ relays: [relay] });
  await actions.nsecLogin(nsec);
  storage.setEncryptionKeyPrivkey(pubkey, "1".repeat(64));
  // Stopping before the secrets are written could leave the second start without the encryption
  // key.
  await storage.secretsSaved();
  stop();

  const services = {
    initEmojis: vi.fn(),
    updateStuffStatsByEvents: vi.fn(),
    startDirectMessages: vi.fn(async () => {}),
  };
  await startTestAccounts({
    relays: [relay],
    device: createTestDevice(device),
    // Provides the services only after the emoji list has been loaded, so the login is well ahead
    // of them. What happened before must be passed on to them afterwards.
    async bringPage({ lists }) {
      await eventually(() => expect(lists.get().userEmojiListEvent).toEqual(emojis));
      provideAccountServices(services);
    },
  });
  expect(services.startDirectMessages).toHaveBeenCalledExactlyOnceWith(pubkey, expect.anything());
  expect(services.initEmojis).toHaveBeenLastCalledWith(emojis);
  // Polled, unlike the two checks before: the like may come in after the start has finished.
  // Exactly once also rules out that it is handed over both on arrival and when the page comes.
  await eventually(() => expect(services.updateStuffStatsByEvents).toHaveBeenCalledExactlyOnceWith([like]));
});

test("a start without network is made up for, and what is stored shows meanwhile", async () => {
  const relay = getTestRelay("lists-offline");
  // Refuses the app's connections, yet the test can still put events on it.
  await relay.behave({ refusesConnections: true });
  const { sign, nsec } = createOwner();
  const [follows, mutes] = [sign(3), sign(10000)];
  await relay.publish(mutes);
  const { actions, lists, database } = await startTestAccounts({ relays: [relay] });
  // The follow list is in the database alone and the mute list on the relay alone, so each shows
  // which source has been read.
  await database.putReplaceableEvent(follows);
  await actions.nsecLogin(nsec);
  await eventually(() => expect(lists.notificationsSeen.get().notificationsSeenAt).toBe(0));
  // The null for the mute list is no answer yet: areListsKnown stays false as long as no relay
  // could be asked.
  expect(lists.get()).toMatchObject({ followListEvent: follows, muteListEvent: null, areListsKnown: false });
  await relay.behave({ refusesConnections: false });
  await eventually(() => {
    // Sent again with each try, since a single event could come before the app is ready to act on
    // it.
    window.dispatchEvent(new Event("online"));
    expect(lists.get()).toMatchObject({ muteListEvent: mutes, areListsKnown: true });
  });
});

test("lists that only the account's own relay has come once it can be reached", async () => {
  const [known, own] = [getTestRelay("lists-reached"), getTestRelay("lists-late")];
  const { sign, nsec } = createOwner();
  const mutes = sign(10000);
  await known.publish(sign(10002, NOW - 100, { tags: [["r", own.url]] }));
  await own.publish(mutes);
  // Published first, cut off afterwards: the mute list exists, but nobody can fetch it for now.
  await own.behave({ refusesConnections: true });
  const { actions, lists } = await startTestAccounts({ relays: [known] });
  await actions.nsecLogin(nsec);
  // Unlike without any network, the lists count as known here, because `known` has answered. That
  // the null may still be wrong is told by areOwnRelaysSilent.
  await eventually(() =>
    expect(lists.get()).toMatchObject({ muteListEvent: null, areOwnRelaysSilent: true, areListsKnown: true }),
  );
  await own.behave({ refusesConnections: false });
  await eventually(() => {
    window.dispatchEvent(new Event("online"));
    expect(lists.get()).toMatchObject({ muteListEvent: mutes, areOwnRelaysSilent: false });
  });
});

test("a page that stays open hears what other devices have changed", async () => {
  const relay = getTestRelay("lists-changed");
  const { sign, nsec } = createOwner();
  const [oldMutes, mutes] = [sign(10000, NOW - 50), sign(10000, NOW - 40)];
  await relay.publish(sign(10002, NOW - 100, { tags: [["r", relay.url]] }), oldMutes);
  const { actions, lists } = await startTestAccounts({ relays: [relay] });
  await actions.nsecLogin(nsec);
  await eventually(() => expect(lists.get()).toMatchObject({ muteListEvent: oldMutes, areListsKnown: true }));
  // Kept for the check at the end, which compares the object itself: looking again must not
  // replace a list that has not changed.
  const { relayList } = lists.get();
  await relay.publish(mutes);
  const hourLater = Date.now() + 3_600_000;
  // The clock stands still at this time, 3,600,000 ms ahead, until afterEach restores it.
  vi.spyOn(Date, "now").mockReturnValue(hourLater);
  await eventually(() => {
    document.dispatchEvent(new Event("visibilitychange"));
    expect(lists.get().muteListEvent).toEqual(mutes);
  });
  expect(lists.get().relayList).toBe(relayList);
});

test("all tabs show the lists that one of them has changed", async () => {
  const { sign, nsec, pubkey } = createOwner();
  // A channel does not hear its own messages, so a second one of the same name plays the other
  // tab. The fresh pubkey as name keeps other tests out.
  const [channel, otherTab] = [new BroadcastChannel(pubkey), new BroadcastChannel(pubkey)];
  const { actions, lists, database } = await startTestAccounts({ channel });
  await actions.nsecLogin(nsec);
  const mutes = sign(10000);
  // The message carries only the pubkey, so the changed list itself has to come from the database.
  await database.putReplaceableEvent(mutes);
  otherTab.postMessage(pubkey);
  await eventually(() => expect(lists.get().muteListEvent).toEqual(mutes));

  const handleMessage = vi.fn();
  otherTab.addEventListener("message", ({ data }) => handleMessage(data));
  await actions.updateBookmarkListEvent(sign(10003));
  // Once, and with the pubkey only: the other tab is told that something changed, not what.
  await eventually(() => expect(handleMessage).toHaveBeenCalledExactlyOnceWith(pubkey));
});

test("a published list replaces only an older one of the same account", async () => {
  const { sign, nsec, pubkey } = createOwner();
  const { actions, lists, database } = await startTestAccounts();
  await actions.nsecLogin(nsec);
  const [older, newer] = [sign(10000, NOW - 20), sign(10000, NOW - 10)];
  await actions.updateMuteListEvent(newer, [["p", pubkey]]);
  // Comes second but is ten seconds older, so it must lose: neither the list nor its decrypted
  // content may be kept.
  await actions.updateMuteListEvent(older, []);
  // Signed by somebody else, so it must not become the bookmark list of this account.
  await actions.updateBookmarkListEvent(createPerson().sign({ kind: 10003 }));
  expect(lists.get()).toMatchObject({ muteListEvent: newer, bookmarkListEvent: null });
  expect(await database.getDecryptedContent(newer.id)).toBe(JSON.stringify([["p", pubkey]]));
  expect(await database.getDecryptedContent(older.id)).toBeUndefined();
});

test("a notification time from the future hides nothing", async () => {
  const relay = getTestRelay("lists-future");
  const { sign, nsec } = createOwner();
  // About 83 minutes ahead; taken as it is, it would count notifications of that span as seen.
  const future = NOW + 5000;
  await relay.publish(sign(30078, future, { tags: [["d", "seen_notifications_at"]] }));
  const { actions, lists } = await startTestAccounts({ relays: [relay] });
  await actions.nsecLogin(nsec);
  // Above 0 means that the event has been taken in, as -1 and 0 are the values without one. Only
  // then does the upper limit prove something.
  await eventually(() => expect(lists.notificationsSeen.get().notificationsSeenAt).toBeGreaterThan(0));
  expect(lists.notificationsSeen.get().notificationsSeenAt).toBeLessThan(future);
});

test("a new account has its first lists at once, whatever the relays say", async () => {
  const relay = getTestRelay("lists-first");
  // The relay answers but takes no event, so the lists can only come from this device.
  await relay.behave({ refusesEvents: "blocked: strangers" });
  const { nsec, pubkey } = createOwner();
  const { actions, lists, database } = await startTestAccounts({ relays: [relay] });
  // The third argument is the age of a new key in milliseconds; passing it makes this login create
  // the first lists.
  await actions.nsecLogin(nsec, undefined, Date.now());
  await eventually(() =>
    expect(lists.get().relayList?.originalRelays).toEqual([{ url: relay.url, scope: "both" }]),
  );
  expect(lists.get()).toMatchObject({
    followListEvent: { pubkey, tags: [] },
    muteListEvent: { content: "" },
  });
  expect(await database.getReplaceableEvent(pubkey, 3)).toEqual(lists.get().followListEvent);
  const sent: SeenMessage[] = [];
  await eventually(async () => {
    sent.push(...(await relay.seen()));
    // Object() turns a message without a second part into an empty object, which the filter then
    // drops.
    const events = sent.map(({ message }) => Object(message[1])).filter((event) => event.pubkey === pubkey);
    // The order in which publishFirstLists works, each list sent once although it is refused. The
    // tries add up what they see, so a repeated sending would show as well.
    expect(events.map(({ kind }) => kind)).toEqual([3, 10000, 10002]);
  });
});

test("who has used a new key elsewhere, and only then signs up with it here, keeps the lists", async () => {
  const relay = getTestRelay("lists-used");
  const { sign, nsec, pubkey } = createOwner();
  const follows = sign(3, NOW - 10, { tags: [["p", pubkey]] });
  await relay.publish(follows);
  const { actions, lists } = await startTestAccounts({ relays: [relay] });
  // The first lists get the age of the key, NOW - 20, and so lose against the follow list from NOW
  // - 10.
  await actions.nsecLogin(nsec, undefined, (NOW - 20) * 1000);
  await eventually(() =>
    expect(lists.get()).toMatchObject({ followListEvent: follows, areListsKnown: true }),
  );
  // publishFirstLists comes to the relay list last. Waiting for it gives an empty follow list the
  // time to do its damage before the next check looks.
  await eventually(async () =>
    expect(await relay.stored({ kinds: [10002], authors: [pubkey] })).toHaveLength(1),
  );
  expect(await relay.stored({ kinds: [3], authors: [pubkey] })).toEqual([follows]);
});

test.each(["once it is back", "at a later start"])(
  "the first lists of somebody whose line was gone reach the relays %s",
  async (moment) => {
    // The titles are 15 and 16 characters long, so each case gets a relay of its own.
    const relay = getTestRelay(`lists-first-later-${moment.length}`);
    await relay.behave({ refusesConnections: true });
    const { nsec, pubkey } = createOwner();
    const { actions, lists } = await startTestAccounts({ relays: [relay] });
    await actions.nsecLogin(nsec, undefined, Date.now());
    await eventually(() => expect(lists.get().relayList).not.toBeNull());
    // Another account is logged in while the relay comes back, so the lists can only go out when
    // the first one returns.
    if (moment === "at a later start") {
      await actions.nsecLogin(createOwner().nsec);
      await relay.behave({ refusesConnections: false });
      await actions.nsecLogin(nsec);
    } else await relay.behave({ refusesConnections: false });
    await eventually(async () => {
      window.dispatchEvent(new Event("online"));
      const stored = await relay.stored({ authors: [pubkey] });
      // sort() without a comparison orders numbers as text, hence 3 after 10002.
      expect(stored.map(({ kind }) => kind).sort()).toEqual([10000, 10002, 3]);
    });
  },
);

// The two flags: whether the old relay list named the relay already, and whether the new relay
// list is in the database before it is saved.
test.each([
  ["a relay that the account writes to from now on", "moved", false, false],
  ["the relay that remains", "remains", true, false],
  ["a relay whose own answer has told of the new list already", "found", false, true],
])("the lists go along to %s", async (_case, name, wasListed, isFoundFirst) => {
  const [left, taken] = [getTestRelay(`lists-left-${name}`), getTestRelay(`lists-${name}`)];
  const { sign, nsec, pubkey } = createOwner();
  // An emoji set that the emoji list only refers to, by its "a" tag; it has to go along, or the
  // list would point to nothing there.
  const emojis = sign(30030, NOW - 90, { tags: [["d", "cats"]] });
  const lists = [
    sign(10003),
    sign(10000),
    sign(10030, NOW - 90, { tags: [["a", `30030:${pubkey}:cats`]] }),
    emojis,
  ];
  const { actions, database, lists: shown } = await startTestAccounts({ relays: [left] });
  // In the database alone, so the relay can get these lists from nowhere but this device.
  for (const list of lists) await database.putReplaceableEvent(list);
  const earlier = [left, ...(wasListed ? [taken] : [])].map(({ url }) => ["r", url]);
  await database.putReplaceableEvent(sign(10002, NOW - 50, { tags: earlier }));
  await actions.nsecLogin(nsec);
  await eventually(() => expect(shown.get().relayList).not.toBeNull());
  const relayList = sign(10002, NOW, { tags: [["r", taken.url]] });
  // The stored relay list is then the new one already, so comparing with it would show no move.
  if (isFoundFirst) await database.putReplaceableEvent(relayList);
  await actions.updateRelayListEvent(relayList);
  await eventually(async () => {
    const stored = await taken.stored({ authors: [pubkey] });
    // Sorted on both sides, as the order of arrival does not matter: four lists and the relay
    // list.
    expect(stored.map(({ id }) => id).sort()).toEqual([relayList, ...lists].map(({ id }) => id).sort());
  });
});

test("lists that a new relay could not take go along the next time that the account is there", async () => {
  const [left, taken] = [getTestRelay("lists-left-early"), getTestRelay("lists-busy")];
  await taken.behave({ refusesEvents: "rate-limited: slow down" });
  const { sign, nsec, pubkey } = createOwner();
  const bookmarks = sign(10003);
  const { actions, database, storage } = await startTestAccounts({ relays: [left] });
  await database.putReplaceableEvent(bookmarks);
  await actions.nsecLogin(nsec);
  const relayList = sign(10002, NOW, { tags: [["r", taken.url]] });
  // Not awaited yet, because the account has to change while the saving is under way.
  const saving = actions.updateRelayListEvent(relayList);
  // The relay must have been offered the bookmarks, and refused them, before the account leaves.
  await eventually(async () => {
    const sent = (await taken.seen()).map(({ message }) => Object(message[1]).id);
    expect(sent).toContain(bookmarks.id);
  });
  await actions.nsecLogin(createOwner().nsec);
  await saving;
  // Only after the saving has ended, so what arrives now is owed to the next login.
  await taken.behave({ refusesEvents: null });
  await actions.nsecLogin(nsec);
  await eventually(async () => {
    expect(await taken.stored({ authors: [pubkey] })).toEqual([relayList, bookmarks]);
    // Being served is not enough: the relay must also be off the waiting list.
    expect(storage.getRelaysAwaitingLists(pubkey)).toEqual([]);
  });
});

test("whose list of relays is too long for others still finds the lists there", async () => {
  const [known, own] = [getTestRelay("lists-usual"), getTestRelay("lists-among-many")];
  const { sign, nsec } = createOwner();
  const bookmarks = sign(10003);
  // Nine others stand before `own`, so reading just the first few of the ten would miss the
  // bookmarks.
  const others = Array.from({ length: 9 }, (_, index) => getTestRelay(`lists-many-${index}`).url);
  await known.publish(sign(10002, NOW - 100, { tags: [...others, own.url].map((url) => ["r", url]) }));
  await own.publish(bookmarks);
  const { actions, lists } = await startTestAccounts({ relays: [known] });
  await actions.nsecLogin(nsec);
  await eventually(() => expect(lists.get().bookmarkListEvent).toEqual(bookmarks));
});

test("pins that one silent relay has alone outlive a month, the clean-up and the next pin", async () => {
  const relays = [getTestRelay("lists-month-empty"), getTestRelay("lists-month-full")] as const;
  const { sign, nsec, pubkey } = createOwner();
  const monthAgo = NOW - 31 * 86_400;
  const pins = sign(10001, monthAgo, { tags: ["a", "b", "c"].map((id) => ["e", id.repeat(64)]) });
  await relays[1].publish(pins);
  const { actions, lists, client, database } = await startTestAccounts({ relays: [...relays] });
  // Set back while the pins are stored, so that the database takes them for 31 days old;
  // everything after runs on the real clock.
  const clock = vi.spyOn(Date, "now").mockReturnValue(monthAgo * 1000);
  await database.putReplaceableEvent(pins);
  clock.mockRestore();
  await actions.nsecLogin(nsec);
  await eventually(() => expect(lists.get().areListsKnown).toBe(true));
  await database.cleanUp([pubkey]);
  // From here on the one relay with the pins says nothing and the other has none: the next pin has
  // to build on the copy that survived the clean-up.
  await relays[1].behave({ isSilent: true });

  const added = ["e", "d".repeat(64)];
  await client.changeOwnEvent({
    pubkey,
    kind: 10001,
    // With no earlier event the list would hold the added pin alone, and saving it would wipe out
    // the three others.
    change: (event) => ({ ...sign(10001, NOW), tags: [...(event?.tags ?? []), added] }),
    save: actions.publish,
  });
  // The relay that began without pins now has all four, the new one last.
  const [published] = await relays[0].stored({ kinds: [10001] });
  expect(published?.tags).toEqual([...pins.tags, added]);
});
