/*
 * Checks how PreferencesProvider loads preferences, publishes them in $preferences and writes
 * changes back. Each test gets its own provider and a fake API from setUp, whose server object
 * plays the account's stored list; tests alter that object to act as another device. Time is
 * faked, so retries and timeouts happen when a test advances the clock. A change is expected to
 * start from what the server holds at that moment, not from what the page loaded earlier.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { BSKY_LABELER_DID } from "../core/config.ts";
import { showToast } from "../core/page/toasts.ts";
import type { LabelerView, PreferenceRecord } from "../core/wire.ts";
import { type Api, ApiError } from "../network/api.ts";
import { Preferences } from "./preferences.ts";
import { PreferencesProvider } from "./preferencesProvider.ts";
import { createOutage } from "./requests/fixture.ts";

// Vitest hoists this above the imports, so the provider gets the mock too. One function serves the
// whole file, which is why its calls are cleared after each test.
vi.mock("../core/page/toasts.ts", () => ({ showToast: vi.fn() }));

const HIDDEN_POSTS = "app.bsky.actor.defs#tavrelHiddenPostsPref";
const labeler = { creator: { did: "did:plc:l" } } as LabelerView;

/** An account's server that keeps the last list written. */
function setUp({ isAuthenticated = true }: { isAuthenticated?: boolean } = {}) {
  const server = { records: [] as PreferenceRecord[] };
  // Lists are cloned on the way out and on the way in, as a network would do. Without that, the
  // provider could alter the server's list without writing, and the comparisons would prove
  // nothing.
  const api = {
    isAuthenticated,
    getPreferences: vi.fn(async () => structuredClone(server.records)),
    getLabelers: vi.fn(async () => [labeler]),
    updatePreferences: vi.fn(async (records: PreferenceRecord[]) => {
      // Each write puts a new array here, so a later toBe on the old array shows that nothing was
      // written.
      server.records = structuredClone(records);
    }),
  };
  return { api, server, provider: new PreferencesProvider(api as unknown as Api) };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.mocked(showToast).mockClear();
});

describe("loading", () => {
  it("is shared, and tried once more after a second", async () => {
    const { api, provider } = setUp();
    api.getPreferences.mockRejectedValueOnce(new Error("away"));
    // Both callers start before the first request has failed, so one load, with its one retry, has
    // to serve them both.
    const both = Promise.all([provider.requirePreferences(), provider.requirePreferences()]);
    await vi.advanceTimersByTimeAsync(999);
    expect(api.getPreferences).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(1);
    const [first, second] = await both;
    expect(first).toBe(second);
    expect(first.labelerDefs).toEqual([labeler]);
    expect(provider.$preferences.get()).toBe(first);
    expect(api.getPreferences).toHaveBeenCalledTimes(2);
  });

  it("fails for everybody who waits, and begins anew for the next", async () => {
    const { api, provider } = setUp();
    // Two failures use up the first try and the retry. The request after them falls back to the
    // working implementation from setUp.
    api.getPreferences.mockRejectedValueOnce(new Error("1")).mockRejectedValueOnce(new Error("2"));
    const waiting = [provider.requirePreferences(), provider.requirePreferences()];
    // Attached before the clock moves, so that the rejections find a handler when they come;
    // otherwise Vitest would report them as unhandled.
    const outcomes = Promise.allSettled(waiting);
    await vi.advanceTimersByTimeAsync(1000);
    expect((await outcomes).map((outcome) => outcome.status)).toEqual(["rejected", "rejected"]);
    await expect(provider.requirePreferences()).resolves.toBeInstanceOf(Preferences);
  });

  it("names the labelers before they have answered, but not when the preferences can't be read", async () => {
    const { api, provider } = setUp();
    // A promise that never settles: if the DIDs waited for the labelers' answer, this test would
    // hang.
    api.getLabelers.mockReturnValue(new Promise(() => {}));
    expect(await provider.requireLabelerDids()).toEqual([BSKY_LABELER_DID]);
    const other = setUp();
    // Rejects every time, since a single failure would be healed by the retry.
    other.api.getPreferences.mockRejectedValue(new Error("away"));
    const outcome = Promise.allSettled([other.provider.requireLabelerDids()]);
    await vi.advanceTimersByTimeAsync(1000);
    expect((await outcome)[0].status).toBe("rejected");
  });

  it("asks for each labeler once, also when other clients have saved it twice", async () => {
    const { api, server, provider } = setUp();
    // The network's own labeler is saved here and is also appended by labelerDidsOf. Own, l, l,
    // own must therefore shrink to own, l in the request.
    const labelers = [{ did: BSKY_LABELER_DID }, { did: "did:plc:l" }, { did: "did:plc:l" }];
    server.records = [{ $type: "app.bsky.actor.defs#labelersPref", labelers }];
    await provider.requirePreferences();
    expect(api.getLabelers).toHaveBeenCalledExactlyOnceWith([BSKY_LABELER_DID, "did:plc:l"]);
  });

  it.each([
    ["fail", () => Promise.reject(new Error("away"))],
    ["stay silent", () => new Promise<never>(() => {})],
  ])("goes on without label definitions and says so when they %s", async (_, answer) => {
    const { api, provider } = setUp();
    api.getLabelers.mockImplementationOnce(answer);
    const loading = provider.requirePreferences();
    // Runs whatever timers the provider has set, so the silent case ends without the test knowing
    // how long the timeout is.
    await vi.runAllTimersAsync();
    expect((await loading).labelerDefs).toEqual([]);
    expect(showToast).toHaveBeenCalledExactlyOnceWith(
      "Failed to fetch moderation labels - unmoderated content may be visible",
      { style: "warning", timeout: 6000 },
    );
  });
});

