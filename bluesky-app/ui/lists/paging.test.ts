import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Signal } from "../../core/signals.ts";
import type { PagedCollection } from "../../core/wire.ts";
import { writePageToCollection } from "../../dataLayer/requests/collections.ts";
import { loadMoreHandler } from "./paging.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ["repeats its posts", () => [{ uri: "same" }], 4],
  ["has no posts", () => [], 3],
  ["has single pages without posts", (page: number) => (page % 3 ? [] : [{ uri: String(page) }]), 20],
])("a feed without end that %s is asked ever more rarely", async (_case, getPosts, asked) => {
  const $feed = new Signal.State<PagedCollection<"posts", { uri: string }> | null>(null);
  const list = new EventTarget();
  let pages = 0;
  const load = () => {
    pages += 1;
    const requestCursor = $feed.get()?.cursor ?? "";
    const page = { posts: getPosts(pages), cursor: `${_case} ${pages}` };
    writePageToCollection($feed, "posts", page, { requestCursor });
  };
  // The first page comes with the screen.
  load();
  const reachEnd = (): void => {
    if (pages >= 20) return;
    const handle = loadMoreHandler($feed.get()?.cursor, load);
    void handle({ currentTarget: list, detail: { resume: reachEnd, isRepeated: false } } as never);
  };
  reachEnd();
  await vi.advanceTimersByTimeAsync(9000);
  expect(pages).toBe(asked);
  await vi.advanceTimersByTimeAsync(2000);
  expect(pages).toBe(Math.min(20, asked + 1));
});
