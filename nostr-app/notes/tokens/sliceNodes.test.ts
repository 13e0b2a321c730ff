import { expect, test } from "vitest";
import { sliceForDrawing, sliceNodes } from "./sliceNodes.ts";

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

test("a short text draws no more players, pictures and emoji at once than a page can bear", () => {
  const slices = sliceForDrawing([
    ...Array.from({ length: 15 }, () => ({ type: "youtube", data: "https://youtu.be/x" }) as const),
    { type: "images", data: Array.from({ length: 65 }, (_, index) => `https://m.example/${index}.jpg`) },
    ...Array.from({ length: 450 }, () => ({ type: "emoji", data: ":a:" }) as const),
  ]);
  const counts = slices.map((nodes) => nodes.flatMap(({ data }) => data).length);
  expect(counts).toEqual([10, 5, 30, 30, 171, 200, 84]);
});
