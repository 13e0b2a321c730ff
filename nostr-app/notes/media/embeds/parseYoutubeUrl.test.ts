/*
 * Runs parseYoutubeUrl over a table of addresses and compares the whole result, so isShort is
 * checked in each row too; a row that leaves it out expects false.
 */
import { expect, test } from "vitest";
import { parseYoutubeUrl } from "./parseYoutubeUrl.ts";

test.for<[url: string, videoId: string | undefined, isShort?: boolean]>([
  ["https://www.youtube.com/watch?v=wires_440-z&t=3", "wires_440-z"],
  ["https://m.youtube.com/watch?t=3&v=wires&rv=stairs", "wires"],
  ["https://youtu.be/wires/?si=abc", "wires"],
  ["https://youtube.com/embed/wires#t", "wires"],
  ["https://youtube.com/shorts/stairs/", "stairs", true],
  ["https://youtube.com/live/wires", "wires"],
  ["https://YOUTUBE.com/watch?v=wires", undefined],
  ["https://youtube.com/watch?list=all", undefined],
])("%s leads to %s", ([url, videoId, isShort = false]) => {
  expect(parseYoutubeUrl(url)).toEqual({ videoId, isShort });
});
