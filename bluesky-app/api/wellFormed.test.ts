/*
 * Runs `dropMalformedItems` over a flat feed and a nested thread, and checks that broken items go
 * while all else stays.
 */
import { expect, it, vi } from "vitest";
import { dropMalformedItems } from "./wellFormed.ts";

const author = { did: "did:plc:ana" };
const post = (members: object = {}) => ({ uri: "at://a", author, record: { text: "Hi" }, ...members });

it("leaves out malformed items alone, also deep in a thread", () => {
  // The warnings are expected here and would only clutter the output.
  vi.spyOn(console, "warn").mockReturnValue();
  const good = { post: post() };
  const broken = [
    null,
    {},
    { post: post({ author: null }) },
    { post: post({ record: undefined }) },
    { post: post({ record: { text: 7 } }) },
  ];
  expect(dropMalformedItems({ cursor: "next", feed: [...broken, good] })).toEqual({
    cursor: "next",
    feed: [good],
  });
  // It has no `post` at all, which the rule for replies allows, so it must outlast the broken
  // reply beside it.
  const notFound = { uri: "at://gone", notFound: true };
  const thread = { ...good, replies: [{ ...good, replies: [broken[2], notFound] }, broken[3]] };
  expect(dropMalformedItems({ thread })).toEqual({
    thread: { ...good, replies: [{ ...good, replies: [notFound] }] },
  });
});
