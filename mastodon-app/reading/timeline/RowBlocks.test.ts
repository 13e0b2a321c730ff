import { expect, test } from "vitest";
import { createStatus } from "../../core/state/testStatuses.ts";
import { RowBlocks } from "./RowBlocks.ts";

/** Posts in order, newest first */
const listPosts = (newest: number, oldest: number) =>
  Array.from({ length: newest - oldest + 1 }, (_, index) => createStatus(`${newest - index}`));

test("posts stay in their blocks when others come above and below, and when some go", () => {
  const rows = new RowBlocks();
  const arrange = (posts: ReturnType<typeof listPosts>) =>
    rows.arrange(posts).map(({ id, entries }) => [id, entries[0]?.id, entries.length]);
  expect(arrange(listPosts(200, 101))).toEqual([
    [1, "200", 50],
    [2, "150", 50],
  ]);
  const isThere = ({ id }: { id: string }) => id !== "150";
  expect(arrange(listPosts(203, 81).filter(isThere))).toEqual([
    [3, "203", 3],
    [1, "200", 50],
    [2, "149", 50],
    [4, "99", 19],
  ]);
});

test("posts that change places are all there, each in one place", () => {
  const rows = new RowBlocks();
  const posts = listPosts(200, 1);
  rows.arrange(posts);
  const turned = [...posts.slice(30, 130), ...posts.slice(0, 30), ...posts.slice(130)];
  const blocks = rows.arrange(turned);
  expect(blocks.flatMap(({ entries }) => entries)).toEqual(turned);
  expect(new Set(blocks.map(({ id }) => id)).size).toBe(blocks.length);
});
