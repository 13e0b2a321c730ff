/*
 * Runs a timeline window against a made-up server of numbered posts and checks which ids it holds
 * after loads in both directions. Filtering, grouping and the handling of boosts are mocked, so an
 * entry is a plain post here and its id is its key. What is left to test is the window itself: its
 * cursors, its limit of fifty entries, and what it does with emptied pages, failures and overtaken
 * loads.
 */
import { expect, it, vi } from "vitest";
import type { StoredStatus } from "../../core/state/states.ts";
import { getEntryKey } from "./grouping.ts";
import { TimelineWindow } from "./timelineWindow.ts";

vi.mock("../../core/content/filters.ts", () => ({
  filterStatuses: (posts: { hidden?: boolean }[]) => posts.filter(({ hidden }) => !hidden),
}));
vi.mock("./grouping.ts", () => ({
  isGroup: (entry: object) => "items" in entry,
  getEntryKey: ({ id }: { id: string }) => id,
  groupContext: (posts: unknown) => posts,
}));
vi.mock("./dedupeBoosts.ts", () => ({ dedupeBoosts: (posts: unknown) => posts }));

const PAGE = 20;

/** Posts 1 to `count`, the newest with the highest id */
function createServer(count: number, hidden: (id: number) => boolean = () => false) {
  const posts = Array.from({ length: count }, (_, index) => count - index).map(
    (id) =>
      ({
        id: String(id),
        createdAt: new Date(id * 1000).toISOString(),
        hidden: hidden(id),
      }) as unknown as StoredStatus,
  );
  const fetchItems = async (place: { maxId?: string; minId?: string } = {}) => {
    const { maxId, minId } = place;
    const found = posts.filter(
      ({ id }) => (!maxId || Number(id) < Number(maxId)) && (!minId || Number(id) > Number(minId)),
    );
    // Above minId the nearest posts count, not the newest: of 130 posts, minId 50 gives 70 to 51,
    // so a step up leaves no gap.
    const value = minId ? found.slice(-PAGE) : found.slice(0, PAGE);
    return { value, originalValue: value, done: value.length === 0 };
  };
  return { fetchItems, instance: "a.example" };
}

const readIds = (timeline: TimelineWindow) =>
  timeline.state.entries.map((entry) => Number(getEntryKey(entry)));

it("goes down and up again past fifty entries without losing or repeating one", async () => {
  const server = createServer(130);
  const timeline = new TimelineWindow({
    ...server,
    // Some servers repeat posts within a page.
    async fetchItems(place) {
      const page = await server.fetchItems(place);
      return { ...page, value: page.value.flatMap((post) => [post, post]) };
    },
  });
  await timeline.load("start");
  const seen = new Set(readIds(timeline));
  // The start shows 130 to 111, six steps lead down to 1, and the seventh meets an empty page,
  // which ends the way down.
  for (let step = 0; step < 7; step++) {
    await timeline.load("next");
    const ids = readIds(timeline);
    expect([ids.length <= 50, ids.length]).toEqual([true, new Set(ids).size]);
    expect(ids).toEqual([...ids].sort((a, b) => b - a));
    for (const id of ids) seen.add(id);
  }
  expect([seen.size, timeline.state.showOlder]).toEqual([130, false]);
  // From a window of 50 to 1, four pages of 20 lead up to 130; a fifth, empty one turns showNewer
  // off.
  while (timeline.state.showNewer) await timeline.load("prev");
  expect(readIds(timeline)).toEqual(Array.from({ length: 50 }, (_, index) => 130 - index));
  expect(timeline.state.showOlder).toBe(true);
});

it("goes on behind pages that the filters emptied", async () => {
  const timeline = new TimelineWindow(createServer(60, (id) => id > 20));
  // The pages 60 to 41 and 40 to 21 come out empty, so the third request fills the window.
  await timeline.load("start");
  expect(readIds(timeline)[0]).toBe(20);
});

it("doesn't take many emptied pages for the end", async () => {
  const timeline = new TimelineWindow(createServer(260, (id) => id > 10 && id <= 240));
  await timeline.load("start");
  // Ten pages, 240 to 41, hold nothing visible. The load gives up there but keeps 41 as its
  // cursor, so the next one gets as far as 10 to 1.
  await timeline.load("next");
  expect(timeline.state.showOlder).toBe(true);
  await timeline.load("next");
  expect(readIds(timeline).at(-1)).toBe(1);
});

it("repeats the load that failed, and lets only the newest count", async () => {
  const server = createServer(60);
  let fail = false;
  const timeline = new TimelineWindow({
    ...server,
    fetchItems: async (place) => {
      if (fail) throw new Error("offline");
      return server.fetchItems(place);
    },
  });
  await timeline.load("start");
  vi.spyOn(console, "error").mockImplementation(() => {});
  fail = true;
  await timeline.load("next");
  expect([timeline.state.phase, readIds(timeline).length]).toEqual(["error", 20]);
  fail = false;
  // The failed load left its mode and the old cursors in the state, so this asks for 40 to 21
  // again.
  await timeline.retry();
  expect(readIds(timeline).length).toBe(40);
  const overtaken = timeline.load("next");
  // The start replaces the forty entries with its twenty; the overtaken page must not be added to
  // them.
  await Promise.all([overtaken, timeline.load("start")]);
  expect(readIds(timeline).length).toBe(20);
});
