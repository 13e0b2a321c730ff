/*
 * Checks how groupContentNodes splits a mixed list of nodes into text bubbles and blocks.
 */
import { expect, test } from "vitest";
import { groupContentNodes } from "./contentSegments.ts";

test("blocks cut the text into bubbles without the space around them", () => {
  const image = { type: "images" as const, data: ["https://a.example/1.png"] };
  const segments = groupContentNodes([
    { type: "text", data: "  before\n" },
    image,
    { type: "text", data: "\n " },
    { type: "invoice", data: "lnbc1" },
    { type: "text", data: " after " },
    { type: "mention", data: "nostr:npub1" },
    { type: "text", data: "  " },
  ]);
  // The "\n " between the two blocks leaves no bubble. The last run loses its empty end, but
  // "after " keeps its space, since that is no longer at an edge of the run.
  expect(segments).toEqual([
    { kind: "text", nodes: [{ type: "text", data: "before" }] },
    { kind: "block", node: image },
    { kind: "block", node: { type: "invoice", data: "lnbc1" } },
    {
      kind: "text",
      nodes: [
        { type: "text", data: "after " },
        { type: "mention", data: "nostr:npub1" },
      ],
    },
  ]);
});
