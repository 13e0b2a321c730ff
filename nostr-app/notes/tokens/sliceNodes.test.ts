import { expect, test } from "vitest";
import { sliceNodes } from "./sliceNodes.ts";

test("a long text is parted between words and never within a character", () => {
  const slices = sliceNodes(
    [
      { type: "text", data: "one two three " },
      { type: "hashtag", data: "#four" },
      { type: "text", data: "😀😀😀😀😀😀" },
    ],
    9,
  );
  expect(slices.map((nodes) => nodes.map(({ data }) => data))).toEqual([
    ["one two "],
    ["three "],
    ["#four"],
    ["😀😀😀😀"],
    ["😀😀"],
  ]);
});
