import { Buffer } from "node:buffer";
import { AppBskyFeedPost } from "@atcute/bluesky";
import { safeParse } from "@atcute/lexicons/validations";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { getNetwork } from "./network.ts";
import { findPost } from "./posts.ts";

/** Nobody else writes as her while the flows run. */
const AUTHOR = "wren";
const composer = (page: Page) => page.locator("post-composer");
const field = (page: Page) => composer(page).getByRole("textbox").last();

interface StoredPost {
  uri: string;
  cid: string;
  value: AppBskyFeedPost.Main;
}

/** An author's newest posts, as the data server stores them; each has to be a record that the network takes. */
async function readPosts(count: number, author = AUTHOR): Promise<StoredPost[]> {
  const { dataServer } = getNetwork().urls;
  const query = new URLSearchParams({
    repo: `${author}.test`,
    collection: "app.bsky.feed.post",
    limit: String(count),
  });
  const answer = await fetch(`${dataServer}/xrpc/com.atproto.repo.listRecords?${query}`);
  const { records } = (await answer.json()) as { records: StoredPost[] };
  for (const { value } of records)
    expect(safeParse(AppBskyFeedPost.mainSchema, value)).toMatchObject({ ok: true });
  return records;
}

async function openComposer(options: Parameters<typeof openClient>[0] = {}): Promise<Page> {
  const page = await openClient({ account: AUTHOR, ...options });
  await startWriting(page);
  return page;
}

async function startWriting(page: Page): Promise<void> {
  await page.getByRole("button", { name: "New Post" }).filter({ visible: true }).first().click();
  await composer(page).waitFor();
}

test("a reply with a mention and a link", async () => {
  const path = await findPost("ferry", "We know, Jonas.");
  const page = await openClient({ account: AUTHOR, path });
  await page
    .getByRole("button", { name: /write your reply/i })
    .first()
    .click();
  await field(page).waitFor();
  await page.keyboard.type("Ahoy @jonas.te");
  await page.getByRole("option", { name: /Jonas/ }).waitFor();
  await page.keyboard.press("Enter");
  await page.keyboard.type("⛴️ see example.com/times");
  await composer(page).getByRole("button", { name: "Reply", exact: true }).click();
  await page.getByText("Your reply was sent").waitFor();
  const [reply] = await readPosts(1);
  expect(reply?.value.text).toBe("Ahoy @jonas.test ⛴️ see example.com/times");
  expect(reply?.value.reply?.parent.uri).toContain(path.split("/").at(-1));
  expect(reply?.value.facets?.map(({ features: [feature] }) => feature?.$type.split("#")[1]).sort()).toEqual([
    "link",
    "mention",
  ]);
});

test("a quote of a post, with a picture", async () => {
  const path = await findPost("ferry", "We know, Jonas.");
  const page = await openClient({ account: AUTHOR, path });
  const post = page.locator(".large-post");
  await post.getByRole("button", { name: /^Repost or quote/ }).click();
  await page.getByRole("button", { name: "Quote post" }).click();
  await field(page).waitFor();
  await page.keyboard.type("He does not.");
  await page.locator(".composer-file-input").setInputFiles({
    name: "a.png",
    mimeType: "image/png",
    buffer: Buffer.from(await post.screenshot()),
  });
  await composer(page).getByRole("img", { name: "Preview" }).waitFor();
  await composer(page).getByRole("button", { name: "Post", exact: true }).click();
  await page.getByText("Your post was sent").waitFor();
  const [quote] = await readPosts(1);
  expect(quote?.value).toMatchObject({
    text: "He does not.",
    embed: {
      $type: "app.bsky.embed.recordWithMedia",
      media: { images: [{}] },
      record: { record: { uri: expect.stringMatching(`/${path.split("/").at(-1)}$`) } },
    },
  });
});

test("a thread of three posts with four images hangs together by the server's own identifiers", async () => {
  const page = await openComposer();
  // Pictures of their own: the data server now and then fails to keep the same one twice at a time.
  const files: { name: string; mimeType: string; buffer: Buffer }[] = [];
  for (const name of ["a", "b", "c", "d"]) {
    const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 200 + files.length } });
    files.push({ name: `${name}.png`, mimeType: "image/png", buffer: Buffer.from(buffer) });
  }
  await page.keyboard.type("One 🧵");
  await page.locator(".composer-file-input").setInputFiles(files);
  await composer(page).getByRole("img", { name: "Preview" }).nth(3).waitFor();
  for (const text of ["Two", "Three"]) {
    await page.getByRole("button", { name: "Add another post" }).click();
    await page.keyboard.type(text);
  }
  await page.getByRole("button", { name: "Post All" }).click();
  await page.getByText("Your posts were sent").waitFor();
  const [third, second, first] = await readPosts(3);
  expect(first?.value.embed).toMatchObject({ $type: "app.bsky.embed.images", images: [{}, {}, {}, {}] });
  const reference = (post: StoredPost | undefined) => ({ uri: post?.uri, cid: post?.cid });
  expect(second?.value.reply).toEqual({ root: reference(first), parent: reference(first) });
  expect(third?.value.reply).toEqual({ root: reference(first), parent: reference(second) });
});

