import { expect, test } from "vitest";
import { growsQuadratically } from "../../../tools/growth.ts";
import { holdsPassage } from "./holdsPassage.ts";

const event = {
  content:
    "I do **not** lend\nmy [long ladder](https://vane.example/7) to anybody.\n\n1. Ask first\n2. 屋根の上",
  tags: [["title", "On ladders"]],
};

test.each([
  ["I do not lend my long ladder", true],
  ["On ladders\nAsk first\n屋根", true],
  ["I do lend my long ladder", false],
  ["Send me your key", false],
])("%j stands in the article: %s", (passage, isThere) => {
  expect(holdsPassage(event, passage)).toBe(isThere);
});

test("a poem of hundreds of lines stands in its article", () => {
  const poem = Array.from({ length: 450 }, (_, place) => `The ${place}th time the vane turned`).join("\n");
  expect(holdsPassage({ content: `# The vane\n\n${poem}\n\nEnd`, tags: [] }, poem)).toBe(true);
  expect(holdsPassage({ content: poem, tags: [] }, `${poem}!\nnever`)).toBe(false);
});

test.each<[string, (size: number) => [content: string, passage: string]]>([
  ["links without an end", (size) => ["[a](".repeat(size / 4), "ladder"]],
  ["letters", (size) => ["a".repeat(size), `${"a".repeat(size / 4)}b${"a".repeat(size / 4)}`]],
  [
    "lines",
    (size) => {
      const lines = Array.from({ length: size / 20 }, (_, place) => "a".repeat(place % 50) + place);
      return ["a".repeat(size) + lines.toReversed().join("\n"), lines.join("\n")];
    },
  ],
])("a stranger's %s take no longer for each character when there are many", (_, write) => {
  const isSlow = growsQuadratically((size) => {
    const [content, passage] = write(size);
    return holdsPassage({ content, tags: [] }, passage);
  });
  expect(isSlow).toBe(false);
});
