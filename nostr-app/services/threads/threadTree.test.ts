/*
 * Files one long chain of replies into a fresh tree at growing lengths, and expects the time not
 * to grow with the square of the length.
 */
import { expect, test } from "vitest";
import { growsQuadratically } from "../../../tools/growth.ts";
import { createThreadTree } from "./threadTree.ts";

test("a talk in which each answers the last is filed as fast for each answer when it is long", () => {
  const isSlow = growsQuadratically((length) => {
    const tree = createThreadTree();
    tree.file(
      Array.from({ length: length / 50 }, (_, place) => [`${place + 1}`, `${place}`]),
      [],
    );
  });
  expect(isSlow).toBe(false);
});
