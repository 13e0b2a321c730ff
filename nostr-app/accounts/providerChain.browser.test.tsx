/*
 * Runs the account providers against a test relay and checks mute lists, pins, favourite relays
 * and the choice of feed. A typical test signs events with createOwner, publishes them, starts the
 * providers, logs in with the same key, and compares the providers' state with what the relay has
 * stored. That state arrives asynchronously, so it is read anew through get(), mostly inside
 * eventually. Error toasts are caught by a spy, which lets listErrors prove a failure as well as
 * the absence of one.
 */
import type { NostrEvent } from "nostr-tools/core";
import * as nip04 from "nostr-tools/nip04";
import { decrypt, encrypt, getConversationKey } from "nostr-tools/nip44";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { getTestRelay } from "../../practice/nostr/testRelay.ts";
import { toast } from "../providers/toast.ts";
import { indexedDbService, localStorageService } from "../services/singletons.ts";
import { eventually } from "./eventually.ts";
import { NsecSigner } from "./signers/NsecSigner.ts";
import { startProviders } from "./testProviderChain.tsx";

/**
 * Keys of 64 equal hex digits. They only stand in tags as the people or owners meant, so no secret
 * key is needed for them.
 */
const [ADA, BEN, CLEO] = ["a", "b", "c"].map((letter) => letter.repeat(64)) as [string, string, string];
const NOW = Math.floor(Date.now() / 1000);

