/*
 * Checks which player addresses in a card's HTML may be embedded, and where the id in a film's
 * address ends.
 */
import { expect, test } from "vitest";
import { getEmbedAddress } from "./getEmbedAddress.ts";
import { getYouTubeID } from "./getYouTubeID.ts";

test.each([
  ["a player of another site", "https://video.example/embed/1", true],
  ["one without encryption", "http://video.example/embed/1", false],
  ["a script", "javascript:alert(1)", false],
])("%s can be embedded: %s", (_what, address, isShown) => {
  // The tag is written in capitals because the search for it must ignore case.
  expect(getEmbedAddress(`<IFRAME src="${address}"></IFRAME>`) !== undefined).toBe(isShown);
});

test("the id of a film ends where the address goes on", () => {
  expect(getYouTubeID("https://www.youtube.com/watch?v=a_B-c1#t=30")).toBe("a_B-c1");
  expect(getYouTubeID("https://www.youtube.com/@somebody")).toBeUndefined();
});
