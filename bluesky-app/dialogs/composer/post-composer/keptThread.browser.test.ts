import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createEmbedFromPost } from "../../../core/dataHelpers.ts";
import { scrollLocks } from "../../../core/page/scrollLocks.ts";
import { dropUnsentFile, readUnsent, readUnsentFile } from "../../../core/utils.ts";
import type { PostView } from "../../../core/wire.ts";
import { frames } from "../../../ui/testKit.ts";
import type { PostComposer } from "../post-composer.ts";
import type { KeptThread } from "./keptThread.ts";
import { publishThread } from "./publishing.ts";
import {
  button,
  DraftServer,
  hold,
  makeImage,
  makePost,
  newMediaStore,
  openComposer,
  texts,
  watchSends,
} from "./testKit.ts";

const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../../core/page/toasts.ts", () => ({ showToast }));
vi.mock("../../../network/videoUtils.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  readVideoMetadata: async () => ({ aspectRatio: null }),
  VideoUploader: class {
    upload = async () => ({ ref: { $link: "film" }, mimeType: "video/mp4", size: 1 });
  },
}));

const toasts = () => showToast.mock.calls.map(([message]) => message);
const areFilesKept = ({ composition }: PostComposer, count: number) =>
  vi.waitFor(() => expect([...composition.keptFiles.values()].filter(Boolean)).toHaveLength(count));
const type = (keys: string) => userEvent.keyboard(keys);

let server: DraftServer;
let mediaStore: ReturnType<typeof newMediaStore>;
beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  for (const method of ["error", "warn"] as const) vi.spyOn(console, method).mockReturnValue();
  server = new DraftServer();
  mediaStore = newMediaStore();
});
afterEach(() => {
  vi.restoreAllMocks();
  showToast.mockClear();
  for (const element of document.querySelectorAll("post-composer, drafts-dialog, dialog")) element.remove();
  sessionStorage.clear();
});

const open = (api = {}) => openComposer({ api: { ...server.operations, ...api }, mediaStore });

/** What the phone does to the page, once it has kept a text; the next one has the same server and the same files. */
async function reload(composer: PostComposer, keptText: string, api = {}): Promise<PostComposer> {
  const isKept = () => expect(readUnsent<KeptThread>("thread")?.posts[0]?.text).toBe(keptText);
  await vi.waitFor(isKept);
  const kept = readUnsent<KeptThread>("thread")!;
  composer.remove();
  const next = open(api);
  next.takeBack(kept);
  return next;
}

test("a draft that was being edited is still that draft, with its pictures and its film, and goes when it is sent", async () => {
  const first = open();
  const [post] = first.composition.posts;
  await type("One");
  await first.media.addMediaFiles(post!.id, [makeImage()]);
  await userEvent.click(button("Add another post"));
  await type("Two");
  const film = new File(["film"], "a.mp4", { type: "video/mp4" });
  await first.media.addMediaFiles(first.composition.posts[1]!.id, [film]);
  await first.saving.saveDraft();
  first.focusActivePost();
  await type("!");
  first.handleActivatePost(post!.id);
  first.focusActivePost();
  await type(" more");

  // Twice: a page can be ended before all is back.
  const second = await reload(await reload(first, "One more"), "One more");
  expect(texts()).toEqual(["One more", "Two!"]);
  await vi.waitFor(() => expect(second.composition.isSendBlocked()).toBe(false));
  const { posts } = second.composition;
  expect([posts[0]?.images.length, await posts[1]?.video?.file.text()]).toEqual([1, "film"]);
  expect(toasts()).toEqual([]);

  const sends = watchSends(second);
  await second.sending.send();
  Object.assign(second.dataLayer.mutations, { createThread: async () => ({ uris: [], posts: null }) });
  await publishThread(second.dataLayer, sends[0]!);
  await vi.waitFor(() => expect(server.drafts).toEqual([]));
});

