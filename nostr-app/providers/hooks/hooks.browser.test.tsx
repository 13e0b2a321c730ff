import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { eventServices } from "../../services/events/eventServices.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { noteSilence } from "../../services/relays/silence.ts";
import {
  clientService,
  indexedDbService,
  localStorageService,
  relayInfoService,
  threadService,
} from "../../services/singletons.ts";
import { createTestProviders } from "../testProviders.tsx";
import { useFetchEvent } from "./useFetchEvent.ts";
import { useFetchEvents } from "./useFetchEvents.ts";
import { useFetchFollowings } from "./useFetchFollowings.ts";
import { useFetchProfile } from "./useFetchProfile.ts";
import { useFetchRelayInfos } from "./useFetchRelayInfo.ts";
import { useFetchRelayList } from "./useFetchRelayList.ts";
import { useFilteredAllReplies, useFilteredReplies } from "./useFilteredReplies.ts";
import { useRepostTarget } from "./useRepostTarget.ts";
import { useZapReceiptValidity } from "./useZapReceiptValidity.ts";

const ALICE = "a".repeat(64);
const BOB = "b".repeat(64);
const note = createFakeEvent({ pubkey: ALICE });
const receipt = createFakeEvent({ kind: 9735 });

/** What the client can find. */
let events: NostrEvent[] = [];
const fetchEvent = vi.spyOn(clientService, "fetchEvent");
const validateZapReceipt = vi.spyOn(eventServices, "validateZapReceipt");

beforeEach(() => {
  events = [note, receipt];
  fetchEvent.mockImplementation(async (id) => {
    if (id === "broken") throw new Error("Invalid id");
    return events.find((event) => event.id === id);
  });
  validateZapReceipt.mockResolvedValue(true);
});
afterEach(() => void vi.clearAllMocks());

const goOnline = () => window.dispatchEvent(new Event("online"));

test("an event is found, and gone when the user deletes it", async () => {
  const { page, wrapper } = createTestProviders();
  const { result, act } = await renderHook(() => useFetchEvent(note.id), { wrapper });
  await vi.waitFor(() =>
    expect(result.current).toEqual({ isFetching: false, isSilent: false, error: null, event: note }),
  );
  await act(() => page.deleteEvent(note));
  expect(result.current.event).toBeUndefined();
  expect(fetchEvent).toHaveBeenCalledOnce();
});

test.each([
  ["", "No id provided"],
  ["broken", "Invalid id"],
  [receipt.id, "Invalid zap receipt"],
])("the event %s can't be had", async (id, message) => {
  vi.spyOn(console, "error").mockReturnValue();
  validateZapReceipt.mockResolvedValue(false);
  const { result } = await renderHook(() => useFetchEvent(id), createTestProviders());
  await vi.waitFor(() => expect(result.current.isFetching).toBe(false));
  expect(result.current).toMatchObject({ event: undefined, error: { message } });
});

test("what no relay could answer is there once the network is back", async () => {
  events = [];
  const { result } = await renderHook(() => useFetchEvent(note.id), createTestProviders());
  await vi.waitFor(() => expect(result.current.isFetching).toBe(false));
  events = [note];
  goOnline();
  await vi.waitFor(() => expect(result.current.event).toBe(note));
  goOnline();
  expect(fetchEvent).toHaveBeenCalledTimes(2);
});

test("what silent relays have comes by itself once they answer, and nobody asks for ever for what isn't there", async () => {
  vi.useFakeTimers();
  let isSilent = true;
  fetchEvent.mockImplementation(async () => {
    if (isSilent) noteSilence();
    return undefined;
  });
  const { result, act } = await renderHook(() => useFetchEvent(note.id), createTestProviders());
  const waitFor = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
  await waitFor(45);
  expect(fetchEvent).toHaveBeenCalledTimes(2);
  isSilent = false;
  await waitFor(600);
  expect(fetchEvent).toHaveBeenCalledTimes(3);
  isSilent = true;
  await act(() => goOnline());
  fetchEvent.mockResolvedValue(note);
  await waitFor(45);
  expect(result.current.event).toBe(note);
  vi.useRealTimers();
});

