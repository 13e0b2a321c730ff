/*
 * Checks when a plugin's slot content is asked for, reused, dropped or refused. setUp registers
 * one plugin for the slot "badges" and hands out its record, so the tests call request and
 * versionFor on the record itself while refreshes go through the dispatcher. The calls that the
 * mocked invoke receives show what the cache let through.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { PluginSlotDispatcher, type SlotOptions } from "./pluginSlotDispatcher.ts";

beforeEach(() => {
  vi.stubGlobal("location", { hostname: "localhost" });
  return () => vi.restoreAllMocks();
});

function setUp(options: Partial<SlotOptions> = {}) {
  const dispatcher = new PluginSlotDispatcher();
  const invoke = vi.fn(async (payload: unknown): Promise<unknown> => ({ tag: "b", for: payload }));
  const dispose = dispatcher.register({ pluginId: "p", name: "badges", invoke, ...options });
  const slot = dispatcher.getRegistrations("badges")[0];
  if (!slot) throw new Error("The slot was refused");
  return { dispatcher, invoke, dispose, slot };
}
const ann = { did: "ann", uri: "1" };
const bob = { did: "bob", uri: "2" };

// With ["did"] both contexts of ann share one entry, which makes 2 calls. With [] all contexts
// project to {}, which makes 1. With null nothing is kept, so even the repeated ann is asked for
// again, which makes 4.
test.each([
  { cacheKey: ["did"], payloads: [{ did: "ann" }, { did: "bob" }] },
  { cacheKey: [], payloads: [{}] },
  { cacheKey: null, payloads: [ann, { ...ann, uri: "9" }, bob, ann] },
])(
  "with the cache key $cacheKey a plugin is asked $payloads.length times",
  async ({ cacheKey, payloads }) => {
    const { slot, invoke } = setUp({ cacheKey });
    await Promise.all([ann, { ...ann, uri: "9" }, bob].map((context) => slot.request(context)));
    await slot.request(ann);
    expect(invoke.mock.calls.map(([payload]) => payload)).toEqual(payloads);
  },
);

test("a known answer comes at once, nothing included", async () => {
  const { slot, invoke } = setUp({ cacheKey: ["did"] });
  invoke.mockResolvedValue(null);
  await slot.request(ann);
  // There is no await: a cached answer is returned as a plain value, not a promise. The other uri
  // is not in the cacheKey, and a cached null counts as an answer.
  expect(slot.request({ did: "ann", uri: "other" })).toBeNull();
});

test("a refresh concerns what its keys name, and wrong keys refresh nothing", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { dispatcher, slot, invoke } = setUp({ cacheKey: ["did"] });
  await Promise.all([slot.request(ann), slot.request(bob)]);
  const versions = () => [slot.versionFor(ann), slot.versionFor(bob)];
  const [annFirst, bobFirst] = versions();
  // Seven wrong keys give seven warnings and leave both versions alone. The third names uri, which
  // the slot doesn't declare, hence the text expected at index 2.
  for (const keys of [[], [{}], [{ uri: "1" }], [{ did: 1 }], [null], "did", { did: "ann" }])
    dispatcher.refresh("p", "badges", keys);
  expect(versions()).toEqual([annFirst, bobFirst]);
  expect(warn).toHaveBeenCalledTimes(7);
  expect(warn.mock.calls[2]?.[0]).toBe(
    'Plugin "p" called refreshSlot("badges") with invalid keys: this slot declares cacheKey (did), so keys can\'t match on uri',
  );

  dispatcher.refresh("p", "badges", [{ did: "ann" }]);
  expect(slot.versionFor(ann)).not.toBe(annFirst);
  expect(slot.versionFor(bob)).toBe(bobFirst);
  await Promise.all([slot.request(ann), slot.request(bob)]);
  // Two first calls and one more for ann; bob still comes from the cache.
  expect(invoke).toHaveBeenCalledTimes(3);
  dispatcher.refresh("p", "badges", null);
  expect(slot.versionFor(bob)).not.toBe(bobFirst);
});

test("an answer from before a refresh is not kept", async () => {
  const { dispatcher, slot, invoke } = setUp({ cacheKey: ["did"] });
  const answers: ((tree: unknown) => void)[] = [];
  invoke.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const old = slot.request(ann);
  dispatcher.refresh("p", "badges", undefined);
  const fresh = slot.request(ann);
  // The newer call is answered first, so the older answer arrives last and would overwrite "new"
  // if the cache took it.
  answers[1]?.("new");
  answers[0]?.("old");
  expect([await old, await fresh]).toEqual(["old", "new"]);
  expect(slot.request(ann)).toBe("new");
});

test("one message carries what several places ask, and each gets its own answer or failure", async () => {
  const { slot, invoke } = setUp({ batch: true, cacheKey: ["did"] });
  // Answers belong to payloads by position. The error text turns into an Error that only bob's
  // request gets.
  invoke.mockResolvedValueOnce([{ value: "Ann" }, { error: "no Bob" }]);
  const results = await Promise.allSettled([slot.request(ann), slot.request(bob)]);
  expect(results).toMatchObject([{ value: "Ann" }, { reason: { message: "no Bob" } }]);
  expect(invoke).toHaveBeenCalledOnce();
  // bob's failure was not cached, so he is asked for again, and an empty list for one payload
  // fails the batch.
  invoke.mockResolvedValueOnce([]);
  await expect(slot.request(bob)).rejects.toThrow('Plugin "p" returned a malformed slot batch result');
});

test("a second registration of the same place is refused, and the first goes with its plugin", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { dispatcher, dispose, invoke } = setUp();
  expect(dispatcher.register({ pluginId: "p", name: "badges", invoke })).toBeNull();
  // This was the only record for the name, so the name itself leaves the map.
  dispose?.();
  expect(dispatcher.$slots.has("badges")).toBe(false);
});