it("asks labelers that didn't answer again once their labels are needed after a while", async () => {
  const { api, server, provider } = setUp();
  // Building the records through Preferences keeps the test independent of how a subscription is
  // stored.
  server.records = new Preferences([], []).subscribeLabeler("did:plc:l", labeler).obj;
  api.getLabelers.mockRejectedValue(new Error("away"));
  await provider.requirePreferences();
  api.getLabelers.mockResolvedValue([labeler]);
  // The labelers would answer by now, but the failure has only just happened, so no new request is
  // expected yet. Ten seconds later one is.
  expect(await provider.requireLabelers()).toEqual([]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await provider.requireLabelers()).toEqual([labeler]);
  expect(provider.$preferences.get()?.labelerDefs).toEqual([labeler]);
  await vi.advanceTimersByTimeAsync(60_000);
  await provider.requireLabelers();
  // The failed request and the one after ten seconds. Another minute brings no third, because the
  // definitions are there.
  expect(api.getLabelers).toHaveBeenCalledTimes(2);
  expect(showToast).toHaveBeenCalledTimes(1);
});

it("keeps the labels that came while a change was being written", async () => {
  const { api, server, provider } = setUp();
  server.records = new Preferences([], []).subscribeLabeler("did:plc:l", labeler).obj;
  api.getLabelers.mockRejectedValueOnce(new Error("away"));
  await provider.requirePreferences();
  await vi.advanceTimersByTimeAsync(10_000);
  // The labels arrive in the middle of the write, after the change has begun with preferences that
  // lack them. Publishing the changed preferences must not put the empty definitions back.
  api.updatePreferences.mockImplementationOnce(async () => {
    expect(await provider.requireLabelers()).toEqual([labeler]);
  });
  await provider.changePreferences((preferences) => preferences.hidePost("1"));
  expect(provider.$preferences.get()?.isPostHidden("1")).toBe(true);
  expect(provider.$preferences.get()?.labelerDefs).toEqual([labeler]);
});

