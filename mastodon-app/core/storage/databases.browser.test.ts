import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { states } from "../state/states.ts";
import { createKeyValueStore, db } from "./databases.ts";

beforeEach(() => db.drafts.clear());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it("keeps drafts with their pictures, also straight from the store of the page", async () => {
  const fileData = new Uint8Array([1, 2, 3]).buffer;
  const file = new File(["abc"], "a.txt");
  states.showCompose = { draftStatus: { status: "Hi", mediaAttachments: [{ fileData, file }] } };
  await db.drafts.set("1@a.example#x", {
    draftStatus: states.showCompose.draftStatus,
    at: new Date(5),
    poll: null,
  });
  states.showCompose = false;
  const draft = await db.drafts.get("1@a.example#x");
  expect(draft).toEqual({
    draftStatus: { status: "Hi", mediaAttachments: [{ fileData, file: expect.any(File) }] },
    at: new Date(5),
    poll: null,
  });
});

it("lists and reads several at once, in order", async () => {
  await Promise.all(["b", "a", "c"].map((key) => db.drafts.set(key, `value ${key}`)));
  expect(await db.drafts.keys()).toEqual(["a", "b", "c"]);
  await db.drafts.del("b");
  await db.drafts.del("missing");
  expect(await db.drafts.getMany(["c", "b", "a"])).toEqual(["value c", undefined, "value a"]);
  await db.drafts.delMany(["a", "c"]);
  expect(await db.drafts.keys()).toEqual([]);
});

it("says so when something can't be kept, or when no answer comes", async () => {
  await expect(db.draftFiles.set("a", { run: () => {} })).rejects.toThrow();
  expect(await db.draftFiles.keys()).toEqual([]);
  vi.useFakeTimers();
  vi.spyOn(indexedDB, "open").mockReturnValue({} as IDBOpenDBRequest);
  const answer = expect(createKeyValueStore("silent", "store").get("a")).rejects.toThrow("doesn't answer");
  await vi.advanceTimersByTimeAsync(10_000);
  await answer;
});

it("has no transaction open while the page is left, and reads on when its user comes back", async () => {
  await db.drafts.set("a", 1);
  const { get } = IDBObjectStore.prototype;
  const left = new Promise<IDBTransaction>((resolve) => {
    vi.spyOn(IDBObjectStore.prototype, "get").mockImplementationOnce(function (this: IDBObjectStore, key) {
      const request = get.call(this, key);
      dispatchEvent(new Event("pagehide"));
      resolve(this.transaction);
      return request;
    });
  });
  const reading = db.drafts.get("a");
  const transaction = await left;
  expect(() => transaction.abort()).toThrow("finished");
  dispatchEvent(new Event("pageshow"));
  expect(await reading).toBe(1);
});

it("keeps for the next page what is written while this one is left, though the database takes nothing more", async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, "put").mockReturnValue({} as IDBRequest<IDBValidKey>);
  const writing = [db.drafts.set("a", { status: "Hello" })];
  dispatchEvent(new Event("pagehide"));
  for (const status of ["Dear all", "Dear all!"]) writing.push(db.drafts.set("b", { status }));
  await Promise.all(writing);
  put.mockRestore();
  dispatchEvent(new Event("pageshow"));
  expect(await db.drafts.getMany(["a", "b"])).toEqual([{ status: "Hello" }, { status: "Dear all!" }]);
  await db.drafts.del("a");
  expect(await db.drafts.keys()).toEqual(["b"]);
});

it("after Back leaves alone what another page has made of a draft whose writing was cut off", async () => {
  const { put } = IDBObjectStore.prototype;
  const begun = new Promise<void>((resolve) => {
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementationOnce(function (
      this: IDBObjectStore,
      ...entry
    ) {
      // Before it is committed
      queueMicrotask(resolve);
      vi.spyOn(this.transaction, "commit").mockReturnValue();
      return put.apply(this, entry);
    });
  });
  const writing = db.drafts.set("a", { status: "Low" });
  await begun;
  dispatchEvent(new Event("pagehide"));
  const newer = { status: "Low tide" };
  await createKeyValueStore("drafts-db", "drafts-store").set("a", newer);
  localStorage.removeItem("lastDrafts");
  dispatchEvent(new Event("pageshow"));
  await writing;
  expect(await db.drafts.get("a")).toEqual(newer);
});

it("has what the database refuses: the newest words, and what was deleted", async () => {
  await Promise.all(["a", "b"].map((key) => db.drafts.set(key, { status: "Hi", updatedAt: 1 })));
  for (const method of ["put", "delete"] as const)
    vi.spyOn(IDBObjectStore.prototype, method).mockImplementation(() => {
      throw new DOMException("No room", "QuotaExceededError");
    });
  await expect(db.drafts.set("a", { status: "Hi all", updatedAt: 2 })).rejects.toThrow("No room");
  await expect(db.drafts.del("b")).rejects.toThrow("No room");
  expect(await db.drafts.keys()).toEqual(["a"]);
  expect(await db.drafts.getMany(["a", "b"])).toEqual([{ status: "Hi all", updatedAt: 2 }, undefined]);
  vi.restoreAllMocks();
  await db.drafts.set("a", { status: "Hi all of you", updatedAt: 3 });
  expect(await db.drafts.get("a")).toEqual({ status: "Hi all of you", updatedAt: 3 });
});
