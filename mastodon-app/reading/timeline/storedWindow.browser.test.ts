import { afterEach, expect, it } from "vitest";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { keepWindow, readWindow } from "./storedWindow.ts";

afterEach(() => localStorage.clear());

it("is kept for the next start, unless its posts would fill the storage of the whole client", () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const keep = (length: number) => {
    const entries = Array.from({ length: 12 }, (_, id) =>
      createStatus(`${length}-${id}`, { content: "x".repeat(length) }),
    );
    const place = { entries, minID: undefined, maxID: undefined, showNewer: false, showOlder: true };
    keepWindow("home", "a.example", { place, updatedAt: 1 });
  };
  keep(5000);
  expect(readWindow("home", "a.example")?.place.entries).toHaveLength(12);
  keep(400_000);
  expect(() => localStorage.setItem("words", "x".repeat(1_000_000))).not.toThrow();
});