test("of several events those that can be had are there", async () => {
  const ids = [note.id, "broken", "missing"];
  const { page, wrapper } = createTestProviders();
  const { result, act } = await renderHook(() => useFetchEvents(ids), { wrapper });
  await vi.waitFor(() =>
    expect(result.current).toEqual({ isFetching: false, eventsById: new Map([[note.id, note]]) }),
  );
  const { eventsById } = result.current;
  await act(() => page.deleteEvent(receipt));
  expect(result.current.eventsById).toBe(eventsById);
  await act(() => page.deleteEvent(note));
  expect(result.current.eventsById.size).toBe(0);
});

test("who was read ahead has a name in the first drawing, and isn't drawn again for the same one", async () => {
  const { pubkey, sign } = createPerson();
  await indexedDbService.putReplaceableEvent(sign({ kind: 0, content: JSON.stringify({ name: "Ann" }) }));
  await clientService.readAheadProfiles([pubkey]);
  const fetchProfile = vi.spyOn(clientService, "fetchProfile");
  const shown: unknown[] = [];
  await renderHook(() => void shown.push(useFetchProfile(pubkey).profile?.username), createTestProviders());
  await fetchProfile.mock.results[0]?.value;
  await new Promise((resolve) => setTimeout(resolve));
  expect(shown).toEqual(["Ann"]);
});

test("the user's own profile follows each change, and nobody gets another one's", async () => {
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (pubkey) => createBareProfile(pubkey));
  const { page, wrapper } = createTestProviders();
  const { result, act, rerender } = await renderHook((props?: { id: string }) => useFetchProfile(props?.id), {
    wrapper,
    initialProps: { id: ALICE },
  });
  await vi.waitFor(() => expect(result.current.profile?.pubkey).toBe(ALICE));
  const profile = { ...createBareProfile(ALICE), username: "Alice" };
  await act(() => page.logIn({ pubkey: ALICE, profile }));
  expect(result.current.profile).toBe(profile);
  await rerender({ id: BOB });
  await vi.waitFor(() => expect(result.current.profile?.pubkey).toBe(BOB));
});

test("somebody without a follow list does not get that of the one before", async () => {
  const list = createFakeEvent({ kind: 3, tags: [["p", BOB]] });
  vi.spyOn(clientService, "findReplaceableEvent").mockImplementation(async (pubkey) =>
    pubkey === ALICE ? list : null,
  );
  const { result, rerender } = await renderHook(
    (props?: { pubkey: string }) => useFetchFollowings(props?.pubkey),
    {
      initialProps: { pubkey: ALICE },
    },
  );
  await vi.waitFor(() =>
    expect(result.current).toMatchObject({ followings: [BOB], followListEvent: list, isFetching: false }),
  );
  await rerender({ pubkey: BOB });
  expect(result.current.followings).toEqual([]);
  await vi.waitFor(() => expect(result.current.isFetching).toBe(false));
  expect(result.current.followListEvent).toBeNull();
});

test("whom and which relays somebody has is not known when all relays refuse to say", async () => {
  const relay = getTestRelay("hooks-refusing");
  await relay.behave({ closesRequests: "restricted: members only" });
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue([relay.url]);
  clientService.setAllowInsecure(true);
  const { pubkey } = createPerson();
  const { result } = await renderHook(() => [useFetchFollowings(pubkey), useFetchRelayList(pubkey)]);
  await vi.waitFor(() =>
    expect(result.current).toMatchObject(Array(2).fill({ isFetching: false, isSilent: true })),
  );
});