describe("a change", () => {
  it("keeps what another device has written since the page started, records of unknown types too", async () => {
    const { server, provider } = setUp();
    await provider.requirePreferences();
    const elsewhere = new Preferences([], []).addMutedWord({ value: "spoiler", targets: ["content"] }).obj;
    const unknown = { $type: "app.example#newPref", x: [1] } as unknown as PreferenceRecord;
    // Set after loading, so writing back the list that the page started with would lose both
    // records.
    server.records = [...elsewhere, unknown];
    await provider.changePreferences((preferences) => preferences.hidePost("at://post"));
    // The new record joins the end, and the others keep their order and content.
    expect(server.records).toEqual([...elsewhere, unknown, { $type: HIDDEN_POSTS, items: ["at://post"] }]);
    expect(provider.$preferences.get()?.obj).toEqual(server.records);
    expect(provider.$preferences.get()?.labelerDefs).toEqual([labeler]);
  });

  // Servers word a refusal in two ways, and both must lead to the same entry. For the path
  // [0].labelers[1].did the second gives Input/preferences/0/labelers/1/did.
  it.each([
    ["$.preferences", (path: string) => `Invalid value (got "?") at $.preferences${path}`],
    ["Input/", (path: string) => `Input/preferences${path.replaceAll(/\W+/g, "/")} must be valid`],
  ])(
    "is made although the server refuses what is stored, and keeps that as text (%s)",
    async (_, explain) => {
      const { api, server, provider } = setUp();
      // The refused birthDate is no list, so the whole record has to be set aside, whereas of the
      // labelers just the bad entry goes.
      const details = { $type: "app.bsky.actor.defs#personalDetailsPref", birthDate: "1990" } as const;
      const [bad, good] = ["", "did:plc:good"].map((did) => ({ did }));
      const labelers = { $type: "app.bsky.actor.defs#labelersPref", labelers: [good, bad] };
      server.records = [details, labelers] as PreferenceRecord[];
      // Taken before the mock is replaced, so that accepted lists still reach the server object.
      const store = api.updatePreferences.getMockImplementation();
      const refuse = (path: string) => {
        const data = { error: "InvalidRequest", message: explain(path) };
        return new ApiError({ status: 400, statusText: "", data, headers: new Headers(), url: "" } as never);
      };
      api.updatePreferences.mockImplementation(async (records) => {
        // Throws at the first thing it dislikes, so each attempt reveals one bad entry and the
        // change needs several attempts.
        for (const [index, record] of Object.entries(records)) {
          if ("birthDate" in record) throw refuse(`[${index}].birthDate`);
          const did = "labelers" in record ? record.labelers.findIndex((each) => !each.did) : -1;
          if (did >= 0) throw refuse(`[${index}].labelers[${did}].did`);
          const word = "items" in record ? JSON.stringify(record.items).indexOf("too long") : -1;
          if (word >= 0) throw refuse(`[${index}].items[0].value`);
        }
        await store?.(records);
      });
      await provider.changePreferences((preferences) => preferences.hidePost("1"));
      // The first refusal names [0].birthDate, and the details move to the end as text. The
      // labelers are then record 0, and [0].labelers[1].did sets the bad one aside. The third
      // attempt passes, so the texts stand in the order of the refusals.
      expect(server.records).toEqual([
        { ...labelers, labelers: [good] },
        { $type: HIDDEN_POSTS, items: ["1"] },
        expect.objectContaining({ json: JSON.stringify(details) }),
        expect.objectContaining({ json: JSON.stringify(bad) }),
      ]);
      const told = vi.mocked(showToast).mock.calls.map(([words]) => words);
      // The messages come in the reverse order of setting aside. Personal details have no name of
      // their own in ENTRY_NAMES, hence the general "stored settings".
      expect(told.slice(-2)).toEqual([
        expect.stringContaining("moderation services"),
        expect.stringContaining("stored settings"),
      ]);
      const stored = server.records;
      const addWord = provider.changePreferences((preferences) =>
        preferences.addMutedWord({ value: "too long", targets: ["content"] }),
      );
      // The refused word is not in the stored list, so it is the change itself that is wrong. It
      // must fail for the caller instead of being set aside quietly.
      await expect(addWord).rejects.toThrow("400");
      expect(server.records).toBe(stored);
    },
  );

  it("leaves the settings alone when the server refuses one after the other", async () => {
    const { api, server, provider } = setUp();
    // Five words against a limit of three entries set aside per change: the list shrinks to two,
    // and the fourth refusal ends the change with the server's error.
    const items = ["a", "b", "c", "d", "e"].map((value) => ({ value, targets: ["content"] }));
    const stored = [{ $type: "app.bsky.actor.defs#mutedWordsPref", items }] as PreferenceRecord[];
    server.records = stored;
    const store = api.updatePreferences.getMockImplementation();
    api.updatePreferences.mockImplementation(async (records) => {
      const [words] = records;
      // Looks at the first record alone. Words set aside contain "value" in their text too, but
      // they go to the end of the list, so they don't cause a refusal.
      if (!JSON.stringify(words).includes("value")) return store?.(records);
      const data = { message: "Invalid word at $.preferences[0].items[0]" };
      throw new ApiError({ status: 400, statusText: "", data, headers: new Headers(), url: "" } as never);
    });
    await expect(provider.changePreferences((preferences) => preferences.hidePost("1"))).rejects.toThrow(
      "400",
    );
    expect(server.records).toBe(stored);
  });

  it("is called done when only its answer got lost, and keeps what came from elsewhere in between", async () => {
    const { api, server, provider } = setUp();
    const word = { id: "1", value: "phở", targets: ["content" as const] };
    api.updatePreferences.mockImplementationOnce(async (records) => {
      // The server takes the write and another client adds a record before the connection fails,
      // so the provider sees an error for a change that was made.
      server.records = [
        ...structuredClone(records),
        { $type: "app.bsky.actor.defs#adultContentPref", enabled: true },
      ];
      throw createOutage();
    });
    await provider.changePreferences((preferences) => preferences.addMutedWord(word));
    // The muted words and the other client's record: the change is neither repeated nor written
    // over what came in between.
    expect(server.records).toHaveLength(2);
    expect(provider.$preferences.get()?.getMutedWords()).toEqual([word]);
  });

  it("waits for the one before, whatever becomes of that", async () => {
    const { api, provider } = setUp();
    api.updatePreferences.mockRejectedValueOnce(new Error("refused"));
    const hide = (uri: string) => provider.changePreferences((preferences) => preferences.hidePost(uri));
    // All three start at once. The first is refused, yet the second and third must run, and the
    // third must build on the second, or post 2 would be lost.
    const outcomes = await Promise.allSettled([hide("1"), hide("2"), hide("3")]);
    expect(outcomes.map((outcome) => outcome.status)).toEqual(["rejected", "fulfilled", "fulfilled"]);
    const hidden = ["1", "2", "3"].map((uri) => provider.$preferences.get()?.isPostHidden(uri));
    expect(hidden).toEqual([false, true, true]);
  });

  it("writes nothing when the list can't be read or nothing changes, but shows what is newer there", async () => {
    const { api, server, provider } = setUp();
    const before = await provider.requirePreferences();
    api.getPreferences.mockRejectedValueOnce(new Error("away"));
    // The clock stands still here, so a failed read must end the change at once, without the
    // second's wait that loading allows itself.
    await expect(provider.changePreferences((preferences) => preferences.hidePost("1"))).rejects.toThrow(
      "away",
    );
    expect(provider.$preferences.get()).toBe(before);
    const other = { creator: { did: "did:plc:other" } } as LabelerView;
    server.records = new Preferences([], []).hidePost("1").subscribeLabeler("did:plc:other", other).obj;
    api.getLabelers.mockResolvedValueOnce([labeler, other]);
    // Returns the same preferences, so there is nothing to write, but the newer list that was read
    // must still be shown, with definitions for the labeler added elsewhere.
    await provider.changePreferences((preferences) => preferences);
    expect(api.updatePreferences).not.toHaveBeenCalled();
    const newer = provider.$preferences.get();
    expect([newer?.isPostHidden("1"), newer?.labelerDefs]).toEqual([true, [labeler, other]]);
    await provider.changePreferences((preferences) => preferences);
    // With nothing newer on the server, the very same object must stay published.
    expect(provider.$preferences.get()).toBe(newer);
  });

  it("stays in the page while nobody is signed in", async () => {
    const { api, provider } = setUp({ isAuthenticated: false });
    // Signed out, the defaults still offer one pinned feed, without a request to the server.
    expect((await provider.requirePreferences()).getPinnedFeeds()).toHaveLength(1);
    await provider.changePreferences((preferences) => preferences.addRecentSearch("cats"));
    expect(provider.$preferences.get()?.getRecentSearches()).toHaveLength(1);
    expect(api.getPreferences).not.toHaveBeenCalled();
    expect(api.updatePreferences).not.toHaveBeenCalled();
  });
});
