import { expect, test } from "vitest";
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
