/*
 * Checks on mixed text what `countTurns` counts, and that its time doesn't grow quadratically on
 * texts of nothing but signs.
 */
import { expect, it } from "vitest";
import { growsQuadratically } from "../../../../tools/growth.ts";
import { countTurns } from "./longRuns.ts";

it("counts where a text changes its direction, also in one of nothing but signs", () => {
  expect(countTurns("לחם (bread)، 2026. ،، A B ב\u2067", 100)).toBe(4);
  for (const signs of ["،", "\u05b0", "א ", "א!"]) {
    expect(growsQuadratically((size) => countTurns(signs.repeat(size), size))).toBe(false);
  }
});
