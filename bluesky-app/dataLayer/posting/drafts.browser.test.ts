/*
 * Checks how composer snapshots become drafts and how the files named in them are kept on the
 * device. The first group builds drafts from snapshots and reads types out of video paths, without
 * storing files. The second runs DraftMediaStore against the browser's IndexedDB and blob
 * addresses, with a fresh database for each test. Some of its tests replace IDBObjectStore's put
 * to bring about storage failures.
 */
import { beforeEach, describe, expect, it, test, vi } from "vitest";
import { getLocalRefsFromDraft } from "../../core/dataHelpers.ts";
import { connect, faultOf } from "../../network/api/testKit.ts";
import {
  buildDraftFromComposerSnapshot,
  type ComposerPostSnapshot,
  DraftMediaStore,
  getDraftDeviceId,
} from "./drafts.ts";

/**
 * The name is also the content, so a test can tell from the bytes which file it got back.
 */
const image = (name: string) => ({ file: new Blob([name], { type: "image/png" }) });
/**
 * The default text has white space at both ends, to show that building a draft doesn't trim it.
 */
const post = (input: Partial<ComposerPostSnapshot> = {}): ComposerPostSnapshot => ({
  postText: " As typed \n",
  images: [],
  video: null,
  gif: null,
  external: null,
  quotedRecord: null,
  labels: null,
  unrestoredImages: null,
  unrestoredVideo: null,
  ...input,
});
const build = (posts: ComposerPostSnapshot[], gates = {}) =>
  buildDraftFromComposerSnapshot({ posts, threadgateAllow: null, postgateEmbeddingRules: null, ...gates });

const item = (path: string) => ({
  $type: "app.bsky.draft.defs#draftEmbedImage" as const,
  localRef: { path },
});

describe("a draft", () => {
  it("names its files in order and is a record that the server takes", async () => {
    // This type is not among the known video types, so the path expected below falls back to
    // video/mp4 and the ending mp4.
    const video = { file: new Blob(["v"], { type: "video/x-matroska" }), alt: "Clip" };
    const { draft, media } = build(
      [
        post({ images: [{ ...image("a"), alt: "A", localRefPath: "image:kept" }, image("b")], video }),
        post({
          external: { url: "https://example.com/" },
          quotedRecord: {
            uri: "at://did:plc:ana2222222222222222222222/app.bsky.feed.post/3k2a",
            cid: "bafyreidfayvfuwqa7qlnopdjiqrxzs6blmoeu4rujcjtnci5beludirz2a",
          },
        }),
      ],
      { threadgateAllow: [], postgateEmbeddingRules: [] },
    );
    expect(media.map(({ path }) => path)).toEqual(getLocalRefsFromDraft(draft));
    // A random UUID has 36 characters and becomes a star; image:kept has none and must come
    // through as it was given.
    expect(media.map(({ path }) => path.replace(/[\da-f-]{36}/, "*"))).toEqual([
      "image:kept",
      "image:*",
      "video:video/mp4:*.mp4",
    ]);
    // An empty allow list has to survive in the draft, whereas an empty list of embedding rules is
    // left out.
    expect(draft).toMatchObject({ deviceId: getDraftDeviceId(), threadgateAllow: [] });
    expect(draft).not.toHaveProperty("postgateEmbeddingRules");
    expect(draft.posts[0]?.text).toBe(" As typed \n");
    const { api, sent } = connect();
    await api.createDraft(draft);
    // One null means that exactly one request was sent and no fault was found in it.
    expect(sent.map(faultOf)).toEqual([null]);
  });

  it("keeps the images that this device could not read, behind its own", () => {
    const unrestoredImages = [item("image:x"), item("image:y")];
    // Gives the number of files to store and the paths in the draft. Unrestored images count only
    // among the paths: one own image and two unrestored ones give 1 and three paths.
    const pathsOf = (images: ReturnType<typeof image>[]) => {
      const { draft, media } = build([post({ images, unrestoredImages })]);
      return [media.length, getLocalRefsFromDraft(draft).map((path) => path.replace(/:.{36}/, ":*"))];
    };
    expect(pathsOf([])).toEqual([0, ["image:x", "image:y"]]);
    expect(pathsOf([image("a")])).toEqual([1, ["image:*", "image:x", "image:y"]]);
    // Other clients put more into a gallery than this one does.
    expect(pathsOf([image("a"), image("b"), image("c")])).toEqual([
      3,
      ["image:*", "image:*", "image:*", "image:x", "image:y"],
    ]);
  });

  // The last two rows fall back to MP4: one path has no third part, the other names a type that
  // isn't a known video type.
  test.each([
    ["video:image/gif:1.gif", "image/gif", "gif"],
    ["video:video/quicktime:1.mov", "video/quicktime", "mov"],
    ["video:1", "video/mp4", "mp4"],
    ["video:text/html:1", "video/mp4", "mp4"],
  ])("with the video %s has a file of type %s", (path, type, extension) => {
    expect(DraftMediaStore.parseVideoMimeType(path)).toBe(type);
    expect(DraftMediaStore.parseVideoExtension(path)).toBe(extension);
  });
});

