/*
 * Checks that a hashtag search asks for the tags that a note with the same word carries. Both
 * tables compare the `#t` filter from createNoteRequest with what extractHashtagsFromContent reads
 * out of a note, so searching and posting have to agree on spellings.
 */
import { expect, test } from "vitest";
import { extractHashtagsFromContent } from "../../services/events/contentTags.ts";
import { createNoteRequest } from "./noteRequest.ts";
import { getSearchSuggestions } from "./searchSuggestions.ts";

test.each(["cafe\u0301", "Ảnh", "\u095b\u093f\u0902\u0926\u0917\u0940"])(
  "whoever types %s finds the notes with that hashtag, whatever the keyboard makes of it",
  (typed) => {
    // Without a hashtag suggestion `asked` stays undefined and the expectation fails, so a lost
    // suggestion is noticed, too.
    const query = getSearchSuggestions(typed, []).find(({ type }) => type === "hashtag");
    const asked = query && createNoteRequest(query)?.subRequest.filter["#t"];
    expect(asked).toEqual(expect.arrayContaining(extractHashtagsFromContent(`#${typed}`)));
  },
);

test.each([
  ["istanbul", "İstanbul"],
  ["İzmir", "izmir"],
  ["\u0627\u064A\u0631\u0627\u0646", "\u0627\u06CC\u0631\u0627\u0646"],
  ["\u06A9\u062A\u0627\u0628\u06CC", "\u0643\u062A\u0627\u0628\u064A"],
])("whoever looks for #%s finds #%s, too: it is the same word from another keyboard", (typed, written) => {
  const request = createNoteRequest({ type: "hashtag", search: typed });
  // The filter may hold further spellings; only a missing one fails.
  expect(request?.subRequest.filter["#t"]).toEqual(
    expect.arrayContaining(extractHashtagsFromContent(`#${written}`)),
  );
});
