/*
 * Checks the link builders and the test of return addresses against literal results. Two profiles
 * serve throughout, one with a usable handle and one that must be named by its DID. The sign-in
 * links read window.location, so those cases replace window, and the stub is removed after each
 * test.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import {
  getPermalinkForFeed,
  linkToFeed,
  linkToHashtag,
  linkToLogin,
  linkToPostFromUri,
  linkToPostLikes,
  linkToProfile,
  linkToSearchPostsByProfile,
  validateReturnToParam,
} from "./navigation.ts";

const alice = { did: "did:plc:alice", handle: "alice.test" };
/**
 * The DID holds a percent sign of its own, which must be encoded again: %3A becomes %253A in a
 * path.
 */
const nameless = { did: "did:web:localhost%3A1", handle: "handle.invalid" };

afterEach(() => {
  vi.unstubAllGlobals();
});

test("links name people by handle, or by DID when the handle is of no use", () => {
  const uri = "at://did:plc:alice/app.bsky.feed.post/3k";
  const feed = { uri: "at://did:plc:alice/app.bsky.feed.generator/cats", creator: nameless };
  expect(linkToProfile(alice)).toBe("/profile/alice.test");
  expect(linkToPostLikes({ uri, author: alice })).toBe("/profile/alice.test/post/3k/likes");
  expect(linkToPostFromUri(uri)).toBe("/profile/did:plc:alice/post/3k");
  expect(linkToFeed(feed)).toBe("/profile/did:web:localhost%253A1/feed/cats");
  // Parsing the address must not alter the path, so both kinds of link lead to the same place.
  expect(new URL(getPermalinkForFeed(feed)).pathname).toBe(linkToFeed(feed));
  expect(linkToSearchPostsByProfile(alice)).toBe("/search?q=from%3A%40alice.test+&tab=top");
  expect(linkToSearchPostsByProfile(nameless)).toBe("/search?q=from%3Adid%3Aweb%3Alocalhost%253A1+&tab=top");
});

// The last tag ends in half a surrogate pair, on which encodeURIComponent alone would throw.
test("whatever a tag holds, its link can be built", () => {
  expect(["c#/d", "a@b:c", "half\ud83d"].map(linkToHashtag)).toEqual([
    "/hashtag/c%23%2Fd",
    "/hashtag/a@b:c",
    "/hashtag/half%EF%BF%BD",
  ]);
});

test.each([
  ["/", "", "/login?add=1"],
  ["/login", "", "/login?add=1"],
  ["/search", "?q=a&tab=top", "/login?add=1&returnTo=%2Fsearch%3Fq%3Da%26tab%3Dtop%23end"],
])("signing in from %s%s", (pathname, search, link) => {
  // The hash is the same in all cases, yet appears only in the third link: the home page and the
  // sign-in screen are not worth returning to.
  vi.stubGlobal("window", { location: { pathname, search, hash: "#end" } });
  expect(linkToLogin({ query: { add: 1, none: null } })).toBe(link);
});

describe("where to go after signing in", () => {
  test.each(["/", "/notifications?tab=mentions#x", "/a//b"])("%j is inside the client", (path) => {
    expect(validateReturnToParam(path)).toBe(path);
  });
  // Browsers read a backslash after the first slash like a second slash, so both forms name
  // another host.
  const foreign = [
    "//evil.example",
    "/\\evil.example",
    "https://evil.example",
    "feeds",
    "",
    null,
    ["/feeds"],
  ];
  // Three blanks in two patterns make six values, each of which turns into one of the first two
  // above once the blank is dropped.
  const hidden = ["\t", "\n", "\r"].flatMap((blank) => [`/${blank}/evil.example`, `/${blank}\\evil.example`]);
  test.each([...foreign, ...hidden])("%j is not", (value) => {
    expect(validateReturnToParam(value)).toBeNull();
  });
});