test.each([
  { account: AUTHOR, limit: 1_000_000, tries: 2 },
  { account: "pavel", limit: 2_000_000, tries: 1 },
])("a photo full of detail reaches a server that takes $limit bytes", async ({ account, limit, tries }) => {
  const page = await openComposer({ account });
  const photo = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 800, height: 700 });
    const context = canvas.getContext("2d");
    const image = new ImageData(canvas.width, canvas.height);
    let state = 1;
    for (let index = 0; index < image.data.length; index++) {
      state = (state * 48271) % 2147483647;
      image.data[index] = index % 4 === 3 ? 255 : state % 256;
    }
    context?.putImageData(image, 0, 0);
    return canvas.toDataURL("image/jpeg", 1).split(",")[1] ?? "";
  });
  const buffer = Buffer.from(photo, "base64");
  let uploads = 0;
  page.on("request", (request) => {
    if (request.method() === "POST" && request.url().includes("uploadBlob")) uploads += 1;
  });
  await page.keyboard.type("Gravel");
  await page.locator(".composer-file-input").setInputFiles({ name: "a.jpg", mimeType: "image/jpeg", buffer });
  await composer(page).getByRole("img", { name: "Preview" }).waitFor();
  await composer(page).getByRole("button", { name: "Post", exact: true }).click();
  await page.getByText("Your post was sent").waitFor();
  const [post] = await readPosts(1, account);
  const size = Number(/"size":(\d+)/.exec(JSON.stringify(post?.value.embed))?.[1]);
  expect([size > limit / 2, size <= limit, uploads]).toEqual([true, true, tries]);
});

/** A second of changing colours, in a format that the test browser can play. */
const recordFilm = (page: Page): Promise<number[]> =>
  page.evaluate(async () => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 320, height: 180 });
    const recorder = new MediaRecorder(canvas.captureStream(15), { mimeType: "video/webm" });
    const film = new Promise<Blob>((resolve) => {
      recorder.ondataavailable = ({ data }) => resolve(data);
    });
    recorder.start();
    for (let picture = 0; picture < 15; picture++) {
      const context = canvas.getContext("2d");
      if (context) context.fillStyle = `hsl(${picture * 20} 80% 50%)`;
      context?.fillRect(0, 0, 320, 180);
      await new Promise((resolve) => setTimeout(resolve, 66));
    }
    recorder.stop();
    return [...new Uint8Array(await (await film).arrayBuffer())];
  });

test("a film whose upload broke off is uploaded once the network is back, and posted with its alt text", async () => {
  const page = await openComposer();
  const buffer = Buffer.from(await recordFilm(page));
  const uploads = "**/app.bsky.video.uploadVideo*";
  const lost = page.waitForEvent("requestfailed", (request) => request.url().includes("uploadVideo"));
  await page.route(uploads, (route) => route.abort());
  await page
    .locator(".composer-file-input")
    .setInputFiles({ name: "film.webm", mimeType: "video/webm", buffer });
  await lost;
  await page.unroute(uploads);
  const isReady = () =>
    page.evaluate(() => {
      window.dispatchEvent(new Event("online"));
      return !document.querySelector(".video-preview-status");
    });
  await expect.poll(isReady).toBe(true);
  await composer(page).getByRole("button", { name: "Add alt text" }).click();
  await page.getByRole("textbox", { name: "Alt text" }).fill("Colours");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await composer(page).getByRole("button", { name: "Post", exact: true }).click();
  await page.getByText("Your post was sent").waitFor();
  expect((await readPosts(1))[0]?.value.embed).toMatchObject({
    $type: "app.bsky.embed.video",
    alt: "Colours",
    aspectRatio: { width: 320, height: 180 },
  });
});

test("a draft goes on on another device, and is gone once it is sent", async () => {
  const words = `Half a thought ${Date.now()}`;
  const phone = await openComposer({ viewport: { width: 390, height: 844 }, context: { hasTouch: true } });
  await phone.keyboard.type(words);
  await phone.getByRole("button", { name: "Cancel" }).click();
  await phone.getByRole("button", { name: "Save draft" }).click();
  await expect.poll(() => composer(phone).count()).toBe(0);

  const computer = await openComposer();
  await computer.getByRole("button", { name: "Drafts" }).click();
  await computer.getByRole("button", { name: words }).click();
  await expect.poll(() => field(computer).innerText()).toBe(words);
  await expect.poll(() => computer.locator("drafts-dialog").count()).toBe(0);
  await computer.keyboard.type(", and the other half");
  await composer(computer).getByRole("button", { name: "Post", exact: true }).click();
  await computer.getByText("Your post was sent").waitFor();
  expect((await readPosts(1))[0]?.value.text).toBe(`${words}, and the other half`);
  await expect.poll(() => composer(computer).count()).toBe(0);
  await startWriting(computer);
  await computer.getByRole("button", { name: "Drafts" }).click();
  await computer.locator("drafts-dialog .loading").waitFor({ state: "detached" });
  await expect.poll(() => computer.getByRole("button", { name: words }).count()).toBe(0);
});

