/*
 * Checks word search over a year's posts by building small sets of them, indexing them through
 * YearIndex.create and comparing the ids that come back, order included.
 */
import { expect, it } from "vitest";
import { createStatus } from "../../core/state/testStatuses.ts";
import type { YearPost } from "./yearArchive.ts";
import { YearIndex } from "./yearIndex.ts";

const createPost = (id: string, more: object) => ({ ...createStatus(id), ...more }) as unknown as YearPost;

it("finds words in all that belongs to a post, those in its text first, and boosts by what they boost", async () => {
  const posts = [
    createPost("picture", {
      content: "",
      mediaAttachments: [{ id: "m", description: "A lighthouse at dusk" }],
    }),
    createPost("text", { content: "<p><b>Light</b>house keepers</p>" }),
    createPost("boost", { content: "", reblog: createPost("other", { content: "<p>Lighthouses</p>" }) }),
    createPost("none", { content: "<p>Tea</p>" }),
  ];
  const index = await YearIndex.create(posts, new AbortController().signal);
  const find = (query: string) => index?.search(query).map(({ id }) => id);
  // "text" and "boost" match in the content field and so precede "picture", which matches in its
  // description alone, although it was put in first.
  expect(find("lighth")).toEqual(["text", "boost", "picture"]);
  // Words are found by their beginnings only, and the bold tag inside "Lighthouse" must not make
  // "house" a word of its own.
  expect(find("house")).toEqual([]);
});

it.each([
  ["昨日は東京へ行った", "東京"],
  ["ガラスの街", "街"],
  ["今天我们去北京大学", "北京"],
  ["Işıl is in İZMİR, ISPARTA", "ışıl izmir ısparta"],
  ["See example.com for Müller's 12345 cafés", "com muller cafe 12345"],
])("finds in “%s” the words “%s”", async (content, query) => {
  // The second post shares no word with the queries, so an index that matched everything would
  // fail.
  const posts = [
    createPost("1", { content: `<p>${content}</p>` }),
    createPost("2", { content: "<p>他の話</p>" }),
  ];
  const index = await YearIndex.create(posts, new AbortController().signal);
  expect(index?.search(query).map(({ id }) => id)).toEqual(["1"]);
});
