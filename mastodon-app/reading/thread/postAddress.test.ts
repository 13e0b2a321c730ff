import { expect, test } from "vitest";
import { postURLToRoute } from "./postAddress.ts";

test.each([
  ["/@ann/42", "/a.example/s/42"],
  ["/@ann/statuses/42", "/a.example/s/42"],
  ["/@ann/post/42", "/a.example/s/42"],
  ["/@ann@b.example/42", "/a.example/s/42"],
  ["/notes/9xyz", "/a.example/s/9xyz"],
  ["/notice/AbC-1", "/a.example/s/AbC-1"],
  ["/p/ann/42", "/a.example/s/42"],
  ["/@a/42", undefined],
  ["/users/ann/statuses/42", undefined],
])("%s is the post %s", (path, route) => {
  expect(postURLToRoute(`https://a.example${path}`)).toBe(route);
});
