/*
 * Checks that typed tags are split and sorted and that entries of dots alone are dropped, that a
 * route encodes only signs with a meaning there, and which spellings count as the same tag.
 */
import { expect, test } from "vitest";
import { hashtagsRoute, isSameTag, readHashtags } from "./hashtags.ts";

test.each([
  ["b+a", ["a", "b"]],
  [" b  a ", ["a", "b"]],
  ["日本", ["日本"]],
  ["..", []],
])("reads the tags of %j", (text, tags) => expect(readHashtags(text)).toEqual(tags));

test("leads to the tags of any script; what means something in a route is encoded", () => {
  expect(hashtagsRoute(["日本", "50%/50?"], "a.example", true)).toBe(
    "/a.example/t/日本+50%25%2F50%3F?media=1",
  );
});

test.each([
  ["Phở", "phơ\u0309", true],
  ["ｔｅａ", "Tea", true],
  ["sık", "sik", false],
])("whether #%s is #%s: %s", (a, b, isSame) => expect(isSameTag(a, b)).toBe(isSame));
