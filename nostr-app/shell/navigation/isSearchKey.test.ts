import { expect, test } from "vitest";
import { isSearchKey } from "./isSearchKey.ts";

test.each([
  ["k", "KeyK", true],
  ["K", "KeyK", true],
  ["л", "KeyK", true],
  ["ن", "KeyK", true],
  // Keyboards that have the letter elsewhere.
  ["k", "KeyV", true],
  ["t", "KeyK", false],
  ["д", "KeyL", false],
])("'%s' on %s leads to the search: %s", (key, code, leads) => {
  expect(isSearchKey({ key, code, ctrlKey: false, metaKey: true })).toBe(leads);
  expect(isSearchKey({ key, code, ctrlKey: false, metaKey: false })).toBe(false);
});
