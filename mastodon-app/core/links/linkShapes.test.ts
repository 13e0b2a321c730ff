import { expect, it } from "vitest";
import {
  extractStatusID,
  isForeignLink,
  isMastodonLinkMaybe,
  parseCollectionLink,
  toPostAddress,
} from "./linkShapes.ts";

it.each([
  "https://a.example/@ann/109",
  "https://a.example/users/ann/statuses/109/",
  "https://a.example/@ann/statuses/01HX-a_b",
  "https://a.example/notes/9abc",
  "https://a.example/notice/Ab-1",
  "https://a.example/objects/0f-1",
  "https://a.example/@ann/post/a_b-1",
  "https://a.example/@ann/a-b",
  "https://a.example/ap/note/x_1",
  "https://a.example/ann/p/1.2",
  "https://a.example/fediverse/post/x-1",
  "https://a.example/v/x1",
  "https://client.example/#/a.example/s/109",
  "https://fed.brid.gy/r/https://b.example/post",
])("takes %s for a post", (link) => expect(isMastodonLinkMaybe(link)).toBe(true));

it.each([
  "",
  "109",
  "https://a.example/109",
  "https://a.example/@ann",
  "https://a.example/@ann/ab",
  "https://a.example/about/us",
  "https://a.example/r/https://b.example/post",
  "https://client.example/#/s/109",
])("takes %j for something else", (link) => expect(isMastodonLinkMaybe(link)).toBe(false));

it.each([
  ["https://elk.zone.example/a.example/@ann/109", "https://a.example/@ann/109"],
  ["https://trunks.example/status/a.example/109", "https://a.example/109"],
  ["https://client.example/#/a.example/s/109", "https://a.example/@fakeUsername/109"],
  ["https://a.example/@ann/109", "https://a.example/@ann/109"],
])("finds the post's own address behind %s", (link, address) => expect(toPostAddress(link)).toBe(address));

it("reads ids, accounts of collections, and hosts that only look alike", () => {
  const paths = ["/@ann/109", "/@ann@b.example/109", "/notice/Ab1", "/@ann/abc"];
  expect(paths.map(extractStatusID)).toEqual(["109", "109", "Ab1", null]);
  expect(parseCollectionLink("https://www.a.example/@ann/collections/")).toEqual({
    domain: "a.example",
    acct: "ann",
  });
  expect(parseCollectionLink("https://a.example/@ann/109")).toBeNull();
  expect(["https://x.com/a/status/1", "https://www.x.com/1", "https://ax.com/1"].map(isForeignLink)).toEqual([
    true,
    true,
    false,
  ]);
});