test("what no draft holds comes back with its pictures, their descriptions and its film, and goes with the thread", async () => {
  const first = open();
  const [post] = first.composition.posts;
  await type("One");
  await first.media.addMediaFiles(post!.id, [makeImage("a.png"), makeImage("b.png")]);
  first.composition.editPost(post!.id, ({ images }) => ({
    images: images.map((image) => ({ ...image, alt: `Alt of ${image.file.name}` })),
  }));
  await userEvent.click(button("Add another post"));
  const film = new File(["film"], "a.mp4", { type: "video/mp4" });
  await first.media.addMediaFiles(first.composition.posts[1]!.id, [film]);
  await areFilesKept(first, 3);
  const second = await reload(await reload(first, "One"), "One");
  await vi.waitFor(() => expect(second.composition.isSendBlocked()).toBe(false));
  const [pictures, video] = second.composition.posts;
  expect(pictures?.images.map(({ file, alt }) => [file.name, alt])).toEqual([
    ["a.png", "Alt of a.png"],
    ["b.png", "Alt of b.png"],
  ]);
  expect(await video?.video?.file.text()).toBe("film");
  expect(toasts()).toEqual([]);

  const paths = [...second.composition.keptFiles.values()].map(String);
  await second.saving.saveDraft();
  await second.close();
  await vi.waitFor(async () =>
    expect(await Promise.all(paths.map((path) => readUnsentFile(path)))).toEqual(paths.map(() => undefined)),
  );
  // The draft has its own.
  const third = open();
  await third.restoring.restoreFromDraft(server.drafts[0]!);
  expect(third.composition.posts[0]?.images).toHaveLength(2);
});

test("a description that was still being typed comes back with its picture; one that was discarded doesn't", async () => {
  const first = open();
  const [post] = first.composition.posts;
  await type("One");
  await first.media.addMediaFiles(post!.id, [makeImage("a.png")]);
  await areFilesKept(first, 1);
  await userEvent.click(button("Add alt text"));
  await type("A boat");
  const readAlt = () => readUnsent<KeptThread>("thread")?.posts[0]?.unrestoredImages?.[0]?.alt;
  await vi.waitFor(() => expect(readAlt()).toBe("A boat"));
  document.querySelector("image-alt-text-dialog")!.remove();
  const second = await reload(first, "One");
  await vi.waitFor(() => expect(second.composition.posts[0]?.images[0]?.alt).toBe("A boat"));

  await userEvent.click(button("Edit alt text"));
  await type(" and more");
  await vi.waitFor(() => expect(readAlt()).toMatch(/more/));
  await type("{Escape}");
  await userEvent.click(button("Discard"));
  await vi.waitFor(() => expect(readAlt()).toBe("A boat"));
});

test("of a post that carries a whole book only its own words are kept with the answer, and with the quote", async () => {
  const external = { uri: "https://example.com", title: "A book", description: "word ".repeat(50_000) };
  const post: PostView = {
    ...makePost("a", "Read this"),
    embed: { $type: "app.bsky.embed.external#view", external },
  };
  const first = openComposer({ api: server.operations, mediaStore, replyTo: post, replyRoot: post });
  first.quotedRecord = createEmbedFromPost(post);
  await type("One");
  await reload(first, "One");
  expect(document.querySelector(".quote-preview plugin-rich-text")?.textContent).toBe("Read this");
  await type("!");
  await vi.waitFor(() => expect(readUnsent<KeptThread>("thread")?.posts[0]?.text).toBe("One!"));
  expect(JSON.stringify(readUnsent("thread")).length).toBeLessThan(5000);
});

