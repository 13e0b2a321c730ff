import { expect, test, vi } from "vitest";
import { PagedList } from "./PagedList.ts";

const isShown = (page: readonly number[]) => page.filter((entry) => entry > 0);

test("goes on behind pages that the filters emptied", async () => {
  const pages = [[-1, -2], [3], []];
  const list = new PagedList({ fetchItems: async () => ({ value: pages.shift() ?? [] }), arrange: isShown });
  await list.load(true);
  expect(list.state).toMatchObject({ entries: [3], hasMore: true });
  await list.load();
  expect(list.state).toMatchObject({ entries: [3], hasMore: false, phase: "default" });
});

test("waits to be asked behind many pages that the filters emptied, and goes on there", async () => {
  const fetchItems = vi.fn(async () => ({ value: [fetchItems.mock.calls.length > 11 ? 1 : -1] }));
  const list = new PagedList({ fetchItems, arrange: isShown });
  await list.load(true);
  expect(list.state).toMatchObject({ entries: [], hasMore: true, isPaused: true });
  await list.load();
  expect(list.state).toMatchObject({ entries: [1], hasMore: true, isPaused: undefined });
});

test("an overtaken load changes nothing, and a failed one is repeated as it was", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const answers: ((value: number[]) => void)[] = [];
  const fetchItems = vi.fn(async (_isFirst: boolean) => ({
    value: await new Promise<number[]>((resolve) => answers.push(resolve)),
  }));
  const list = new PagedList({ fetchItems, arrange: isShown });
  const loads = [list.load(true), list.load(true)];
  answers[1]?.([2]);
  // Nothing of it is shown, and the page behind it is the newer load's.
  answers[0]?.([-1]);
  await Promise.all(loads);
  expect(list.state.entries).toEqual([2]);
  expect(fetchItems).toHaveBeenCalledTimes(2);

  fetchItems.mockRejectedValueOnce(new Error("offline"));
  await list.load(true);
  expect(list.state).toMatchObject({ phase: "error", entries: [2] });
  const retry = list.retry();
  answers.at(-1)?.([4]);
  await retry;
  expect(fetchItems).toHaveBeenLastCalledWith(true);
  expect(list.state.entries).toEqual([4]);
});

test("ends behind the page that the server calls its last, however many entries that holds", async () => {
  const pages = [{ value: [1] }, { value: [2, 3], isLast: true }];
  const list = new PagedList({ fetchItems: async () => pages.shift() });
  await list.load(true);
  expect(list.state.hasMore).toBe(true);
  await list.load();
  expect(list.state).toMatchObject({ entries: [1, 2, 3], hasMore: false });
});

test("a further page that a failing reload has overtaken is not skipped", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const pages = [[1], [2], [3]];
  const fetchItems = vi.fn(async () => ({ value: pages.shift() ?? [] }));
  const list = new PagedList({ fetchItems });
  await list.load(true);
  const further = list.load();
  fetchItems.mockRejectedValueOnce(new Error("offline"));
  await Promise.all([further, list.load(true)]);
  expect(list.state).toMatchObject({ phase: "error", entries: [1] });
  await list.load();
  await list.load();
  expect(list.state.entries).toEqual([1, 2, 3]);
});

test("waits to be asked when a server gives the same entries again and again", async () => {
  const fetchItems = vi.fn(async () => ({
    value: [{ id: "1" }, { id: String(fetchItems.mock.calls.length % 2) }],
  }));
  const list = new PagedList({ fetchItems });
  await list.load(true);
  while (!list.state.isPaused) await list.load();
  expect(fetchItems.mock.calls.length).toBeLessThan(20);
  fetchItems.mockResolvedValueOnce({ value: [{ id: "new" }] });
  await list.load();
  expect(list.state.hasMore).toBe(true);
  expect(list.state.isPaused).toBeFalsy();
});

test("gives a page of thousands in parts, and then goes on behind it", async () => {
  const all = Array.from({ length: 5000 }, (_, index) => index + 1);
  const pages = [all, [5001]];
  const fetchItems = vi.fn(async () => ({ value: pages.shift() ?? [] }));
  const list = new PagedList({ fetchItems });
  await list.load(true);
  expect(list.state.entries.length).toBeLessThan(1000);
  while (list.state.hasMore) await list.load();
  expect(list.state.entries).toEqual([...all, 5001]);
  expect(fetchItems).toHaveBeenCalledTimes(3);
});
