/*
 * Checks createFilterRequest with an editor's input, the filter as the editor first saw it and a
 * fixed time, and compares the expiry or the keyword changes that come out. The later cases add
 * what the server holds by now and the keywords of a failed try, to show that a repeated save
 * doubles nothing and a late one doesn't undo changes made elsewhere.
 */
import { expect, test } from "vitest";
import { createFilterRequest, type Filter, type FilterInput } from "./filterRequest.ts";

/**
 * A fixed time makes the expected seconds exact: 13:30 is 90 minutes later, so 5400, and 11:59 is
 * a minute earlier, so -60.
 */
const NOW = Date.parse("2026-05-01T12:00:00Z");
const INPUT: FilterInput = {
  title: "Sport",
  context: ["home"],
  expiry: "0",
  filterAction: "warn",
  rows: [],
  removedIds: [],
};
const filter = (more: Partial<Filter>) => ({ id: "1", keywords: [], ...more }) as unknown as Filter;

// "0" turns into the number 0, which is falsy and becomes null, also for a filter that had an end.
// Only "" looks at expiresAt and counts what is left of it.
test.each([
  ["a new filter without end", "0", undefined, null],
  ["a new one for an hour", "3600", undefined, 3600],
  ["kept, with 90 minutes left", "", filter({ expiresAt: "2026-05-01T13:30:00Z" }), 5400],
  ["kept, without end", "", filter({ expiresAt: null }), null],
  ["kept, though it has ended: it stays ended", "", filter({ expiresAt: "2026-05-01T11:59:00Z" }), -60],
  ["no end any more", "0", filter({ expiresAt: "2026-05-01T13:30:00Z" }), null],
])("the expiry of %s", (_name, expiry, existing, expected) => {
  expect(createFilterRequest({ ...INPUT, expiry }, existing, NOW).expiresIn).toBe(expected);
});

const ROWS = [
  { key: "a", id: "7", keyword: "goal", wholeWord: true },
  { key: "b", keyword: "derby", wholeWord: false },
  { key: "c", keyword: "cup", wholeWord: true },
];

test("removed keywords are named", () => {
  // Without present each id counts as still there, so 7 keeps its id and 8 is sent for removal
  // although the filter lists neither.
  const request = createFilterRequest({ ...INPUT, rows: ROWS, removedIds: ["8"] }, filter({}), NOW);
  expect(request.keywordsAttributes).toEqual([
    { id: "7", keyword: "goal", wholeWord: true },
    { keyword: "derby", wholeWord: false },
    { keyword: "cup", wholeWord: true },
    { id: "8", _destroy: true },
  ]);
});

test("after a lost answer nothing is added or removed twice, and what was corrected since is corrected", () => {
  const present = filter({
    keywords: [
      { id: "7", keyword: "goal", wholeWord: true },
      { id: "9", keyword: "derby", wholeWord: false },
      { id: "10", keyword: "cpu", wholeWord: true },
    ],
  });
  // Here the earlier try did reach the server: 8 is gone, and derby and cpu were saved as 9 and
  // 10. So 8 is left out, derby takes over id 9, and 10 is removed because cpu was tried but
  // stands in no row now. Its correction, cup, goes out as new, and goal is unchanged and not
  // sent.
  const again = { rows: ROWS, removedIds: ["8"], present, tried: ["derby", "cpu"] };
  const request = createFilterRequest({ ...INPUT, ...again }, present, NOW);
  expect(request.keywordsAttributes).toEqual([
    { id: "9", keyword: "derby", wholeWord: false },
    { keyword: "cup", wholeWord: true },
    { id: "10", _destroy: true },
  ]);
});

test("a keyword that was removed by mistake and typed again stays", () => {
  const goal = { id: "7", keyword: "goal", wholeWord: true };
  const seen = filter({ keywords: [goal] });
  // The new row has no id, but its text matches keyword 7, which no row claims, so it takes that
  // id. The removal of 7 is then dropped, as the two would contradict each other.
  const input = {
    ...INPUT,
    rows: [{ ...goal, id: undefined, key: "new" }],
    removedIds: ["7"],
    present: seen,
  };
  expect(createFilterRequest(input, seen, NOW).keywordsAttributes).toEqual([goal]);
});

test("what was changed elsewhere meanwhile stays, also a keyword that was removed there", () => {
  const goal = { id: "7", keyword: "goal", wholeWord: true };
  const seen = filter({ title: "Sport", context: ["home"], filterAction: "warn", keywords: [goal] });
  const present = filter({ title: "Ball games", context: ["home"], filterAction: "warn", keywords: [] });
  // Only filterAction differs from what was seen, so the title comes from present. The goal row
  // equals the seen one and is not sent, otherwise it would be created again.
  const input = { ...INPUT, filterAction: "hide", rows: [{ ...goal, key: "a" }], present };
  expect(createFilterRequest(input, seen, NOW)).toMatchObject({
    title: "Ball games",
    filterAction: "hide",
    keywordsAttributes: [],
  });
});