test("replies are loading until it is known whom to trust", async () => {
  const reply = (parent: NostrEvent, created_at: number) =>
    createFakeEvent({ pubkey: BOB, created_at, tags: [["e", parent.id, "", "reply"]] });
  const root = createFakeEvent({});
  const [first, second] = [reply(root, 1), reply(root, 3)];
  const nested = reply(first, 2);
  events = [first, second, nested];
  threadService.addRepliesToThread(events, false);
  let trust = (_isTrusted: boolean) => {};
  const answer = new Promise<boolean>((resolve) => {
    trust = resolve;
  });
  const { wrapper, page } = createTestProviders({ meetsMinTrustScore: () => answer });
  const { result, act } = await renderHook(
    () => ({ direct: useFilteredReplies(root.id), all: useFilteredAllReplies(root.id) }),
    { wrapper },
  );
  await vi.waitFor(() => expect(fetchEvent).toHaveBeenCalledWith(nested.id));
  await act(async () => {});
  expect(result.current.direct).toMatchObject({ replies: [], hasReplied: false, isLoading: true });
  trust(true);
  await vi.waitFor(() =>
    expect(result.current.direct).toMatchObject({ replies: [second, first], isLoading: false }),
  );
  expect(result.current.all.replies).toEqual([first, nested, second]);
  await act(() => page.logIn({ pubkey: BOB, profile: null }));
  expect(result.current.direct.hasReplied).toBe(true);
});

const secretKey = generateSecretKey();
const genuine: NostrEvent = JSON.parse(
  JSON.stringify(finalizeEvent({ kind: 1, content: "genuine", tags: [], created_at: 1 }, secretKey)),
);
const forged = { ...genuine, content: "forged" };
const tags = [["e", note.id]];
const embeddedRepost = JSON.stringify({ ...genuine, kind: 6 });

test.each([
  ["no repost", { kind: 1, content: JSON.stringify(genuine), tags }, null],
  ["an embedded event", { kind: 6, content: JSON.stringify(genuine), tags }, genuine],
  ["a forged one, so the named event counts", { kind: 6, content: JSON.stringify(forged), tags }, note],
  ["an embedded repost", { kind: 16, content: embeddedRepost, tags }, null],
  ["a name only", { kind: 6, tags }, note],
  ["nothing at all", { kind: 6, content: "{" }, null],
])("a repost with %s", async (_name, event, target) => {
  fetchEvent.mockResolvedValue(note);
  const repost = createFakeEvent(event);
  const { page, wrapper } = createTestProviders();
  const { result, act } = await renderHook(() => useRepostTarget(repost), { wrapper });
  await vi.waitFor(() =>
    expect(result.current).toEqual({ targetEvent: target, isResolving: false, isSilent: false }),
  );
  if (target) await act(() => page.deleteEvent(target));
  expect(result.current.targetEvent).toBeNull();
});

test("a zap receipt is in doubt until it was checked", async () => {
  let finish = (_isValid: boolean) => {};
  validateZapReceipt.mockReturnValue(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  const { result } = await renderHook(() => [useZapReceiptValidity(note), useZapReceiptValidity(receipt)]);
  expect(result.current).toEqual([true, null]);
  finish(false);
  await vi.waitFor(() => expect(result.current).toEqual([true, false]));
});

test("relays that can be searched are told from those that can't", async () => {
  const info = { shortUrl: "", url: "", supported_nips: [1] };
  const getRelayInfos = vi
    .spyOn(relayInfoService, "getRelayInfos")
    .mockResolvedValue([info, undefined, { ...info, supported_nips: [1, 50] }]);
  const { result, rerender } = await renderHook(() =>
    useFetchRelayInfos(["wss://a/", "wss://b/", "wss://c/"]),
  );
  await vi.waitFor(() =>
    expect(result.current).toMatchObject({
      isFetching: false,
      areAlgoRelays: false,
      searchableRelayUrls: ["wss://c/"],
    }),
  );
  await rerender();
  expect(getRelayInfos).toHaveBeenCalledOnce();
});
