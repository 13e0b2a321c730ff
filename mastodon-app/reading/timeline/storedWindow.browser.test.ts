/*
 * Writes windows of twelve posts with ever longer texts to the storage, reads them back and checks
 * how much was kept.
 */
import { afterEach, expect, it } from "vitest";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { getEntryKey } from "./grouping.ts";
import { keepWindow, readWindow } from "./storedWindow.ts";

afterEach(() => localStorage.clear());

it("is kept for the next start, unless its posts would fill the storage of the whole client", () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const keep = (length: number) => {
    // Each length gets its own instance: posts are looked up by instance and id, and shorter ones
    // from an earlier round would replace these.
    const instance = `${length}.example`;
    const entries = Array.from({ length: 12 }, (_, index) =>
      createStatus(String(12 - index), {
        content: "x".repeat(length),
        createdAt: new Date(1e12 - index).toISOString(),
      }),
    );
    const place = { entries, minID: "12", maxID: "1", showNewer: false, showOlder: false };
    keepWindow("home", instance, {
      place,
      updatedAt: Date.now(),
      scrollAnchor: { itemId: `${instance}/5`, offset: 0 },
    });
    const kept = readWindow("home", instance)?.place;
    return kept && { ...kept, entries: kept.entries.map(getEntryKey) };
  };
  // Twelve times 5,000 characters stay far below the limit of 1,000,000, so nothing is cut.
  expect(keep(5000)?.entries).toHaveLength(12);
  // The post that was read is there, and from it both ways lead on.
  expect(keep(400_000)).toEqual({
    entries: ["5", "4"],
    minID: "5",
    maxID: "4",
    showNewer: true,
    showOlder: true,
  });
  expect(() => localStorage.setItem("words", "x".repeat(1_000_000))).not.toThrow();
  // One post alone is over the limit, so no entry fits and the stored window is deleted.
  expect(keep(1_100_000)).toBeUndefined();
});
