/*
 * Mixes good and broken items in answers and preference records, and expects the good ones back
 * unchanged and in order. Small builders make an item that passes, and a test then spoils one
 * member, so that a failure points at a single rule. A table does this for one list name after
 * another, and threads and preferences have tests of their own.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { dropMalformedItems, readWellFormedPreferences } from "./wellFormed.ts";

const author = { did: "did:plc:ana" };
const post = (members: object = {}) => ({ uri: "at://a", author, record: { text: "Hi" }, ...members });

// Leaving items out writes a warning, which is silenced here. Vitest runs a function returned from
// beforeEach as cleanup, and a spy is a function, so void keeps it from being returned.
beforeEach(() => void vi.spyOn(console, "warn").mockReturnValue());

it("leaves out malformed items alone, also deep in a thread", () => {
  const good = { post: post() };
  // In order: no object at all, no post, no author, no record, and a text that is a number.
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
  const notFound = { uri: "at://gone", notFound: true };
  // One broken reply sits at each of two levels, so the inner one goes only if the cleaning also
  // enters the replies that were kept. The notice stays, as it needs no more than its uri.
  const thread = { ...good, replies: [{ ...good, replies: [broken[2], notFound] }, broken[3]] };
  expect(dropMalformedItems({ thread })).toEqual({
    thread: { ...good, replies: [{ ...good, replies: [notFound] }] },
  });
});

const message = (members: object = {}) => ({ id: "1", sentAt: "2026-01-01", sender: author, ...members });
const gone = { uri: "at://gone", notFound: true };

// Each row has a list's name, the items that stay and those that go. A reply needs both root and
// parent, though either may be a notice. A message may lack its sender only if it has no text, and
// a sender of null is refused even then.
it.each<[string, object[], unknown[]]>([
  [
    "feed",
    [{ post: post(), reply: { root: gone, parent: post() } }],
    [{ post: post(), reply: { parent: 7 } }],
  ],
  ["posts", [post({ labels: [{ val: "rude" }] })], [post({ labels: [null] })]],
  ["bookmarks", [{ item: post() }, { item: gone }], [{ item: {} }, {}]],
  ["blocks", [author], [{ did: "did:plc:bo", labels: 7 }, {}]],
  ["items", [{ uri: "at://i", subject: author }], [{ uri: "at://i" }]],
  ["joinLinkPreviews", [{ code: "tea" }], [{}]],
  [
    "messages",
    [message(), message({ sender: undefined })],
    [message({ sender: null }), message({ sender: undefined, text: "Hi" }), message({ reactions: [{}] })],
  ],
  [
    "drafts",
    [{ id: "1", draft: { posts: [{ text: "Hi", embedGallery: { items: [{}] } }] } }],
    [
      { id: "2", draft: { posts: [{ embedGallery: { items: [null] } }] } },
      { id: "3", draft: {} },
    ],
  ],
  ["logs", [{ rev: "1" }, { message: message() }], [{ message: { text: "Hi" } }]],
])("reads the %s that are left", (name, good, bad) => {
  // Every list also gets a null in front, so each row tries an item that is no object.
  expect(dropMalformedItems({ [name]: [null, ...good, ...bad] })).toEqual({ [name]: good });
});

it("reads the account's records without what another client has written badly", () => {
  const type = (name: string) => `app.bsky.actor.defs#${name}`;
  const word = { id: "1", value: "cats", targets: ["tag"] };
  const feed = { id: "1", type: "timeline", value: "following", pinned: true };
  // No list is known for this type, so the record has to come back as it is.
  const other = { $type: type("feedViewPref"), feed: "home" };
  // "dogs" goes for its missing targets and 5 for not being text. The labelers record has no list
  // at all and gets an empty one, so readers can count on an array.
  const records = [
    null,
    { $type: type("mutedWordsPref"), items: [null, { value: "dogs" }, word] },
    { $type: type("savedFeedsPrefV2"), items: [{ type: "feed", value: 5 }, feed] },
    { $type: type("labelersPref") },
    other,
  ];
  expect(readWellFormedPreferences(records)).toEqual([
    { $type: type("mutedWordsPref"), items: [word] },
    { $type: type("savedFeedsPrefV2"), items: [feed] },
    { $type: type("labelersPref"), labelers: [] },
    other,
  ]);
});
