import { afterEach, expect, test, vi } from "vitest";
import { SignalMap } from "../../core/signals.ts";
import { wait } from "../../core/utils.ts";
import type { FeedViewPost } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { HiddenFeedItemsStore } from "../../dataLayer/hiddenFeedItemsStore.ts";
import { PluginHandler } from "../pluginHandler.ts";
import { PluginFeedFilters } from "./pluginFeedFilters.ts";

const FEED = "at://feed";
const page = (...uris: string[]) => ({
  feed: uris.map((uri) => ({ post: { uri } }) as FeedViewPost),
  cursor: "",
});

function setUp(...filters: ((feedUri: string, feed: FeedViewPost[]) => unknown)[]) {
  const hiddenItems = new HiddenFeedItemsStore();
  const $feeds = new SignalMap([[FEED, page("1", "2")]]);
  const handlers = filters.map((filter, index) => {
    const call = async (_id: number, ...args: unknown[]) =>
      filter(args[0] as string, args[1] as FeedViewPost[]);
    return new PluginHandler({ pluginId: `p${index}`, whenReady: Promise.resolve(), call }, 0);
  });
  const dataLayer = { dataStore: { $feeds } } as unknown as DataLayer;
  return { hiddenItems, $feeds, filters: new PluginFeedFilters(new Set(handlers), dataLayer, hiddenItems) };
}

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("a post is hidden when one filter says so, and only then", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const { filters } = setUp(
    () => ({ 1: false, 2: true, 3: 0 }),
    () => ({ 1: true }),
    () => {
      throw new Error("no");
    },
    () => [false],
    () => null,
  );
  expect(await filters.getFilteredFeedItems(FEED, page("1", "2", "3"))).toEqual({ 1: false });
  expect(log).toHaveBeenCalledOnce();
});

test("a filter that never answers holds a page back for its limit, and the next one not at all", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { filters, hiddenItems } = setUp(
    () => new Promise(() => {}),
    () => ({ 1: false }),
  );
  const first = filters.judgePage(FEED, page("1"));
  await vi.advanceTimersByTimeAsync(3000);
  expect(await first).toEqual({ 1: false });
  expect(await filters.judgePage(FEED, page("1"))).toEqual({ 1: false });
  await filters.refreshFeedFilters();
  expect(hiddenItems.get(FEED)).toEqual({ 1: false });
});

test("a filter that is slower than the limit judges the page all the same, and the next one", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { filters, hiddenItems, $feeds } = setUp(async (_feedUri, feed) => {
    await wait(4000);
    return Object.fromEntries(feed.map(({ post }) => [post.uri, false]));
  });
  const first = filters.judgePage(FEED, page("1", "2"));
  await vi.advanceTimersByTimeAsync(3000);
  expect(await first).toEqual({});
  expect(await filters.judgePage(FEED, page("3"))).toEqual({});
  $feeds.set(FEED, page("1", "2", "3"));
  await vi.advanceTimersByTimeAsync(6000);
  expect(hiddenItems.get(FEED)).toEqual({ 1: false, 2: false, 3: false });
});

test("verdicts of a page that loads during a refresh are kept, and an overtaken refresh writes nothing", async () => {
  const answers: ((verdicts: object) => void)[] = [];
  const { filters, hiddenItems } = setUp(() => new Promise((resolve) => answers.push(resolve)));
  hiddenItems.replace(FEED, { 1: false });
  const old = filters.refreshFeedFilters();
  const newer = filters.refreshFeedFilters(FEED);
  hiddenItems.merge(FEED, { 3: false });
  answers[1]?.({ 2: false });
  await newer;
  answers[0]?.({ 1: false });
  await old;
  expect(hiddenItems.get(FEED)).toEqual({ 2: false, 3: false });
});

test("a filter that wants its feed judged again whenever it is called gets that once a second", async () => {
  vi.useFakeTimers();
  const judge = vi.fn(() => void filters.requestRefresh(FEED));
  const { filters } = setUp(judge);
  void filters.requestRefresh(FEED);
  await vi.advanceTimersByTimeAsync(0);
  expect(judge).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(5000);
  expect(judge).toHaveBeenCalledTimes(6);
});
