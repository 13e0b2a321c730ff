/*
 * Puts files through `unsentFiles` and IndexedDB and checks that they come back whole and go when
 * they should: by id, by age and by writer. The tests steer two things from outside, the `put` of
 * the object stores and the clock from which ids and age limits are made. Both tests use the same
 * database, and each removes what it stored.
 */
import { afterEach, expect, test, vi } from "vitest";
import { unsentFiles } from "./unsentFiles.ts";

const [ANNA, BEN] = ["a".repeat(64), "b".repeat(64)];

afterEach(() => void vi.restoreAllMocks());

test.each([true, false])(
  "a file comes back as it was, where the device keeps files: %s",
  async (keepsFiles) => {
    // Taken before the spy is set: looked up later, it would be the spy calling itself without
    // end.
    const { put } = IDBObjectStore.prototype;
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, value, key) {
      // A `File` is a `Blob`, so the first attempt fails and the bytes are stored instead; their
      // plain object passes.
      if (!keepsFiles && value instanceof Blob) throw new DOMException("No files here", "DataCloneError");
      return put.call(this, value, key);
    });
    const id = unsentFiles.createId(ANNA);
    await unsentFiles.put(id, new File(["rope"], "rope.txt", { type: "text/plain" }));
    const file = await unsentFiles.get(id);
    expect([file?.name, file?.type, await file?.text()]).toEqual(["rope.txt", "text/plain", "rope"]);
    await unsentFiles.delete(id);
    expect(await unsentFiles.get(id)).toBeUndefined();
  },
);

test("files go with their writer, and after four weeks", async () => {
  const start = Date.now();
  // The ids bear a time 29 days back, one day over the limit. While the clock stands there, the
  // limit lies back as well, so neither `put` drops anything.
  const now = vi.spyOn(Date, "now").mockReturnValue(start - 29 * 24 * 60 * 60_000);
  const [old, annas] = [unsentFiles.createId(BEN), unsentFiles.createId(ANNA)];
  for (const id of [old, annas]) await unsentFiles.put(id, new File([], "a.png"));
  now.mockReturnValue(start);
  const recent = unsentFiles.createId(BEN);
  // Storing for Ben drops his old file, but not Anna's.
  await unsentFiles.put(recent, new File([], "b.png"));
  const listNames = () =>
    Promise.all([old, annas, recent].map(async (id) => (await unsentFiles.get(id))?.name));
  expect(await listNames()).toEqual([undefined, "a.png", "b.png"]);
  await unsentFiles.deleteOld();
  expect(await listNames()).toEqual([undefined, undefined, "b.png"]);
  await unsentFiles.deleteOf(BEN);
  expect(await listNames()).toEqual([undefined, undefined, undefined]);
});