beforeEach(() => {
  // Replaced before each test, since listErrors reads the recorded calls; restoring the mocks
  // afterwards keeps one test's errors out of the next.
  vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "info").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

const listErrors = () => vi.mocked(toast.error).mock.calls.map(([text]) => text);

/**
 * Makes a fresh account with helpers bound to its key. Tests that need two accounts, or a private
 * part nobody here can open, call it twice.
 */
function createOwner() {
  const key = generateSecretKey();
  const pubkey = getPublicKey(key);
  // The default time lies 100 seconds back, so that a test can place a newer event at NOW - 50 and
  // a change made by the providers is newer than both. The trip through JSON drops the symbol with
  // which nostr-tools marks verified events, leaving plain data that can be compared with what a
  // relay returns.
  const sign = (kind: number, tags: string[][], content = "", created_at = NOW - 100): NostrEvent =>
    JSON.parse(JSON.stringify(finalizeEvent({ kind, tags, content, created_at }, key)));
  // The key is agreed between the account and itself, which is how the private part of a list is
  // encrypted to its own author.
  const sharedKey = getConversationKey(key, pubkey);
  return {
    key,
    pubkey,
    sign,
    encryptTags: (tags: string[][]) => encrypt(JSON.stringify(tags), sharedKey),
    // Empty content counts as no private tags, because decrypt would throw on it.
    decryptTags: ({ content }: NostrEvent) => (content ? JSON.parse(decrypt(content, sharedKey)) : []),
  };
}

describe("muted people", () => {
  test("are muted one after the other, also on top of what another device has done since", async () => {
    const relay = getTestRelay("mutes-changes");
    const { key, pubkey, sign, encryptTags, decryptTags } = createOwner();
    await relay.publish(sign(10000, [["t", "spam"]], encryptTags([["word", "gm"]])));
    const { get, logIn } = await startProviders([relay]);
    await logIn(key);
    await eventually(() => expect(get().muteList.listPubkey).toBe(pubkey));
    // Published after the providers have read the older list, as another device would do. The
    // changes below have to build on this event; based on the first one, they would lose CLEO's
    // tag with its relay address.
    await relay.publish(
      sign(
        10000,
        [
          ["t", "spam"],
          ["p", CLEO, "wss://x.example"],
        ],
        encryptTags([["word", "gm"]]),
        NOW - 50,
      ),
    );

    // All four functions come from one state, so the three changes started together can't rely on
    // a later render to see each other's results.
    const { mutePubkeyPublicly, mutePubkeyPrivately, unmutePubkey, switchToPrivateMute } = get().muteList;
    const changes = [mutePubkeyPublicly(ADA), mutePubkeyPrivately(BEN), mutePubkeyPublicly(CLEO)];
    await eventually(() => expect(get().muteList.changing).toBe(true));
    await Promise.all(changes);
    await eventually(() => expect(get().muteList.changing).toBe(false));
    // Private entries come first, then the public ones with the latest tag first: the tags hold
    // CLEO, then ADA, and the result is BEN, ADA, CLEO.
    await eventually(() => expect(get().muteList.getMutePubkeys()).toEqual([BEN, ADA, CLEO]));
    expect([ADA, BEN, "x"].map(get().muteList.getMuteType)).toEqual(["public", "private", null]);
    const [event] = await relay.stored({ kinds: [10000] });
    // CLEO was already in the newer list, so muting her again neither adds a second tag nor drops
    // the relay address from the first.
    expect(event?.tags).toEqual([
      ["t", "spam"],
      ["p", CLEO, "wss://x.example"],
      ["p", ADA],
    ]);
    expect(event && decryptTags(event)).toEqual([
      ["word", "gm"],
      ["p", BEN],
    ]);

    await unmutePubkey(CLEO);
    const [unmuted] = await relay.stored({ kinds: [10000] });
    // NIP-44 encrypts with a random nonce, so equal content shows that the private part was
    // carried over and not encrypted again.
    expect(unmuted?.content).toBe(event?.content);
    await switchToPrivateMute(ADA);
    const [moved] = await relay.stored({ kinds: [10000] });
    // The switch takes ADA out of the public tags and appends her to the private ones in the same
    // event, leaving "spam" and "gm" where they were.
    expect([moved?.tags, moved && decryptTags(moved)]).toEqual([
      [["t", "spam"]],
      [
        ["word", "gm"],
        ["p", BEN],
        ["p", ADA],
      ],
    ]);
    expect(listErrors()).toEqual([]);
  });

  test("are not lost with a private part that can't be read", async () => {
    const relay = getTestRelay("mutes-unreadable");
    const { key, sign } = createOwner();
    // The private part is encrypted by a different owner, so the account that logs in can't
    // decrypt it.
    const list = sign(10000, [["p", ADA]], createOwner().encryptTags([["p", BEN]]));
    await relay.publish(list);
    const { get, logIn } = await startProviders([relay]);
    await logIn(key);
    await eventually(() => expect(get().muteList.getMutePubkeys()).toEqual([ADA]));
    await get().muteList.mutePubkeyPublicly(CLEO);
    expect(listErrors()).toEqual([expect.stringMatching(/^Failed to mute user publicly: ./)]);
    // The stored event is still the very one published above: the change fails as a whole, because
    // a new list would replace a private part that could not be read.
    expect(await relay.stored({ kinds: [10000] })).toEqual([list]);
  });

  test("are shown as far as they are known while the signer is silent, and whole when it answers late", async () => {
    const { key, pubkey, sign, encryptTags } = createOwner();
    const { get, logIn } = await startProviders([getTestRelay("mutes-silent-signer")]);
    // The list lies only in the local database, so what is shown here can't come from the relay.
    await indexedDbService.putReplaceableEvent(sign(10000, [["p", ADA]], encryptTags([["p", BEN]])));
    const asked = Promise.withResolvers<void>();
    const answer = Promise.withResolvers<string>();
    // Mocked on the prototype, because the signer is made during login and can't be reached
    // before. One promise tells that decryption was asked for, the other holds back its answer.
    vi.spyOn(NsecSigner.prototype, "nip44Decrypt").mockImplementation(() => {
      asked.resolve();
      return answer.promise;
    });
    // Only timeouts are faked, so thirty seconds can pass at once while the rest of the browser
    // keeps its own time.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    await logIn(key);
    await asked.promise;
    // While the signer may still answer, the list belongs to nobody yet; ADA appears alone only
    // after the wait has run out.
    expect(get().muteList.listPubkey).toBeNull();
    await vi.advanceTimersByTimeAsync(30_000);
    vi.useRealTimers();
    await eventually(() => expect(get().muteList.listPubkey).toBe(pubkey));
    expect(get().muteList.getMutePubkeys()).toEqual([ADA]);
    answer.resolve(JSON.stringify([["p", BEN]]));
    await eventually(() => expect(get().muteList.getMutePubkeys()).toEqual([BEN, ADA]));
  });

  test("move to the new encryption once", async () => {
    const relay = getTestRelay("mutes-old");
    const { key, pubkey, sign, decryptTags } = createOwner();
    const privateTags = [["p", BEN]];
    // NIP-04 content has the form "text?iv=...", which the check below uses to tell the old
    // encryption from the new one.
    await relay.publish(sign(10000, [["p", ADA]], nip04.encrypt(key, pubkey, JSON.stringify(privateTags))));
    const { get, logIn } = await startProviders([relay]);
    await logIn(key);
    // Login alone brings about the rewrite; the test makes no change of its own, and the private
    // tags must come out the same.
    await eventually(async () => {
      const [event] = await relay.stored({ kinds: [10000] });
      expect(event?.content).not.toContain("?iv=");
      expect(event && decryptTags(event)).toEqual(privateTags);
    });
    expect(get().muteList.getMutePubkeys()).toEqual([BEN, ADA]);
  });

  test("are not called nobody before a relay has answered", async () => {
    const relay = getTestRelay("mutes-unknown");
    await relay.behave({ refusesConnections: true });
    const { get, logIn } = await startProviders([relay]);
    await logIn();
    // Used as a sign that the login has got on without the relay, so that the null below isn't
    // merely a matter of being early.
    await eventually(() => expect(get().notificationsSeenAt).toBe(0));
    expect(get().muteList.listPubkey).toBeNull();
  });

  test("get a first list only when the user agrees", async () => {
    const relay = getTestRelay("mutes-first");
    const { get, logIn } = await startProviders([relay]);
    const pubkey = await logIn();
    // Here the relay has answered that there is no list, so listPubkey is set. With a relay that
    // can't be reached it stays null.
    await eventually(() => expect(get().muteList.listPubkey).toBe(pubkey));
    const confirm = vi.spyOn(window, "confirm").mockReturnValue(false);
    // Unmuting without a list has nothing to remove, so it must not ask about creating one.
    await get().muteList.unmutePubkey(ADA);
    expect(confirm).not.toHaveBeenCalled();
    await get().muteList.mutePubkeyPublicly(ADA);
    // Declining the question ends in the same message as a missing list, and nothing is published
    // until the second attempt is agreed to.
    expect(listErrors()).toEqual(["Failed to mute user publicly: Mute list not found"]);
    confirm.mockReturnValue(true);
    await get().muteList.mutePubkeyPublicly(ADA);
    const [event] = await relay.stored({ kinds: [10000] });
    expect(event).toMatchObject({ tags: [["p", ADA]], content: "" });
  });

  test("of another account never show, and a change that outlives its account publishes nothing", async () => {
    const relay = getTestRelay("mutes-switch");
    const [first, second] = [createOwner(), createOwner()];
    await relay.publish(first.sign(10000, [["p", ADA]]), second.sign(10000, [["p", BEN]]));
    const { get, logIn } = await startProviders([relay]);
    await logIn(first.key);
    await eventually(() => expect(get().muteList.getMutePubkeys()).toEqual([ADA]));
    // Not awaited, so that the second login happens while the change is under way. It has to end
    // as "Cancelled" and must not sign CLEO into either list.
    const change = get().muteList.mutePubkeyPrivately(CLEO);
    await logIn(second.key);
    await change;
    await eventually(() => expect(get().muteList.getMutePubkeys()).toEqual([BEN]));
    expect(listErrors()).toEqual(["Failed to mute user privately: Cancelled"]);
    const stored = await relay.stored({ kinds: [10000] });
    // The relay returns the lists in no order that matters here; sorted as text, ADA's tag comes
    // before BEN's.
    expect(stored.map(({ tags }) => tags).sort()).toEqual([[["p", ADA]], [["p", BEN]]]);
  });
});

describe("pinned people", () => {
  // Spreads the set into an array, so that the order of the pins is compared too.
  const getPinned = (pinnedUsers: { pinnedPubkeySet: Set<string> }) => [...pinnedUsers.pinnedPubkeySet];

  test("of other devices stay, also when the first pin comes before the list", async () => {
    const relay = getTestRelay("pins");
    const { key, sign, encryptTags, decryptTags } = createOwner();
    await relay.publish(sign(10010, [["t", "x"]], encryptTags([["p", BEN]])));
    const { get, logIn } = await startProviders([relay]);
    await logIn(key);
    const { pinUser } = get().pinnedUsers;
    // Nothing waits for the list after login, so these pins may start before it is known. BEN is
    // pinned in private already and must not get a public tag as well.
    await Promise.all([pinUser(ADA), pinUser(BEN), pinUser(CLEO)]);
    await eventually(() => expect(getPinned(get().pinnedUsers)).toEqual([BEN, CLEO, ADA]));
    const [event] = await relay.stored({ kinds: [10010] });
    const tags = [
      ["t", "x"],
      ["p", ADA],
      ["p", CLEO],
    ];
    expect([event?.tags, event && decryptTags(event)]).toEqual([tags, [["p", BEN]]]);

    // BEN is pinned only in private, so toggling empties the private part while the public tags
    // stay equal to those before.
    await get().pinnedUsers.togglePin(BEN);
    await eventually(() => expect(getPinned(get().pinnedUsers)).toEqual([CLEO, ADA]));
    const [unpinned] = await relay.stored({ kinds: [10010] });
    expect([unpinned?.tags, unpinned && decryptTags(unpinned)]).toEqual([tags, []]);
    expect(listErrors()).toEqual([]);
  });

  test("in a private part that can't be read stay there while others are pinned", async () => {
    const relay = getTestRelay("pins-unreadable");
    const { key, sign } = createOwner();
    const list = sign(10010, [["p", ADA]], createOwner().encryptTags([["p", BEN]]));
    await relay.publish(list);
    const { get, logIn } = await startProviders([relay]);
    await logIn(key);
    await eventually(() => expect(getPinned(get().pinnedUsers)).toEqual([ADA]));
    await get().pinnedUsers.pinUser(CLEO);
    const [event] = await relay.stored({ kinds: [10010] });
    // Unlike a mute, a public pin goes through although the private part can't be read: CLEO is
    // appended and the old content is passed on unchanged.
    expect(event).toMatchObject({
      tags: [
        ["p", ADA],
        ["p", CLEO],
      ],
      content: list.content,
    });
  });

  test("in private stay while the signer refuses to open a newer list, and that is read later", async () => {
    const relay = getTestRelay("pins-refused");
    const { key, sign, encryptTags } = createOwner();
    await relay.publish(sign(10010, [], encryptTags([["p", BEN]])));
    const { get, act, logIn } = await startProviders([relay]);
    await logIn(key);
    await eventually(() => expect(getPinned(get().pinnedUsers)).toEqual([BEN]));
    const { signer, updatePinnedUsersEvent } = get().nostr;
    if (!signer) throw new Error("Nobody signs");
    // Fails one time only; later calls reach the real signer again, which the last step of the
    // test relies on.
    const decrypt = vi.spyOn(signer, "nip44Decrypt").mockRejectedValueOnce(new Error("Locked"));
    const newer = sign(
      10010,
      [["p", ADA]],
      encryptTags([
        ["p", BEN],
        ["p", CLEO],
      ]),
      NOW - 50,
    );
    await act(() => updatePinnedUsersEvent(newer));
    await eventually(() => expect(decrypt).toHaveBeenCalledOnce());
    // BEN is still known from the older list and ADA from the public tags of the newer one. CLEO
    // is missing, since she stands only in the part that was refused.
    await eventually(() => expect(getPinned(get().pinnedUsers)).toEqual([BEN, ADA]));
    // Coming back online makes the providers try the refused part again, without a newer event.
    window.dispatchEvent(new Event("online"));
    await eventually(() => expect(getPinned(get().pinnedUsers)).toEqual([CLEO, BEN, ADA]));
  });
});

describe("favourite relays", () => {
  const [ONE, TWO, THREE] = ["wss://one.example/", "wss://two.example/", "wss://three.example/"];

  test("keep all that the list holds, and follow quick changes", async () => {
    const relay = getTestRelay("favorites-changes");
    const { key, pubkey, sign } = createOwner();
    // A set is referred to by kind, author and "d" tag. Of the three references only this one has
    // an event on the relay: the second has none, and the third belongs to ADA.
    const setTag = ["a", `30002:${pubkey}:home`];
    const lostSetTag = ["a", `30002:${pubkey}:lost`];
    const theirSetTag = ["a", `30002:${ADA}:theirs`];
    const set = sign(30002, [
      ["d", "home"],
      ["title", "Home"],
      ["relay", ONE],
      ["relay", TWO],
      ["relay", THREE],
      ["image", "x"],
    ]);
    await relay.publish(
      set,
      sign(10012, [["relay", ONE], theirSetTag, lostSetTag, setTag, ["alt", "mine"]], "kept"),
    );
    const { get, logIn, act } = await startProviders([relay]);
    await logIn(key);
    await eventually(() => expect(get().favorites.relaySets.map(({ name }) => name)).toEqual(["Home"]));
    expect(get().favorites.favoriteRelays).toEqual([ONE]);
    await act(() => get().feed.switchFeed("relays", { activeRelaySetId: "home" }));
    expect(get().feed.relayUrls).toEqual([ONE, TWO, THREE]);

    const { addFavoriteRelays, updateRelaySet, createRelaySet } = get().favorites;
    await Promise.all([addFavoriteRelays(["two.example"]), addFavoriteRelays([THREE, ONE])]);
    expect(get().favorites.favoriteRelays).toEqual([ONE, TWO, THREE]);
    const getList = async () => (await relay.stored({ kinds: [10012] }))[0];
    // Other tags survive a rewrite, but not in their old order: the account's own sets now stand
    // before ADA's.
    const others = [lostSetTag, setTag, theirSetTag, ["alt", "mine"]];
    expect(await getList()).toMatchObject({
      tags: [["relay", ONE], ["relay", TWO], ["relay", THREE], ...others],
      content: "kept",
    });

    // The screen shows the set as it was until the first change has been published.
    const [shown] = get().favorites.relaySets;
    if (!shown) throw new Error("No relay set");
    // Both calls start from the same three relays and ask for [TWO, THREE] and [ONE, THREE]. Only
    // if each is applied as a difference to the latest set does THREE alone remain; otherwise the
    // second would bring ONE back.
    const remove = (url: string) =>
      updateRelaySet({ ...shown, relayUrls: shown.relayUrls.filter((other) => other !== url) });
    await Promise.all([remove(ONE), remove(TWO)]);
    const [updated] = await relay.stored({ kinds: [30002] });
    expect(updated?.tags).toEqual([
      ["d", "home"],
      ["title", "Home"],
      ["relay", THREE],
      ["image", "x"],
    ]);
    await eventually(() => expect(get().favorites.relaySets[0]?.relayUrls).toEqual([THREE]));
    // The open feed reads from this set, so it follows the change without being chosen again.
    expect(get().feed.relayUrls).toEqual([THREE]);

    await relay.behave({ refusesEvents: "error: busy" });
    expect(await createRelaySet("Work", [ONE])).toBe(false);
    expect(listErrors()).toEqual([expect.stringMatching(/^Failed to create relay set: .*busy/)]);
    await act(() => get().favorites.reorderFavoriteRelays([THREE, TWO, ONE]));
    // The relay refuses the new order, so the old one is what the state has to show.
    expect(get().favorites.favoriteRelays).toEqual([ONE, TWO, THREE]);
    await relay.behave({ refusesEvents: null });
    await createRelaySet("Work", [ONE]);
    await eventually(() =>
      expect(get().favorites.relaySets.map(({ name }) => name)).toEqual(["Home", "Work"]),
    );
    // Home and one Work: the refused attempt has left no set behind.
    expect(await relay.stored({ kinds: [30002] })).toHaveLength(2);
  });

  test("keep the sets of this account when another one's are saved late", async () => {
    const relay = getTestRelay("favorites-switch");
    const [first, second] = [createOwner(), createOwner()];
    // Both owners use the same "d" value, so only the author's key tells their sets apart.
    const publishSet = ({ pubkey, sign }: typeof first, name: string) =>
      relay.publish(
        sign(30002, [
          ["d", "x"],
          ["title", name],
        ]),
        sign(10012, [["a", `30002:${pubkey}:x`]]),
      );
    await publishSet(first, "First");
    await publishSet(second, "Second");
    const { get, logIn, act } = await startProviders([relay]);
    const getNames = () => get().favorites.relaySets.map(({ name }) => name);
    await logIn(first.key);
    await eventually(() => expect(getNames()).toEqual(["First"]));
    await relay.behave({ delayMs: 1500 });
    const change = get().favorites.updateRelaySet({ id: "x", name: "Changed", relayUrls: [] });
    // The relay has the event already, but its delayed answer leaves the change pending. The
    // switch to the second account falls into that gap.
    await eventually(async () => expect(JSON.stringify(await relay.stored())).toContain("Changed"));
    await relay.behave({ delayMs: 0 });
    await logIn(second.key);
    await eventually(() => expect(getNames()).toEqual(["Second"]));
    await act(() => change);
    expect([getNames(), listErrors()]).toEqual([["Second"], []]);
  });

  test("begin with the relays of the sets on this device", async () => {
    const relay = getTestRelay("favorites-local");
    // Set before the providers start, because the local sets are read for the very first state.
    // TWO is in both sets and counts once.
    vi.spyOn(localStorageService, "getRelaySets").mockReturnValue([
      { id: "1", name: "Old", relayUrls: [ONE, TWO] },
      { id: "2", name: "Older", relayUrls: [TWO] },
    ]);
    const { get, logIn } = await startProviders([relay]);
    expect(get().favorites).toMatchObject({ favoriteRelays: [ONE, TWO], relaySets: [] });
    await logIn();
    await get().favorites.deleteFavoriteRelays([ONE]);
    // The first published list is made from the local favourites less the deleted one: ONE and TWO
    // without ONE.
    expect((await relay.stored({ kinds: [10012] }))[0]?.tags).toEqual([["relay", TWO]]);
    await eventually(() => expect(get().favorites.favoriteRelays).toEqual([TWO]));
  });
});

test("the feed follows its account, a relay's stays", async () => {
  const relay = getTestRelay("feed-choice");
  const { get, logIn } = await startProviders([relay]);
  await eventually(() => expect(get().feed).toMatchObject({ feedInfo: null, isReady: true }));
  await logIn();
  await eventually(() =>
    expect(get().feed).toMatchObject({ feedInfo: { feedType: "following" }, isReady: true }),
  );
  // Text that isn't a relay address leaves the current feed in place and ready.
  await get().feed.switchFeed("relay", { relay: "no relay" });
  await eventually(() =>
    expect(get().feed).toMatchObject({ feedInfo: { feedType: "following" }, isReady: true }),
  );
  // Left running while another feed is chosen: the later choice has to win, even when the earlier
  // one finishes after it.
  const slow = get().feed.switchFeed("relays", { activeRelaySetId: "unknown" });
  await get().feed.switchFeed("relay", { relay: "one.example" });
  await slow;
  const relayFeed = {
    feedInfo: { feedType: "relay", id: "wss://one.example/" },
    relayUrls: ["wss://one.example/"],
  };
  await eventually(() => expect(get().feed).toMatchObject(relayFeed));
  await get().nostr.switchAccount(null);
  await eventually(() => expect(get().nostr.pubkey).toBeNull());
  expect(get().feed).toMatchObject({ ...relayFeed, isReady: true });
});

test("what one account reads is no choice of the next one, who may have pinned nobody", async () => {
  const { get, logIn } = await startProviders([getTestRelay("feed-owners")]);
  const expectFeed = (feedType: string) =>
    eventually(() => expect(get().feed).toMatchObject({ feedInfo: { feedType }, isReady: true }));
  const [ben, newcomer] = [createOwner(), createOwner()];
  const choice = { feedType: "relay", id: "wss://one.example/" } as const;
  // Stored for an account that hasn't logged in yet, to see later whether a login takes it up or
  // overwrites it.
  localStorageService.setFeedInfo(choice, ben.pubkey);
  const ada = await logIn();
  await expectFeed("following");
  await get().feed.switchFeed("pinned", { pubkey: ada });
  await logIn(newcomer.key);
  await expectFeed("following");
  await logIn(ben.key);
  // Ben still gets the feed of those he follows, although a relay is stored for him; the last
  // check shows that the stored choice stays untouched.
  await expectFeed("following");
  await get().nostr.switchAccount(null);
  await eventually(() => expect(get().feed).toMatchObject({ feedInfo: null, isReady: true }));
  const stored = [ada, newcomer.pubkey, ben.pubkey].map(localStorageService.getFeedInfo);
  // Only ada chose a feed here, so only hers was written. The newcomer's default leaves no entry.
  expect(stored).toEqual([{ feedType: "pinned" }, undefined, choice]);
});
