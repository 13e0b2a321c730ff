/*
 * Checks how typed rows become emoji or an error. Each case gives its rows as pairs of shortcode
 * and address, and expects either the emoji or a pattern for the message.
 */
import { expect, test } from "vitest";
import { createEmojiRow, readEmojiRows } from "./emojiRows.ts";

/**
 * Hides the global URL class within this module.
 */
const URL = "https://m.example/a.png";

// In the second case " :" is trimmed and loses its colon, and the blank address becomes empty, so
// that row is left out like the first.
test.each([
  { name: "colons around a shortcode go", rows: [[" :wave: ", ` ${URL} `]], emojis: [["wave", URL]] },
  {
    name: "empty rows are left out",
    rows: [
      ["", ""],
      [" :", " "],
      ["a-b_1", URL],
    ],
    emojis: [["a-b_1", URL]],
  },
  { name: "a blank within", rows: [["big wave", URL]], error: /letters, numbers/ },
  { name: "letters that tags can't have", rows: [["é", URL]], error: /letters, numbers/ },
  { name: "a picture without a shortcode", rows: [["", URL]], error: /Shortcode is required/ },
  { name: "a shortcode without a picture", rows: [["wave", ""]], error: /URL is required/ },
  { name: "a picture that is a script", rows: [["wave", "javascript:alert(1)"]], error: /Invalid/ },
  {
    name: "one shortcode for two pictures",
    rows: [
      ["a", URL],
      ["a", `${URL}2`],
    ],
    error: /Duplicate shortcode: a/,
  },
])("$name", ({ rows, emojis, error }) => {
  const read = readEmojiRows(rows.map(([shortcode = "", url = ""]) => createEmojiRow({ shortcode, url })));
  // An error case compares only the message, though the result holds emoji too.
  if (error) expect(read.error).toMatch(error);
  else expect(read).toEqual({ emojis: emojis?.map(([shortcode, url]) => ({ shortcode, url })) });
});
