/*
 * Checks how mailbox relays are merged and how a user's changes are carried over to a newer list.
 * Lists are written as short strings that read turns into relays, so a case fits on a line or a
 * few. Order matters in the comparisons, because toEqual compares arrays by position.
 */
import { expect, test } from "vitest";
import { applyMailboxChanges, type MailboxRelay, mergeMailboxRelays } from "./mailboxRelays.ts";

const SCOPES = { r: "read", w: "write", b: "both" } as const;

/** "a:r b:b" stands for a relay to read from and one for both. */
const read = (text: string): MailboxRelay[] =>
  text.split(" ").flatMap((entry) => {
    // Splitting an empty text gives one empty entry, which has no url and is dropped. That is how
    // "" stands for an empty list in the cases below.
    const [url, mark] = entry.split(":");
    return url && (mark === "r" || mark === "w" || mark === "b") ? [{ url, scope: SCOPES[mark] }] : [];
  });

test.each([
  ["a:r b:b a:w", "a:b b:b"],
  ["a:r a:r b:w b:b", "a:r b:b"],
])("%s is %s", (relays, merged) => {
  // In the first case a is named for reading and for writing, so it becomes "both" and keeps its
  // first place. The second shows that a repeated scope stays as it is.
  expect(mergeMailboxRelays(read(relays))).toEqual(read(merged));
});

test.each([
  { name: "nothing newer", newest: "a:b b:r", shown: "a:b b:r", wanted: "b:w c:b", result: "b:w c:b" },
  {
    name: "another device's relay stays",
    newest: "a:b x:r",
    shown: "a:b",
    wanted: "a:b c:b",
    result: "a:b c:b x:r",
  },
  { name: "what it removed stays away", newest: "b:b", shown: "a:b b:b", wanted: "a:r b:r", result: "b:r" },
  {
    name: "its scope stays unless changed here",
    newest: "a:r b:r",
    shown: "a:b b:b",
    wanted: "a:b b:w",
    result: "a:r b:w",
  },
  { name: "no list was found at first", newest: "a:b b:r", shown: "", wanted: "c:b", result: "c:b a:b b:r" },
  { name: "all removed", newest: "a:b", shown: "a:b", wanted: "", result: "" },
])("$name", ({ newest, shown, wanted, result }) => {
  // Take the case where the scope stays: a is "both" in shown and wanted, so the newest "read"
  // holds, while b went from "both" to "write" here, which beats the newest "read".
  expect(applyMailboxChanges(read(newest), read(shown), read(wanted))).toEqual(read(result));
});
