import { expect, test } from "vitest";
import { extractHashtagsFromContent } from "../../services/events/contentTags.ts";
import { createNoteRequest } from "./noteRequest.ts";
import { getSearchSuggestions } from "./searchSuggestions.ts";

test.each(["cafe\u0301", "Ảnh", "\u095b\u093f\u0902\u0926\u0917\u0940"])(
  "whoever types %s finds the notes with that hashtag, whatever the keyboard makes of it",
  (typed) => {
    const query = getSearchSuggestions(typed, []).find(({ type }) => type === "hashtag");
    const asked = query && createNoteRequest(query)?.subRequest.filter["#t"];
    expect(asked).toEqual(expect.arrayContaining(extractHashtagsFromContent(`#${typed}`)));
  },
);
