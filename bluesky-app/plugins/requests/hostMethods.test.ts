/*
 * Calls the host methods the way a plugin would, by name and with raw fields, and looks at what
 * reaches the services behind them. `setUp` gives the installer a bridge that merely collects
 * methods and registration targets; `call` and `register` then play the plugin "p" against those
 * collections. The contributions and the slot dispatcher are real, while mutations, cache, router
 * and feed filters are mocks. Presses are recorded in module-wide state by plugin id, so they
 * outlast a single `setUp`.
 */
import { afterEach, expect, test, vi } from "vitest";
import { SignalMap } from "../../core/signals.ts";
import { PluginContributions } from "../contributions/contributions.ts";
import { PluginRichTextDispatcher } from "../contributions/pluginRichTextDispatcher.ts";
import { PluginSlotDispatcher } from "../contributions/pluginSlotDispatcher.ts";
import { recordEntryPress, recordPluginUse } from "../pluginUses.ts";
import type { PluginBridge } from "../sandbox/pluginBridge.ts";
import { type HostServices, installHostMethods } from "./hostMethods.ts";

vi.stubGlobal("location", { hostname: "client.example" });

afterEach(() => {
  vi.restoreAllMocks();
});

/** The methods as a plugin "p" calls them, over services that only remember what they were asked. */
function setUp({ isAuthenticated = true, actions = ["mute", "block", "feedFeedback"] } = {}) {
  // Filled by the installer through the bridge below; the tests reach a method through its name
  // alone, as a message from a worker does.
  const methods = new Map<string, (...args: unknown[]) => unknown>();
  const targets = new Map<string, (...args: unknown[]) => (() => void) | null>();
  const bridge = {
    addHostMethod: (name: string, method: () => unknown) => methods.set(name, method),
    addRegistrationTarget: (name: string, handler: () => null) => targets.set(name, handler),
  } as unknown as PluginBridge;
  const plugin = {
    pluginId: "p",
    whenReady: Promise.resolve(),
    call: vi.fn(async () => null),
    sendEvent: vi.fn(),
  };
  // The same dispatcher goes to the contributions and to the host methods, so both work on one set
  // of slots.
  const slotDispatcher = new PluginSlotDispatcher();
  const contributions = new PluginContributions({
    getRenderer: () => null,
    richTextDispatcher: new PluginRichTextDispatcher(() => null),
    slotDispatcher,
  });
  contributions.installTargets(bridge);
  const mutations = {
    muteProfile: vi.fn(),
    unmuteProfile: vi.fn(),
    blockProfile: vi.fn(),
    unblockProfile: vi.fn(),
    sendShowLessInteraction: vi.fn(),
  };
  const binaryCache = { put: vi.fn() };
  const router = { go: vi.fn() };
  const requestRefresh = vi.fn(async () => {});
  installHostMethods(bridge, {
    isAuthenticated,
    dataLayer: {
      mutations,
      declarative: { ensureProfile: async (did: string) => ({ did }) },
      dataStore: {
        $feeds: new SignalMap([["at://feed", { feed: [{ post: { uri: "at://1" }, feedContext: "why" }] }]]),
        $feedGenerators: new SignalMap([["at://feed", { did: "did:web:feed" }]]),
      },
    },
    permissionsManager: {
      // Throws for a missing permission instead of answering false, because the methods under test
      // rely on the exception to stop.
      requireActionPermission: (_plugin: unknown, action: string) => {
        if (!actions.includes(action)) throw new Error(`"p" does not have "${action}" action permission`);
      },
    },
    contributions,
    slotDispatcher,
    binaryCache,
    router,
    feedFilters: { requestRefresh },
  } as unknown as HostServices);
  // Being async, this turns an exception thrown at once by a method into a rejection, so the tests
  // can treat methods that throw and methods that reject alike.
  const call = async (method: string, ...args: unknown[]) => methods.get(method)?.(plugin, ...args);
  const register = (target: string, message: object) => targets.get(target)?.(plugin, message) ?? null;
  return { call, register, contributions, mutations, binaryCache, router, requestRefresh };
}

// The rows also fix the order of the checks. `muteActor` with `{}` complains about the permission
// and not about the missing did, so consent comes first. `openPage` without fields gets as far as
// naming its pageId, while `saveData` without fields is stopped before its method runs.
test.each([
  [{ isAuthenticated: false }, "muteActor", { did: "did:x" }, "Not signed in"],
  [{ actions: ["block"] }, "muteActor", {}, '"p" does not have "mute" action permission'],
  [{}, "blockActor", { did: "" }, "blockActor requires a did"],
  [{}, "showLessLikeThis", { postUri: "at://1" }, "showLessLikeThis requires a feedUri"],
  [{}, "putBinaryCacheEntry", { key: "" }, "putBinaryCacheEntry requires a key"],
  [{}, "putBinaryCacheEntry", { key: "k", data: [1] }, "putBinaryCacheEntry data must be an ArrayBuffer"],
  [{}, "openPage", undefined, "openPage requires a pageId"],
  [{}, "saveData", undefined, "saveData requires an object of arguments"],
])("with %j, %s %j fails", async (options, method, fields, message) => {
  const { call, mutations, binaryCache } = setUp(options);
  await expect(call(method, fields)).rejects.toThrow(message);
  // Failing isn't enough: no write may have happened on the way to the error.
  for (const write of [...Object.values(mutations), binaryCache.put]) expect(write).not.toHaveBeenCalled();
});