describe("the files of drafts", () => {
  let store: DraftMediaStore;
  let databaseName: string;
  beforeEach(() => {
    databaseName = `drafts-${crypto.randomUUID()}`;
    store = new DraftMediaStore(databaseName);
  });

  it("are there after a reload, images with an address that shows them", async () => {
    await store.save("image:a", image("a").file);
    await store.save("video:b", "data:video/mp4;base64,AAAA");
    // A second store on the same database starts with an empty table, as after a reload, so its
    // entries must come from the database.
    const reloaded = new DraftMediaStore(databaseName);
    await reloaded.load(["image:a", "video:b", "image:gone", "image:a"]);
    const media = reloaded.$media.get();
    expect(media).toEqual({
      "image:a": { url: expect.stringContaining("blob:") },
      "video:b": { url: null },
      "image:gone": null,
    });
    expect(await (await fetch(media["image:a"]?.url ?? "")).text()).toBe("a");
    expect((await reloaded.readBlob("video:b"))?.type).toBe("video/mp4");
  });

  it("let go of their address when they are deleted", async () => {
    await store.save("image:a", image("a").file);
    // Has to be read before the deletion, which puts null in place of the entry.
    const url = store.$media.get()["image:a"]?.url ?? "";
    await store.delete("image:a");
    expect(store.$media.get()).toEqual({ "image:a": null });
    await expect(fetch(url)).rejects.toThrow();
    expect(await store.readBlob("image:a")).toBeNull();
  });

  it("are there also where the device stores bytes only", async () => {
    // Taken before the spy is installed, so that the mock can still reach the real method.
    const { put } = IDBObjectStore.prototype;
    const putting = vi.spyOn(IDBObjectStore.prototype, "put");
    // Needs a function with its own `this`, the object store on which put was called.
    putting.mockImplementation(function (this: IDBObjectStore, ...args) {
      if (args[0].blob instanceof Blob)
        throw new DOMException("Error preparing Blob/File data", "UnknownError");
      return put.apply(this, args);
    });
    await store.save("video:b", "data:video/mp4;base64,AAAA");
    putting.mockRestore();
    const stored = await new DraftMediaStore(databaseName).readBlob("video:b");
    // Four base64 characters without padding hold 3 bytes, so the size shows that the content came
    // through whole.
    expect([stored?.type, stored?.size]).toEqual(["video/mp4", 3]);
  });

  it("count as missing when they could not be stored", async () => {
    // Only the first put throws. A second attempt would succeed, so the rejection also shows that
    // this error isn't answered with one.
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementationOnce(() => {
      throw new DOMException("The disk is full", "QuotaExceededError");
    });
    await expect(store.save("image:a", image("a").file)).rejects.toThrow("The disk is full");
    expect(store.$media.get()).toEqual({ "image:a": null });
  });

  it("that are saved while a lookup runs are not taken for missing", async () => {
    // Not awaited yet: the lookup goes path by path, and the 20 absent images keep it busy while
    // image:a is saved. An early answer of null for image:a must not replace the saved entry.
    const loading = store.load(["image:a", ...Array.from({ length: 20 }, (_, index) => `image:${index}`)]);
    await store.save("image:a", image("a").file);
    await loading;
    expect(store.$media.get()["image:a"]).not.toBeNull();
  });
});
