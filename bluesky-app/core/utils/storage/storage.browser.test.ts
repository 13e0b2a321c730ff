import { expect, onTestFinished, test, vi } from "vitest";
import { ImageLoader, KVIndexedDB, keepUnsentFile, readFileAsDataUrl, readUnsentFile } from "../../utils.ts";

const PIXEL = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";

test("blobs and plain data are kept by key", async () => {
  const store = new KVIndexedDB("test-blobs", "blobs");
  expect([await store.has("a"), await store.get("a"), await store.delete("a")]).toEqual([
    false,
    undefined,
    undefined,
  ]);
  expect(await store.put("a", new Blob(["text"]))).toBe("a");
  await store.put("none", undefined);
  const again = new KVIndexedDB("test-blobs", "blobs");
  expect(await (await again.get<Blob>("a"))?.text()).toBe("text");
  expect(await again.has("none")).toBe(true);
  await again.delete("a");
  expect(await store.has("a")).toBe(false);
  await expect(store.put("b", () => {})).rejects.toThrow("could not be cloned");
});

test("a value whose transaction is undone after the request succeeded was not stored", async () => {
  const store = new KVIndexedDB("test-full-disk", "blobs");
  await store.put("a", 1);
  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementationOnce(function (this: IDBObjectStore, ...args) {
    const request = put.apply(this, args);
    request.addEventListener("success", () => this.transaction.abort());
    return request;
  });
  await expect(store.put("a", 2)).rejects.toBeDefined();
  expect(await store.get("a")).toBe(1);
});

test("a database that the platform has closed is opened again", async () => {
  const openings = vi.spyOn(IDBFactory.prototype, "open");
  const store = new KVIndexedDB("test-closed", "blobs");
  await store.put("a", 1);
  const request: IDBOpenDBRequest = openings.mock.results[0]?.value;
  request.result.close();
  request.result.dispatchEvent(new Event("close"));
  expect(await store.get("a")).toBe(1);
  openings.mockRestore();
});

test("a page that is left has no transaction open, and writes again when its user comes back, however late", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const store = new KVIndexedDB("test-left", "blobs");
  const { put } = IDBObjectStore.prototype;
  const left = new Promise<IDBTransaction>((resolve) => {
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementationOnce(function (
      this: IDBObjectStore,
      ...args
    ) {
      const request = put.apply(this, args);
      window.dispatchEvent(new Event("pagehide"));
      resolve(this.transaction);
      return request;
    });
  });
  const writing = store.put("a", 1);
  const transaction = await left;
  expect(() => transaction.abort()).toThrow("finished");
  vi.advanceTimersByTime(3_600_000);
  window.dispatchEvent(new Event("pageshow"));
  expect(await writing).toBe("a");
  expect(await store.get("a")).toBe(1);
});

test("unsent files are kept also where the device stores bytes only", async () => {
  vi.restoreAllMocks();
  const { put } = IDBObjectStore.prototype;
  const putting = vi.spyOn(IDBObjectStore.prototype, "put");
  putting.mockImplementation(function (this: IDBObjectStore, ...args) {
    if (args[0] instanceof Blob) throw new DOMException("Error preparing Blob/File data", "UnknownError");
    return put.apply(this, args);
  });
  const path = await keepUnsentFile(new File(["text"], "a.txt", { type: "text/plain" }));
  putting.mockRestore();
  const kept = await readUnsentFile<File>(path);
  expect([kept?.name, kept?.type, await kept?.text()]).toEqual(["a.txt", "text/plain", "text"]);
  const picture = await keepUnsentFile(PIXEL);
  expect(await readUnsentFile(picture)).toBe(PIXEL);
});

test("a file that Safari refuses to read while the page is left is shown and kept after Back", async () => {
  const leave = () => {
    window.dispatchEvent(new Event("pagehide"));
    setTimeout(() => window.dispatchEvent(new Event("pageshow")));
  };
  const file = new File(["hi"], "a.txt", { type: "text/plain" });
  vi.spyOn(FileReader.prototype, "readAsDataURL").mockImplementationOnce(function (this: FileReader) {
    leave();
    this.dispatchEvent(new ProgressEvent("error"));
  });
  expect(await readFileAsDataUrl(file)).toBe("data:text/plain;base64,aGk=");

  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementationOnce(() => {
    throw new DOMException("Error preparing Blob/File data", "UnknownError");
  });
  vi.spyOn(file, "arrayBuffer").mockImplementationOnce(async () => {
    leave();
    throw new DOMException("The I/O read operation failed.", "NotReadableError");
  });
  const kept = await readUnsentFile<File>(await keepUnsentFile(file));
  expect(await kept?.text()).toBe("hi");
});

test("images are loaded once, and a failure is remembered", async () => {
  const loader = new ImageLoader();
  const first = loader.load(PIXEL);
  expect(loader.load(PIXEL)).toBe(first);
  await first;
  expect([loader.isLoaded(PIXEL), loader.hasFailed(PIXEL)]).toEqual([true, false]);
  const broken = "data:image/gif;base64,AAAA";
  await expect(loader.load(broken)).rejects.toThrow(`Image failed to load: ${broken}`);
  await expect(loader.load(broken)).rejects.toThrow(`Image previously failed to load: ${broken}`);
  const other = `${PIXEL}#other`;
  const aborted = loader.load(other);
  loader.abort();
  await expect(aborted).rejects.toThrow("Image load aborted");
  await loader.load(other);
  expect(loader.isLoaded(other)).toBe(true);
});

test("a file becomes a data address", async () => {
  expect(await readFileAsDataUrl(new Blob(["hi"], { type: "text/plain" }))).toBe(
    "data:text/plain;base64,aGk=",
  );
});