test("a post whose answer got lost is there once, also when its draft is sent after the page was loaded anew", async () => {
  const words = `Said once ${Date.now()}`;
  const page = await openComposer();
  const buffer = Buffer.from(await page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 200 } }));
  await page.keyboard.type(words);
  await page.locator(".composer-file-input").setInputFiles({ name: "a.png", mimeType: "image/png", buffer });
  await composer(page).getByRole("img", { name: "Preview" }).waitFor();
  const writes = "**/com.atproto.repo.applyWrites";
  await page.route(writes, async (route) => {
    await route.fetch();
    await route.abort();
  });
  await composer(page).getByRole("button", { name: "Post", exact: true }).click();
  await page.getByRole("alert").getByText("check your internet connection").waitFor();
  const findUris = async () =>
    (await readPosts(5)).filter(({ value }) => value.text === words).map(({ uri }) => uri);
  // On a busy machine the client gives up sooner than the server.
  await expect.poll(findUris).toHaveLength(1);
  const published = await findUris();
  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "Save draft" }).click();
  await expect.poll(() => composer(page).count()).toBe(0);

  await page.unroute(writes);
  await page.reload();
  await startWriting(page);
  await page.getByRole("button", { name: "Drafts" }).click();
  await page.getByRole("button", { name: words }).click();
  await composer(page).getByRole("img", { name: "Preview" }).waitFor();
  await composer(page).getByRole("button", { name: "Post", exact: true }).click();
  await page.getByText("Your post was sent").waitFor();
  expect(await findUris()).toEqual(published);
});

test("going back, or loading the page anew, asks before it takes what is written; a failed send keeps it", async () => {
  const page = await openClient({ account: AUTHOR, path: "/" });
  await page.getByRole("link", { name: "Feeds", exact: true }).first().click();
  await startWriting(page);
  await page.keyboard.type("Not yet");
  const keepEditing = () => page.getByRole("button", { name: "Keep editing" }).click();
  await page.goBack();
  await keepEditing();
  expect(page.url()).toMatch(/feeds$/);
  await page.evaluate(() => void window.router.go("/lists"));
  await keepEditing();
  // The page that has come behind it is held still like the one before.
  await expect.poll(() => page.evaluate(() => document.body.style.position)).toBe("fixed");
  const asked = page.waitForEvent("dialog");
  void page.reload().catch(() => {});
  const dialog = await asked;
  expect(dialog.type()).toBe("beforeunload");
  await dialog.dismiss();
  // The host's shell asks for that itself, and what is written comes back.
  const reloaded = page.waitForEvent("load");
  await page.evaluate(() => window.dispatchEvent(new Event("native-reload")));
  await reloaded;
  await expect.poll(() => field(page).innerText()).toBe("Not yet");
  await page.route("**/com.atproto.repo.applyWrites", (route) => route.abort());
  await page.keyboard.type(" done");
  await composer(page).getByRole("button", { name: "Post", exact: true }).click();
  await page.getByRole("alert").getByText("check your internet connection").waitFor();
  expect(await field(page).innerText()).toBe("Not yet done");
  // Who loads it anew all the same, or has a phone that ends pages in the background, goes on there.
  await page.unroute("**/com.atproto.repo.applyWrites");
  page.once("dialog", (question) => question.accept());
  await page.reload();
  await expect.poll(() => field(page).innerText()).toBe("Not yet done");
  await composer(page).getByRole("button", { name: "Post", exact: true }).click();
  await page.getByText("Your post was sent").waitFor();
  await expect.poll(() => composer(page).count()).toBe(0);
  await page.reload();
  await startWriting(page);
  expect((await field(page).innerText()).trim()).toBe("");
});

test("a Japanese word is composed, confirmed and posted whole", async () => {
  const page = await openComposer();
  const inputMethod = await page.context().newCDPSession(page);
  for (const text of ["k", "こ", "こん", "今日は"]) {
    await inputMethod.send("Input.imeSetComposition", {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  }
  await inputMethod.send("Input.insertText", { text: "今日は" });
  await page.keyboard.type(" #朝");
  await page.keyboard.press("Control+Enter");
  await page.getByText("Your post was sent").waitFor();
  expect((await readPosts(1))[0]?.value).toMatchObject({
    text: "今日は #朝",
    facets: [{ features: [{ $type: "app.bsky.richtext.facet#tag", tag: "朝" }] }],
  });
});