test("a plugin acts on accounts and feeds in the user's name", async () => {
  const { call, mutations } = setUp();
  // Without `mute` the account is muted; it takes an explicit `false` to undo it.
  await call("muteActor", { did: "did:x" });
  await call("muteActor", { did: "did:x", mute: false });
  await call("blockActor", { did: "did:x", block: true });
  expect(mutations.muteProfile).toHaveBeenCalledOnce();
  expect(mutations.unmuteProfile).toHaveBeenCalledOnce();
  expect(mutations.blockProfile).toHaveBeenCalledOnce();
  // This post is in the stored feed, so its context "why" and the address of the feed's service go
  // along. The next call names a feed that isn't stored, and both become null instead of making
  // the call fail.
  await call("showLessLikeThis", { postUri: "at://1", feedUri: "at://feed" });
  await call("showLessLikeThis", { postUri: "at://2", feedUri: "at://other" });
  expect(mutations.sendShowLessInteraction.mock.calls).toEqual([
    ["at://1", "at://feed", "why", "did:web:feed#bsky_fg"],
    ["at://2", "at://other", null, null],
  ]);
});

test("a page can be replaced and drawn again; an id that is no part of an address is refused", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("location", { pathname: "/" });
  const { call, register, contributions, router } = setUp();
  // Capitals, a space, an empty text, null and an object are each refused with null and one
  // warning, hence the five warnings below.
  for (const id of ["Notes", "my notes", "", null, { a: 1 }])
    expect(register("page", { id, displayHandlerId: 1 })).toBeNull();
  expect(warn).toHaveBeenCalledTimes(5);

  // A title that isn't text is turned into text, so an object shows up as "[object Object]" and
  // doesn't break the registration.
  const removeFirst = register("page", { id: "notes", title: { evil: true }, displayHandlerId: 1 });
  const page = contributions.$pages.get("p:notes");
  expect(page?.title).toBe("[object Object]");
  register("page", { id: "notes", displayHandlerId: 2 });
  // The first registration's remover runs after the page was replaced. It has to leave the newer
  // page alone, or a late clean-up would take away a page that is in use.
  removeFirst?.();
  const newer = contributions.$pages.get("p:notes");
  expect(newer).not.toBe(page);

  await call("refreshPage", { pageId: "notes", reset: true });
  // Refreshing a page or a setting tab that was never registered does nothing and doesn't fail.
  await call("refreshPage", { pageId: "unknown" });
  await call("refreshSettingTab");
  expect(newer?.customContent.$refresh.get()).toEqual({ reset: true });
  await expect(call("openPage", { pageId: "a/b" })).rejects.toThrow("after the user has done something");
  expect(router.go).not.toHaveBeenCalled();
  recordPluginUse("p");
  // The slash has to be encoded, or the id would add a segment to the address. The page needn't be
  // registered for the router to be called.
  await call("openPage", { pageId: "a/b" });
  expect(router.go).toHaveBeenCalledWith("/plugin/p/pages/a%2Fb");

  // Where plugins are switched off, a press of the sidebar's entry opens one page, and nothing else does.
  vi.stubGlobal("location", { pathname: "/plugins/installed" });
  // The use recorded above is still recent, so it is the path alone that makes this call fail.
  await expect(call("openPage", { pageId: "notes" })).rejects.toThrow("after the user has done something");
  recordEntryPress("p");
  await call("openPage", { pageId: "notes" });
  expect(router.go).toHaveBeenLastCalledWith("/plugin/p/pages/notes");
  // The entry's press was used up by the call before, although the plugin still counts as lately
  // used.
  await expect(call("openPage", { pageId: "notes" })).rejects.toThrow("after the user has done something");
});

test("feeds are judged again without keeping the plugin waiting", async () => {
  const { call, requestRefresh } = setUp();
  // With a promise that never settles, the calls below would hang if the method waited for the
  // refresh.
  requestRefresh.mockReturnValue(new Promise(() => {}));
  await call("refreshFeedFilters", "at://feed");
  await call("refreshFeedFilters");
  // A call without a URI arrives as null, not as undefined.
  expect(requestRefresh.mock.calls).toEqual([["at://feed"], [null]]);
});

test("a plugin that never stops adding entries, filters or transforms keeps the first twenty of each", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { register } = setUp();
  // Removers are functions and refusals are null, so counting what is truthy counts the
  // registrations that were kept.
  const countKept = (target: string) =>
    Array.from({ length: 25 }, (_, handlerId) =>
      register(target, { handlerId, title: "x", handlesFacetTypes: [] }),
    ).filter(Boolean).length;
  for (const target of ["sidebarItem", "feedFilter", "richTextTransform"]) expect(countKept(target)).toBe(20);
  // Five registrations are refused for each target, yet there is one warning for each, not fifteen
  // in all.
  expect(warn).toHaveBeenCalledTimes(3);
});
