import { describe, expect, test } from "vitest";
import {
  classnames,
  compareVersions,
  formatLargeNumber,
  formatNumNotifications,
  getByteIndex,
  getByteLength,
  getIndexFromByteIndex,
  graphemeCount,
  isOnlyEmoji,
  isValidDid,
  isValidHandle,
  isValidNsid,
  isValidRkey,
  kebabCase,
  requireArg,
  sanitizeUri,
  sliceByByte,
} from "../utils.ts";

test("class names come from texts and from what is true", () => {
  expect(classnames("a", null, undefined, { b: true, c: false, d: 1 }, "")).toBe("a b d");
  expect(() => classnames(3 as never)).toThrow("Invalid classname definition");
  expect(() => classnames(false as never)).toThrow("Invalid classname definition");
});

test("tag names, arguments, notifications", () => {
  expect(["PostComposer", "GIFPicker", "aB1C"].map(kebabCase)).toEqual([
    "post-composer",
    "gifpicker",
    "a-b1c",
  ]);
  expect(() => requireArg("getPost", "uri", "")).toThrow("getPost requires a uri");
  expect([29, 30].map(formatNumNotifications)).toEqual([29, "30+"]);
});

describe("UTF-8 offsets", () => {
  test("count bytes where the page counts code units", () => {
    expect(getByteLength("😀")).toBe(4);
    expect([0, 1, 2].map((index) => getByteIndex("😀", index))).toEqual([0, 3, 4]);
    expect([1, 2].map((offset) => getIndexFromByteIndex("é", offset))).toEqual([1, 1]);
    expect([sliceByByte("aé", 1, 3), sliceByByte("aéb", 3), sliceByByte("aéb", -1)]).toEqual(["é", "b", "b"]);
  });

  test("lead back to the same place at every character, a leading byte order mark included", () => {
    const text = "\u{FEFF}a é 漢 👩‍👩‍👧 e\u0301";
    let index = 0;
    for (const character of text) {
      expect(getIndexFromByteIndex(text, getByteIndex(text, index))).toBe(index);
      index += character.length;
    }
  });
});

test("what a reader sees as one character counts once", () => {
  expect(["", "abc", "👩‍👩‍👧", "e\u0301🇩🇪"].map(graphemeCount)).toEqual([0, 3, 1, 2]);
});

test.each([
  ["😀", true],
  ["❤️👍🏽", true],
  ["👩‍👩‍👧", true],
  ["😀😀😀😀😀😀😀😀", false],
  ["1️⃣", false],
  ["hi 😀", false],
  ["", false],
])("isOnlyEmoji(%j) is %s", (text, isOnly) => {
  expect(isOnlyEmoji(text)).toBe(isOnly);
});

test.each([
  ["https://example.com", "https://example.com/"],
  ["HTTP://Example.com/a b", "http://example.com/a%20b"],
  ["mailto:a@example.com", ""],
  ["java\nscript:alert(1)", ""],
  ["/relative", ""],
])("sanitizeUri(%j) is %j", (text, address) => {
  expect(sanitizeUri(text)).toBe(address);
});

test.each([
  [999, 999],
  [1000, "1K"],
  [1050, "1K"],
  [1234, "1.2K"],
  [1999, "1.9K"],
  [999_999, "999.9K"],
  [1_000_000, "1M"],
  [2_500_000, "2.5M"],
])("formatLargeNumber(%j) is %j", (number, text) => {
  expect(formatLargeNumber(number)).toBe(text);
});

test.each([
  ["1.2.3", "1.2.3-beta", 0],
  ["1.10.0", "1.9.9", 1],
  ["2", "1.99", 1],
  [undefined, "0.0.0", 0],
  ["1.0.0.9", "1.0.0.1", 0],
  ["1.x", "1.1", -1],
])("compareVersions(%j, %j) is %j", (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
});

describe("identifiers", () => {
  const label = "a".repeat(63);
  const longest = `${label}.${label}.${label}.${"a".repeat(61)}`;
  const cases: [check: (value: unknown) => boolean, valid: unknown[], invalid: unknown[]][] = [
    [
      isValidDid,
      ["did:plc:abc123", "did:web:localhost%3A3000"],
      ["did:key:abc", "DID:plc:abc", "did:plc:", "did:plc:a b", "did:plc:a\n", null],
    ],
    [
      isValidHandle,
      ["alice.test", "a-b.c1.Test", longest],
      [
        `${longest}a`,
        "alice",
        "alice.test.",
        "-a.test",
        "a-.test",
        "a.1test",
        "a..test",
        `${label}a.test`,
        3,
      ],
    ],
    [isValidNsid, ["app.bsky.feed", "a-1.b.c-d"], ["app.bsky", "app.1bsky.feed", "app..feed"]],
    [isValidRkey, ["self", "3jui7kd54zh2y", "a".repeat(512)], ["", ".", "..", "a".repeat(513), "a/b", "a b"]],
  ];
  test.each(cases)("%s", (check, valid, invalid) => {
    expect(valid.filter((value) => !check(value))).toEqual([]);
    expect(invalid.filter(check)).toEqual([]);
  });
});
