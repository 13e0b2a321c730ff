/*
 * Holds `matchPath` to a table of paths, patterns and expected parameters, with null for no match.
 */
import { expect, test } from "vitest";
import { matchPath } from "./matching.ts";

// The last row fails because its escape sequence breaks off and cannot be decoded.
test.each([
  ["/", "/", {}],
  ["/profile/", "/profile", {}],
  ["/profile//", "/profile/:handleOrDid", { handleOrDid: "" }],
  [
    "/profile/alice%2Etest/post/3k",
    "/profile/:handleOrDid/post/:rkey",
    { handleOrDid: "alice.test", rkey: "3k" },
  ],
  ["/profil%65", "/profile", null],
  ["/profile/alice", "/profile", null],
  ["/hashtag/%E0%A4%A", "/hashtag/:tag", null],
])("%s against %s", (path, pattern, params) => {
  expect(matchPath(path, pattern)).toEqual(params);
});
