import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../../core/page/scrollLocks.ts";
import type { GifObject } from "../../../core/wire.ts";
import { createRefusal } from "../../../dataLayer/requests/fixture.ts";
import { button, fields, hold, makeImage, openComposer, watchSends } from "./testKit.ts";

const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../../core/page/toasts.ts", () => ({ showToast }));
const readVideoMetadata = vi.hoisted(() => vi.fn());
vi.mock("../../../network/videoUtils.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  readVideoMetadata,
}));

const TOO_MANY = "You can select up to 4 images in total";
const MIXED = "Selecting multiple media types is not supported";
const toasts = () => showToast.mock.calls.map(([message]) => message);
const images = (count: number) => Array.from({ length: count }, (_, index) => makeImage(`${index}.png`));
const video = (name = "a.mp4") => new File(["video"], name, { type: "video/mp4" });
const gif: GifObject = {
  id: "1",
  title: "A cat",
  media_formats: { gif: { url: "https://media.tenor.com/abc/cat.gif", dims: [200, 100] } },
};

function setUp(api = {}) {
  const composer = openComposer({ api });
  const post = () => composer.composition.posts[0]!;
  return { composer, post, media: composer.media, id: post().id };
}

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
  readVideoMetadata.mockResolvedValue({ aspectRatio: null });
});
afterEach(() => {
  vi.restoreAllMocks();
  showToast.mockClear();
  for (const element of document.querySelectorAll("post-composer, dialog")) element.remove();
});

test("no more than four images come together, also when two groups are read at once", async () => {
  const { media, id, post } = setUp();
  await media.addMediaFiles(id, images(6));
  expect([post().images.length, toasts()]).toEqual([4, [TOO_MANY]]);
  media.handleRemoveImage(id, 0);
  showToast.mockClear();
  await Promise.all([media.addImageFiles(id, images(1)), media.addImageFiles(id, images(1))]);
  expect([post().images.length, toasts()]).toEqual([4, [TOO_MANY]]);
});

test("what is added below a long text is brought into view", async () => {
  const { media, id } = setUp();
  fields()[0]?.setText("line\n".repeat(60));
  await media.addMediaFiles(id, images(2));
  const edge = document.querySelector(".composer-tool-bar")!.getBoundingClientRect().top;
  const added = document.querySelector(".image-previews")!.getBoundingClientRect().bottom;
  expect(added).toBeLessThan(edge + 1);
});

test.each([
  ["a PDF", () => [new File([""], "a.pdf", { type: "application/pdf" })], "Unsupported file type"],
  ["an image with a video", () => [makeImage(), video()], MIXED],
])("%s adds nothing and says so", async (_name, getFiles, message) => {
  const { media, id, post } = setUp();
  await media.addMediaFiles(id, getFiles());
  expect([post().images, post().video, toasts()]).toEqual([[], null, [message]]);
});

test("an image that can't be read is left out; nothing is sent until the others are there", async () => {
  const { composer, media, id, post } = setUp();
  const sends = watchSends(composer);
  const away = makeImage("away.png");
  const read = FileReader.prototype.readAsDataURL;
  const answer = hold<void>();
  vi.spyOn(FileReader.prototype, "readAsDataURL").mockImplementation(function (this: FileReader, file) {
    if (file === away) this.dispatchEvent(new ProgressEvent("error"));
    else void answer.promise.then(() => read.call(this, file));
  });
  const unknown = new File(["?"], "photo.heic", { type: "image/heic" });
  const added = media.addMediaFiles(id, [away, unknown, makeImage()]);
  await userEvent.keyboard("Look{Control>}{Enter}{/Control}");
  await expect.element(button("Post")).toBeDisabled();
  expect(sends).toEqual([]);
  answer.release();
  await added;
  expect([post().images.length, toasts()]).toEqual([1, ["Could not load image", "Could not load image"]]);
  await expect.element(button("Post")).toBeEnabled();
});

test("a video whose data come after an image does not join it, and the newest of two videos stays", async () => {
  const { media, id, post } = setUp({ getVideoUploadLimits: () => new Promise(() => {}) });
  const [first, second] = [hold<object>(), hold<object>()];
  readVideoMetadata.mockReturnValueOnce(first.promise).mockReturnValueOnce(second.promise);
  const adding = [media.addMediaFiles(id, [video("old.mp4")]), media.addMediaFiles(id, [video("new.mp4")])];
  second.release({ aspectRatio: null });
  first.release({ aspectRatio: null });
  await Promise.all(adding);
  expect(post().video?.file.name).toBe("new.mp4");
  media.handleRemoveVideo(id);
  const late = hold<object>();
  readVideoMetadata.mockReturnValueOnce(late.promise);
  const addingLate = media.addMediaFiles(id, [video()]);
  await media.addImageFiles(id, images(1));
  late.release({ aspectRatio: null });
  await addingLate;
  expect([post().video, post().images.length, toasts()]).toEqual([null, 1, [MIXED]]);
});

test("a video is uploaded while the user writes; removed, it hears nothing more", async () => {
  const status = hold<object>();
  const getVideoJobStatus = vi.fn((_id: string, _options: { signal: AbortSignal }) => status.promise);
  const { composer, media, id, post } = setUp({
    getVideoUploadLimits: async () => ({ canUpload: true }),
    uploadVideoBlob: async () => ({ jobId: "job" }),
    getVideoJobStatus,
  });
  const release = vi.spyOn(URL, "revokeObjectURL");
  await media.addMediaFiles(id, [video(), video()]);
  expect(toasts()).toEqual(["You can only select one video at a time"]);
  await expect.element(page.getByText("Processing...")).toBeVisible();
  expect(composer.composition.isSendBlocked()).toBe(true);
  const previewUrl = post().video?.previewUrl;
  media.handleRemoveVideo(id);
  expect(release).toHaveBeenCalledWith(previewUrl);
  expect(getVideoJobStatus.mock.calls[0]?.[1].signal.aborted).toBe(true);
  status.release({ state: "JOB_STATE_FAILED", error: "Late" });
  await media.addMediaFiles(id, [video()]);
  await vi.waitFor(() => expect(post().video).toMatchObject({ status: "error", error: "Late" }));
  await expect.element(button("Post")).toBeDisabled();
  expect(showToast).toHaveBeenLastCalledWith("Late", { style: "error" });
});

