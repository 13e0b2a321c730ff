import { expect, test } from "vitest";
import { findSourceTag } from "./findSourceTag.ts";

test.each([
  ["an event before an address and a page", "e0 a0 r0", "e0"],
  ["the last of its kind", "a0 r0 a1", "a1"],
  ["whatever is marked as the source", "r0,source e0", "r0"],
  ["nothing that names no source", "p0 t0", undefined],
])("a passage comes from %s", (_, written, expected) => {
  const tags = written.split(" ").map((text) => {
    const [tag = "", marker] = text.split(",");
    return [tag.slice(0, 1), tag, ...(marker ? [marker] : [])];
  });
  expect(findSourceTag({ tags })?.[1]).toBe(expected);
});
