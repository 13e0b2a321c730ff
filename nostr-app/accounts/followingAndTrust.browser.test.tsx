import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { getTestRelay } from "../../practice/nostr/testRelay.ts";
import { toast } from "../providers/toast.ts";
import { dulmereService } from "../services/singletons.ts";
import { eventually } from "./eventually.ts";
import { startProviders } from "./testProviderChain.tsx";

const NOW = Math.floor(Date.now() / 1000);
const createPubkey = (number: number) => number.toString(16).padStart(64, "0");
const createFollows = (count: number) =>
  Array.from({ length: count }, (_, index) => ["p", createPubkey(index + 1)]);

beforeEach(() => {
  vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

function createOwner() {
  const key = generateSecretKey();
  const signFollows = (tags: string[][], created_at: number, content = ""): NostrEvent =>
    JSON.parse(JSON.stringify(finalizeEvent({ kind: 3, tags, content, created_at }, key)));
  return { key, pubkey: getPublicKey(key), signFollows };
}

describe("following", () => {
  test("loses nobody of a newer list that only a slow relay has, and keeps what else is in it", async () => {
    const relays = ["first", "second", "third"].map((name) => getTestRelay(`follows-${name}`));
    const { key, signFollows } = createOwner();
    const old = signFollows(createFollows(10), NOW - 100);
    await Promise.all(relays.map((relay) => relay.publish(old)));
    const { get, logIn } = await startProviders(relays);
    await logIn(key);
    await eventually(() => expect(get().followList.followingSet.size).toBe(10));

    const others = [["t", "weather"], ...createFollows(50)];
    await relays[2]?.publish(signFollows(others, NOW - 50, "kept"));
    await relays[2]?.behave({ delayMs: 1500 });
    const { follow, unfollow } = get().followList;
    await Promise.all([follow(createPubkey(98)), follow(createPubkey(99)), unfollow(createPubkey(1))]);
    const readList = async () => (await relays[0]?.stored({ kinds: [3] }))?.[0];
    const expected = [...others, ["p", createPubkey(98)], ["p", createPubkey(99)]];
    await eventually(async () =>
      expect((await readList())?.tags).toEqual(expected.filter(([, value]) => value !== createPubkey(1))),
    );
    expect((await readList())?.content).toBe("kept");
    expect(get().followList.followingSet.size).toBe(51);
    expect(toast.error).not.toHaveBeenCalled();
  });

  test("what another device has done already is shown, not done again", async () => {
    const relay = getTestRelay("follows-done");
    const { key, signFollows } = createOwner();
    await relay.publish(signFollows(createFollows(1), NOW - 100));
    const { get, logIn } = await startProviders([relay]);
    await logIn(key);
    await eventually(() => expect(get().followList.followingSet.size).toBe(1));
    const newer = signFollows(createFollows(2), NOW - 50);
    await relay.publish(newer);
    await get().followList.follow(createPubkey(2));
    await eventually(() => expect(get().followList.followingSet.size).toBe(2));
    expect(await relay.stored({ kinds: [3] })).toEqual([newer]);
  });

  test.each([
    [false, 0],
    [true, 1],
  ])("without any list the user is asked first: %s", async (isAgreed, listCount) => {
    const relay = getTestRelay(`follows-none-${isAgreed}`);
    const confirm = vi.spyOn(window, "confirm").mockReturnValue(isAgreed);
    const { get, logIn } = await startProviders([relay]);
    await logIn();
    await get().followList.follow(createPubkey(1));
    expect(confirm).toHaveBeenCalledOnce();
    expect(await relay.stored({ kinds: [3] })).toHaveLength(listCount);
    await get().followList.unfollow(createPubkey(2));
    expect(confirm).toHaveBeenCalledOnce();
  });

  test("a relay that can't be reached is told, not taken for an empty list", async () => {
    const relay = getTestRelay("follows-unreachable");
    const { get, logIn } = await startProviders([relay]);
    await logIn();
    await relay.behave({ refusesConnections: true });
    await relay.drop();
    const confirm = vi.spyOn(window, "confirm");
    await get().followList.follow(createPubkey(1));
    expect(toast.error).toHaveBeenCalledWith(expect.stringMatching(/^Failed to follow: ./), {
      duration: 10_000,
    });
    expect(confirm).not.toHaveBeenCalled();
  });
});

describe("trust", () => {
  test("who is followed is heard at any score, also when the list comes late, and lists are told", async () => {
    const relay = getTestRelay("trust-late");
    const [followed, stranger] = [createPubkey(1), createPubkey(500)];
    vi.spyOn(dulmereService, "fetchUserPercentile").mockResolvedValue(50);
    const { key, signFollows } = createOwner();
    await relay.publish(signFollows(createFollows(1), NOW));
    await relay.behave({ delayMs: 700 });
    const { get, logIn } = await startProviders([relay]);
    expect(get().trust.isUserTrusted(stranger)).toBe(true);
    expect(await get().trust.meetsMinTrustScore(stranger, 60)).toBe(false);
    await logIn(key);
    const { meetsMinTrustScore } = get().trust;
    expect(await meetsMinTrustScore(followed, 100)).toBe(false);
    await eventually(() => expect(get().trust.meetsMinTrustScore).not.toBe(meetsMinTrustScore));
    await eventually(async () => expect(await get().trust.meetsMinTrustScore(followed, 100)).toBe(true));
    expect(await get().trust.isSpammer(followed)).toBe(false);
    expect(await get().trust.isSpammer(stranger)).toBe(true);
  });

  test("a place without a score of its own has the common one", async () => {
    const { get, act } = await startProviders([getTestRelay("trust-scores")]);
    await act(() => {
      get().trust.updateMinTrustScore("default", 30);
      get().trust.updateMinTrustScore("search", 80);
      get().trust.updateMinTrustScore("dm", 101);
    });
    const places = ["default", "search", "dm"] as const;
    expect(places.map(get().trust.getMinTrustScore)).toEqual([30, 80, 30]);
    await act(() => get().trust.updateMinTrustScore("default", 0));
    expect(places.map(get().trust.getMinTrustScore)).toEqual([0, 80, 0]);
  });
});
