import { expect, test } from "vitest";
import type { ContentNode } from "./contentNode.ts";
import { sliceForDrawing, sliceInParts, sliceNodes } from "./sliceNodes.ts";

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

test.each(["น้ำ", "👨‍👩‍👧‍👦", "क्षि", "🇩🇪", "e\u0301"])("%s is never parted", (letter) => {
  const text = letter.repeat(400);
  const parts = sliceNodes([{ type: "text", data: text }], 101).map(([node]) => String(node?.data));
  expect(parts.join("")).toBe(text);
  expect(parts.map((part) => part.replaceAll(letter, "")).join("")).toBe("");
});

const LINE: ContentNode[] = [
  { type: "hashtag", data: "#evening" },
  { type: "text", data: `${" the lamp turned".repeat(200)}\n\nAnd then ` },
];

test.each([
  ["between lines", Array.from({ length: 100 }, () => LINE).flat(), /\n$/],
  [
    "not where there are none",
    [{ type: "text", data: "港の灯り".repeat(10_000) } satisfies ContentNode],
    /^$/,
  ],
])("a long text is parted %s, and nothing of it is lost", (_, nodes, ending) => {
  const read = (part: ContentNode[]) => part.map(({ data }) => data).join("");
  const parts = sliceInParts(nodes).map((slices) => read(slices.flat()));
  expect(parts.join("")).toBe(read(nodes));
  for (const part of parts.slice(0, -1)) expect(part).toMatch(ending);
  expect(Math.max(...parts.map(({ length }) => length))).toBeLessThan(50_000);
});

test.each([
  ["a text without any line", "a ".repeat(200_000)],
  ["a line of nothing but direction marks", "\u200e\u200f".repeat(20_000)],
  ["a line of letters from two scripts in turn", "\u0915a".repeat(20_000)],
])("%s is parted all the same", (_, data) => {
  expect(sliceInParts([{ type: "text", data }]).length).toBeGreaterThan(7);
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

test.each([
  ["a line of two scripts in turn", "\u0915a", 4],
  ["one without Latin letters", "\u0915\u0e01", 8],
  ["a text in Hindi", "आज हवा उत्तर से आ रही है और नाव घाट पर बंधी है। ", 1],
  ["a text in Hindi with English words", "आज weather अच्छा है और boat घाट पर है। ", 1],
  ["a text in Arabic", "الريح تهب اليوم من الشمال والقارب مربوط عند الرصيف ", 1],
  ["a text in Korean", "오늘은 북풍이 불어서 배를 부두에 묶어 두었습니다 ", 1],
  ["a text in Japanese", "今日は北風が強く、ボートは港のロープにつないであります。", 1],
])("%s is drawn in as many steps as it takes time", (_, words, count) => {
  const data = words.repeat(2500).slice(0, 5000);
  const slices = sliceForDrawing([{ type: "text", data }]);
  expect(
    slices
      .flat()
      .map((node) => node.data)
      .join(""),
  ).toBe(data);
  expect(slices.length).toBe(count);
});
