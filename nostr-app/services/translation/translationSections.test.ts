/*
 * Checks the format in which named texts travel together, each between two equal lines with its
 * name. Blank texts are left out and outer whitespace is trimmed.
 */
import { expect, test } from "vitest";
import { packTranslationSections, unpackTranslationSections } from "./translationSections.ts";

test("texts travel as one and come back as they were", () => {
  const packed = packTranslationSections([
    ["title", "Hi"],
    ["summary", "  "],
    ["content", " Body\n\n=== x ===\n "],
  ]);
  expect(packed).toBe(
    "=== title ===\nHi\n=== title ===\n\n=== content ===\nBody\n\n=== x ===\n=== content ===",
  );
  expect(unpackTranslationSections(packed)).toEqual({ title: "Hi", content: "Body\n\n=== x ===" });
});

test("a section that the service has spoilt is left out", () => {
  // The closing mark of "title" came back translated, so nothing closes "Hola".
  const text = "Sure!\n=== title ===\nHola\n=== título ===\n\n=== content ===\nuno\n=== content ===";
  expect(unpackTranslationSections(text)).toEqual({ content: "uno" });
});