test("a video that the server has dropped meanwhile is uploaded again, with its description", async () => {
  const uploadVideoBlob = vi.fn(async () => ({ jobId: "job" }));
  const { composer, media, id, post } = setUp({
    getVideoUploadLimits: async () => ({ canUpload: true }),
    uploadVideoBlob,
    getVideoJobStatus: async () => ({ state: "JOB_STATE_COMPLETED", blob: { ref: { $link: "cid" } } }),
  });
  const sends = watchSends(composer);
  await media.addMediaFiles(id, [video()]);
  await vi.waitFor(() => expect(post().video?.status).toBe("done"));
  media.patchSelectedVideo(id, post().videoToken!, { alt: "A cat" });
  await userEvent.click(button("Post"));
  sends[0]?.errorCallback(createRefusal(400, { error: "BlobNotFound", message: "Could not find blob: cid" }));
  sends[0]?.settledCallback();
  await expect.element(page.getByText("The server no longer has the media of your post.")).toBeVisible();
  await vi.waitFor(() => expect(post().video).toMatchObject({ status: "done", alt: "A cat" }));
  expect(uploadVideoBlob).toHaveBeenCalledTimes(2);
  await expect.element(button("Post")).toBeEnabled();
});

test("a video's description is held to what posts take, also one that a draft brings", async () => {
  const { composer, media, id, post } = setUp({
    getVideoUploadLimits: async () => ({ canUpload: true }),
    uploadVideoBlob: async () => ({ jobId: "job" }),
    getVideoJobStatus: async () => ({ state: "JOB_STATE_COMPLETED", blob: { ref: { $link: "cid" } } }),
  });
  const sends = watchSends(composer);
  await media.processVideoFile(id, video(), { alt: "a".repeat(1001) } as never);
  await vi.waitFor(() => expect(post().video?.status).toBe("done"));
  await userEvent.click(button("Post"));
  await expect.element(page.getByRole("alert")).toHaveTextContent("alt text of your video is too long");
  await userEvent.click(button("Edit alt text"));
  await expect.element(button("Save")).toBeDisabled();
  await userEvent.keyboard("{Control>}{End}{/Control}{Backspace}");
  await userEvent.click(button("Save"));
  await userEvent.click(button("Post"));
  await vi.waitFor(() => expect(sends[0]?.posts[0]?.video?.alt).toHaveLength(1000));
});

test("a video that is still being read when the composer goes is not uploaded", async () => {
  const getVideoUploadLimits = vi.fn(() => new Promise(() => {}));
  const { composer, media, id } = setUp({ getVideoUploadLimits });
  const metadata = hold<object>();
  readVideoMetadata.mockReturnValueOnce(metadata.promise);
  const added = media.addMediaFiles(id, [video()]);
  composer.remove();
  metadata.release({ aspectRatio: null });
  await added;
  expect(getVideoUploadLimits).not.toHaveBeenCalled();
});

test.each([
  ["a file without the text that names it", { "text/plain": "image.png" }, 1, ""],
  [
    "a picture without its address",
    { "text/plain": "https://a.example/1.png", "text/html": '<img src="https://a.example/1.png">' },
    1,
    "",
  ],
  ["text without a picture of it", { "text/plain": "1\t2", "text/html": "<td>1<td>2" }, 0, "1\t2"],
])("of what is pasted, the post takes %s", async (_name, data, imageCount, text) => {
  const { post } = setUp();
  const clipboardData = new DataTransfer();
  clipboardData.items.add(makeImage());
  for (const [type, value] of Object.entries(data)) clipboardData.setData(type, value);
  const editable = document.querySelector(".rich-text-input-editable");
  editable?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  await vi.waitFor(() => expect([post().images.length, fields()[0]?.text]).toEqual([imageCount, text]));
});

test("a link shows no card beside a picture, since only the picture is sent", async () => {
  vi.spyOn(globalThis, "fetch").mockImplementation(async () => Response.json({}));
  const { media, id } = setUp();
  await media.addMediaFiles(id, images(1));
  await userEvent.keyboard("example.com ");
  expect(document.querySelector(".link-preview")).toBeNull();
  media.handleRemoveImage(id, 0);
  await vi.waitFor(() => expect(document.querySelector(".link-preview")).not.toBeNull());
});

test("a GIF takes the place of a link card; one without a size is refused", async () => {
  vi.spyOn(globalThis, "fetch").mockImplementation(async () => Response.json({}));
  const { media, post } = setUp();
  await userEvent.keyboard("example.com ");
  expect(post().externalLinkUrl).toBe("https://example.com");
  media.handleGifSelected({ ...gif, media_formats: { gif: { url: "https://media.tenor.com/abc/cat.gif" } } });
  expect([post().gif, toasts()]).toEqual([null, ["Could not load GIF"]]);
  media.handleGifSelected(gif);
  expect([post().gif?.gif.id, post().external]).toEqual(["1", null]);
  await userEvent.click(button("Add alt text"));
  await userEvent.keyboard("Falling cat");
  await userEvent.click(button("Save"));
  expect(post().gif?.alt).toBe("Falling cat");
});