test("what covers a quote covers it on the next page, too, and a starter pack keeps its name", async () => {
  const post = makePost("a", "Read this");
  const identifier = "rude";
  const definition = { identifier, blurs: "content", severity: "alert", defaultSetting: "warn", locales: [] };
  // Each decision brings all that its labeler defines.
  const labeler = { policies: { labelValueDefinitions: Array(300).fill(definition) } };
  const blurLabel = { visibility: "warn", label: { val: identifier }, labelDefinition: definition, labeler };
  const author = { ...post.author, viewer: { muted: true }, blurLabel } as unknown as PostView["author"];
  const first = open();
  first.quotedRecord = createEmbedFromPost({ ...post, author });
  await type("One");
  const next = await reload(first, "One");
  const preview = () => document.querySelector(".quote-preview");
  expect(preview()?.querySelector("moderation-warning")?.getAttribute("label")).toBe("Muted Account");
  expect(preview()?.querySelector(".avatar-image.blurred")).not.toBeNull();

  const listItemsSample = Array(12).fill({ subject: { ...post.author, description: "word ".repeat(400) } });
  const pack = { uri: "at://did:plc:ana/app.bsky.graph.starterpack/p", cid: "p", creator: post.author };
  const $type = "app.bsky.graph.defs#starterPackViewBasic";
  const record = { name: "Bird people", createdAt: post.indexedAt };
  next.quotedRecord = { ...pack, $type, record, listItemsSample } as unknown as typeof next.quotedRecord;
  await type("!");
  await reload(next, "One!");
  expect(preview()?.querySelector(".record-card-title")?.textContent).toBe("Bird people");
});

test("pictures that the device has lost are asked for", async () => {
  const first = open();
  await type("One");
  await first.media.addMediaFiles(first.composition.posts[0]!.id, [makeImage()]);
  await areFilesKept(first, 1);
  for (const path of first.composition.keptFiles.values()) await dropUnsentFile(path!);
  const second = await reload(first, "One");
  await vi.waitFor(() => expect(toasts()).toEqual(["Please add your pictures and videos again"]));
  expect(second.composition.posts[0]?.unrestoredImages).toBeNull();
});

test("pictures without a word are kept also by a page that is ended before they are back", async () => {
  const first = open();
  const [post] = first.composition.posts;
  await first.media.addMediaFiles(post!.id, [makeImage()]);
  await first.saving.saveDraft();
  first.composition.editPost(post!.id, { labels: null });
  await vi.waitFor(() => expect(readUnsent<KeptThread>("thread")?.draft?.id).toBe("draft-1"));
  const readBlob = vi.spyOn(mediaStore, "readBlob").mockReturnValue(new Promise(() => {}));
  const second = await reload(first, "");
  await frames();
  readBlob.mockRestore();
  const third = await reload(second, "");
  await vi.waitFor(() => expect(third.composition.posts[0]?.images).toHaveLength(1));
});

test("a draft that was deleted while it was open here is nowhere else, and kept", async () => {
  const composer = open();
  await type("One");
  await composer.saving.saveDraft();
  server.drafts = [];
  composer.closing.handleDraftDeleted("draft-1");
  const next = await reload(composer, "One");
  expect(next.composition.draft).toBeNull();
});

test("a draft whose saving got no answer before the page was ended is not saved twice", async () => {
  const composer = open({
    createDraft: async (draft: never) => {
      await server.operations.createDraft(draft);
      return new Promise(() => {});
    },
  });
  await type("One");
  void composer.saving.saveDraft();
  await vi.waitFor(() => expect(server.drafts).toHaveLength(1));
  const next = await reload(composer, "One");
  await type(" two");
  expect(await next.saving.saveDraft()).toBe(true);
  expect(server.drafts.map(({ draft }) => draft.posts[0]?.text)).toEqual(["One two"]);
});

test("a quote that was still loading comes after all, and a card that was closed stays away", async () => {
  const link = "https://bsky.app/profile/did:plc:ana/post/theirs";
  const answer = hold<never>();
  const composer = open({ getPost: () => answer.promise, getPosts: () => answer.promise });
  vi.spyOn(globalThis, "fetch").mockImplementation(async () => Response.json({ title: "A page" }));
  await type(`https://example.com `);
  await userEvent.click(button("Remove link card"));
  await type(`${link} `);
  const next = await reload(composer, `https://example.com ${link} `, {
    getPost: async () => makePost("theirs", "Their words"),
    getPosts: async () => [makePost("theirs", "Their words")],
  });
  await expect.element(page.getByText("Their words")).toBeVisible();
  next.focusActivePost();
  await type("and ");
  expect(next.composition.posts[0]?.external).toBeNull();
});
