import { resolve } from "node:path";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { PracticeControl } from "../../practice/control.ts";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { loseAnswer } from "./loseAnswer.ts";

interface Post {
  id: string;
  poll: { options: { title: string }[]; expires_at: string } | null;
  content: string;
  visibility: string;
  spoiler_text: string;
  in_reply_to_id: string | null;
  media_attachments: { id: string; type: string; description: string | null }[];
}

const POSTS = "/api/v1/statuses";
/** An origin of its own: the other flows notice nothing of what the server does to these. */
const HOST = "writing.localhost";
const getToken = (name: string) => `practice-token-of-${name}`;

/** Every text is written once, so that tests side by side find their own posts. */
let mark = "";
beforeEach(() => {
  mark = `mark${Math.random().toString(36).slice(2, 10)}`;
});

/** The newest posts of an account that hold this test's mark, as their server has them. */
async function listPosts(page: Page, name = "oda"): Promise<Post[]> {
  const { urls } = getClient<MastodonNetwork>();
  const server = name === "lukas" ? urls.mill : name === "amara" ? urls.second : urls.first;
  const posts = await page.evaluate(
    async ([origin, token]) => {
      const read = async (path: string) =>
        (await fetch(`${origin}${path}`, { headers: { Authorization: `Bearer ${token}` } })).json();
      const { id } = await read("/api/v1/accounts/verify_credentials");
      return read(`/api/v1/accounts/${id}/statuses?limit=40`);
    },
    [server, getToken(name)] as const,
  );
  return (posts as Post[]).filter(({ content, spoiler_text }) => (content + spoiler_text).includes(mark));
}

const getOrigin = () => getClient().clientUrl.replace("localhost", HOST);

function getControl(): PracticeControl {
  const control = new PracticeControl(getClient<MastodonNetwork>().urls.first);
  onTestFinished(() => control.clear());
  return control;
}

async function openComposer(page: Page, text?: string): Promise<void> {
  await page.locator("#compose-button").click();
  await page.locator(".compose-field").waitFor();
  if (text) await page.locator(".compose-field").fill(text);
}

const send = (page: Page) => page.locator(".composer button[form=compose-form]").click();
const getNotice = (page: Page) => page.getByText("Post published. Check it out.");
/** The notice goes by itself after a while: whoever looks for it later may find it gone. */
async function sendAndOpen(page: Page): Promise<void> {
  await Promise.all([getNotice(page).click(), send(page)]);
}
const waitForEnd = (page: Page) => page.locator(".composer").waitFor({ state: "detached" });

/** Sends a post that the server takes, though nobody hears of it. */
async function failToHear(page: Page, control: PracticeControl): Promise<void> {
  await control.loseAnswer(POSTS, { method: "POST", origin: getOrigin() });
  await send(page);
  await page.locator(".toastify.alert").first().waitFor();
  await control.clear();
}

test("a post and an answer to it reach the server; the post stands on Home, and the way there is offered", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await page.locator("#home-page .timeline-item").first().waitFor();
  await openComposer(page, `Low tide at six ${mark}`);
  await Promise.all([getNotice(page).waitFor(), page.keyboard.press("Control+Enter")]);
  await page.locator("#home-page").getByText(mark).click();
  const hero = page.locator(".status-deck .hero");
  await hero.getByText(mark).waitFor();

  await hero.locator(".reply-button").click();
  await page.getByText("Replying to @oda’s post").waitFor();
  await page.locator(".compose-field").fill(`High tide at noon ${mark}`);
  await send(page);
  await waitForEnd(page);
  const [reply, post] = await listPosts(page);
  expect(reply?.in_reply_to_id).toBe(post?.id);
});

test("a post whose answer is lost is there once, also after a correction", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const control = getControl();
  await openComposer(page, `The ferry leaves at nien ${mark}`);
  await failToHear(page, control);
  await page.locator(".compose-field").fill(`The ferry leaves at nine ${mark}`);
  await send(page);
  await waitForEnd(page);
  const posts = await listPosts(page);
  expect(posts.map(({ content }) => content.includes("nine"))).toEqual([true]);
});

test("a post whose answer is lost and that is then meant for followers is there once, for followers", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const control = getControl();
  await openComposer(page, `Key under the mat ${mark}`);
  await failToHear(page, control);
  await page.locator("select[name=visibility]").selectOption("private");
  await send(page);
  await waitForEnd(page);
  expect((await listPosts(page)).map(({ visibility }) => visibility)).toEqual(["private"]);
});

test("a post for later whose answer is lost waits there once", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const control = getControl();
  await openComposer(page, `Tomorrow ${mark}`);
  await page.getByRole("button", { name: "Schedule post" }).click();
  await failToHear(page, control);
  await send(page);
  await page.getByText("Post scheduled").click();
  await page.locator(".scheduled-post").filter({ hasText: mark }).waitFor();
  expect(await page.locator(".scheduled-post").filter({ hasText: mark }).count()).toBe(1);
});

test("a server that breaks over the second try says nothing of it: the post is out, once", async () => {
  const page = await openClient({ account: "amara", hostName: HOST });
  await openComposer(page, `Low tide ${mark}`);
  await failToHear(page, getControl());
  await send(page);
  await getNotice(page).waitFor();
  expect(await listPosts(page, "amara")).toHaveLength(1);
});

test("a server that knows no keys and no edits holds a post once, also after a correction", async () => {
  const page = await openClient({ account: "lukas", hostName: HOST });
  const control = getControl();
  await page.locator("#home-page .timeline-item").first().waitFor();
  await loseAnswer(page, "POST", POSTS);
  await openComposer(page, `Oat cakes ${mark}`);
  await send(page);
  await waitForEnd(page);
  expect(await listPosts(page, "lukas")).toHaveLength(1);

  mark = `${mark}b`;
  // The client can't look for it either.
  await control.add({ match: "/statuses?limit=40", origin: getOrigin(), answer: { status: 500 } });
  await openComposer(page, `Rye breda ${mark}`);
  await loseAnswer(page, "POST", POSTS);
  await send(page);
  await page.locator(".toastify.alert").first().waitFor();
  await control.clear();
  expect(await listPosts(page, "lukas")).toHaveLength(1);
  await getField(page).fill(`Rye bread ${mark}`);
  await send(page);
  await waitForEnd(page);
  const posts = await listPosts(page, "lukas");
  expect(posts.map(({ content }) => content.includes("bread"))).toEqual([true]);
});

test("what a server can't do isn't offered: posts for later on one, media beside a poll on another", async () => {
  const poor = await openClient({ account: "lukas", hostName: HOST });
  const asked = poor.waitForResponse((response) => response.url().includes("/scheduled_statuses"));
  await openComposer(poor);
  expect((await asked).status()).toBe(404);
  await expect.poll(() => poor.getByRole("button", { name: "Schedule post" }).count()).toBe(0);
  await poor.getByRole("button", { name: "Add poll" }).click();
  expect(await poor.getByRole("button", { name: "Add media" }).isEnabled()).toBe(true);

  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page);
  await page.getByRole("button", { name: "Add poll" }).click();
  await expect.poll(() => page.getByRole("button", { name: "Add media" }).isDisabled()).toBe(true);
  await page.getByRole("button", { name: "Remove poll" }).click();
  await attach(page, "teal", "The sea");
  expect(await page.getByRole("button", { name: "Add poll" }).isDisabled()).toBe(true);
});

test("a server that repeats posts, gives an edited one another id and dates one for later ahead misleads nobody", async () => {
  const page = await openClient({ account: "wick", hostName: HOST });
  const items = page.locator("#home-page .timeline-item");
  await items.first().waitFor();
  const links = await items.evaluateAll((all) => all.map((item) => item.getAttribute("href")));
  expect(links).toEqual([...new Set(links)]);

  await openComposer(page, `Low tide ${mark}`);
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByText(mark).waitFor();
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await getField(page).fill(`High tide ${mark}`);
  await send(page);
  await hero.getByText(`High tide ${mark}`).waitFor();
  await page.reload();
  await hero.getByText(`High tide ${mark}`).waitFor();

  await page.goto("/#/");
  await openComposer(page, `Tomorrow ${mark}`);
  await page.getByRole("button", { name: "Schedule post" }).click();
  await Promise.all([page.getByText("Post scheduled").waitFor(), send(page)]);
});

test("a corrected poll ends when it was to end", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Tea or coffe? ${mark}`);
  await page.getByRole("button", { name: "Add poll" }).click();
  await page.getByPlaceholder("Choice 1").fill("Tea");
  await page.getByPlaceholder("Choice 2").fill("Coffee");
  await page.getByLabel("Duration").selectOption("21600");
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await expect.poll(() => getField(page).inputValue()).toContain(mark);
  expect(await page.getByLabel("Duration").locator("option:checked").textContent()).toMatch(/^in \d hours$/);
  const end = (await listPosts(page))[0]?.poll?.expires_at ?? "";
  await getField(page).fill(`Tea or coffee? ${mark}`);
  await send(page);
  await waitForEnd(page);
  const [post] = await listPosts(page);
  expect(Math.abs(Date.parse(post?.poll?.expires_at ?? "") - Date.parse(end))).toBeLessThan(60_000);
});

/** A picture of one colour that fits every server. */
async function createPicture(colour: string) {
  const image = sharp({ create: { width: 64, height: 48, channels: 3, background: colour } });
  return { name: `${colour}.png`, mimeType: "image/png", buffer: await image.png().toBuffer() };
}

async function attach(page: Page, colour: string, description: string): Promise<void> {
  const fields = page.locator(".media-attachment textarea");
  const count = await fields.count();
  await page
    .locator("input[type=file]")
    .last()
    .setInputFiles([await createPicture(colour)]);
  await fields.nth(count).fill(description);
}

const openDrafts = (page: Page) => page.getByRole("heading", { name: "Unsent drafts" }).waitFor();
const getField = (page: Page) => page.locator(".compose-field");

async function popOut(page: Page): Promise<Page> {
  const [popup] = await Promise.all([
    page.waitForEvent("popup"),
    page.getByRole("button", { name: "Pop out" }).click(),
  ]);
  return popup;
}

test("a text survives a reload, and goes on as a draft after a lost answer", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  page.on("dialog", (dialog) => dialog.accept());
  await openComposer(page, `Box twelve got a blankte ${mark}`);
  await failToHear(page, getControl());
  await page.reload();
  await openDrafts(page);
  await page.locator(".draft-button").getByText(mark).click();
  await getField(page).fill(`Box twelve got a blanket ${mark}`);
  await send(page);
  await waitForEnd(page);
  const posts = await listPosts(page);
  expect(posts.map(({ content }) => content.includes("blanket"))).toEqual([true]);
  await page.reload();
  await page.locator("#home-page .timeline-item").first().waitFor();
  expect(await page.getByText("Unsent drafts").count()).toBe(0);
});

test("a text moves into a window of its own, stays there through a reload, and comes back", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Lantern oil ${mark}`);
  await attach(page, "teal", "The sea");
  await page.getByRole("button", { name: "Schedule post" }).click();
  // A change to another account that was called off.
  await page.evaluate(() => {
    const [own] = JSON.parse(localStorage.accounts);
    const other = { ...own, info: { ...own.info, id: "other" } };
    localStorage.accounts = JSON.stringify([own, other]);
    sessionStorage.currentAccount = "other";
  });
  const popup = await popOut(page);
  await waitForEnd(page);
  expect(await getField(popup).inputValue()).toContain(mark);

  await getField(popup).fill(`Lantern oil and wicks ${mark}`);
  popup.on("dialog", (dialog) => dialog.accept());
  await popup.reload();
  await expect.poll(() => getField(popup).inputValue()).toContain("wicks");
  await popup.getByRole("button", { name: "Pop in" }).click();
  await expect.poll(() => getField(page).inputValue()).toContain("wicks");
  expect(await page.locator("input[name=scheduledAt]").count()).toBe(1);
  expect(await page.getByPlaceholder("Image description").inputValue()).toBe("The sea");
  await page.locator(".media-preview img").evaluate((image: HTMLImageElement) => image.decode());
  await expect.poll(() => popup.isClosed()).toBe(true);
});

test("a text whose new window never loads is among the drafts", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Nobody opens the window ${mark}`);
  await page.context().route("**/compose/", (route) => route.abort());
  await (await popOut(page)).close();
  await waitForEnd(page);
  await page.reload();
  await openDrafts(page);
  await page.locator(".draft-button").getByText(mark).waitFor();
});

test("a text that is open in one tab is no draft in another", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Still writing ${mark}`);
  await page.getByRole("button", { name: "Minimize" }).click();
  const other = await page.context().newPage();
  await other.goto("/");
  await other.locator("#home-page .timeline-item").first().waitFor();
  await other.waitForTimeout(500);
  expect(await other.getByText("Unsent drafts").count()).toBe(0);
});

test("an edit with pictures keeps what was not changed, and brings what was", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Two skies ${mark}`);
  await attach(page, "teal", "Morning");
  await attach(page, "navy", "Evening");
  await sendAndOpen(page);
  const [before] = await listPosts(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByText(mark).waitFor();
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await expect.poll(() => getField(page).inputValue()).toContain(mark);
  await page.locator(".media-attachment textarea").last().fill("Night");
  await send(page);
  await waitForEnd(page);
  const [after] = await listPosts(page);
  expect(after?.media_attachments).toMatchObject([
    { id: before?.media_attachments[0]?.id, description: "Morning" },
    { id: before?.media_attachments[1]?.id, description: "Night" },
  ]);
});

test("an edit moves into a window once that is there, and is sent from it", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Ten boats ${mark}`);
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await expect.poll(() => getField(page).inputValue()).toContain(mark);
  await getField(page).fill(`Eleven boats ${mark}`);

  await page.context().route("**/compose/", (route) => route.abort());
  await (await popOut(page)).close();
  await page.waitForTimeout(300);
  expect(await getField(page).inputValue()).toContain("Eleven");

  await page.context().unroute("**/compose/");
  const popup = await popOut(page);
  await waitForEnd(page);
  await expect.poll(() => getField(popup).inputValue()).toContain("Eleven");
  await popup.locator("button[type=submit]").click();
  await hero.getByText("Eleven boats").waitFor();
});

test("an edit goes on after a reload", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `Three lamps ${mark}`);
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await expect.poll(() => getField(page).inputValue()).toContain(mark);
  await getField(page).fill(`Four lamps ${mark}`);
  page.on("dialog", (dialog) => dialog.accept());
  await page.reload();
  await expect.poll(() => getField(page).inputValue()).toBe(`Four lamps ${mark}`);
  await send(page);
  await waitForEnd(page);
  await hero.getByText("Four lamps").waitFor();
  await page.reload();
  await hero.getByText("Four lamps").waitFor();
  await page.waitForTimeout(1000);
  expect(await getField(page).count()).toBe(0);
});

test("an edit whose text can't be fetched changes nothing", async () => {
  const page = await openClient({ account: "ilse", hostName: HOST });
  const control = getControl();
  await openComposer(page, `Engines off ${mark}`);
  await sendAndOpen(page);
  const hero = page.locator(".status-deck .hero");
  await hero.getByText(mark).waitFor();
  await control.add({ match: "/source", origin: getOrigin(), answer: { status: 500 } });
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await page.getByText("Your server gave no answer. Try again in a moment.").waitFor();
  await waitForEnd(page);
});

test("the older server takes a long text with a poll, as it counts", async () => {
  const page = await openClient({ account: "lukas", hostName: HOST });
  await openComposer(page, `${mark} ${"corn ".repeat(300)}`);
  expect(await page.locator(".char-counter").getAttribute("title")).toMatch(/\/5000$/);
  await page.getByRole("button", { name: "Add poll" }).click();
  await page.getByPlaceholder("Choice 1").fill("Rye");
  await page.getByPlaceholder("Choice 2").fill("Wheat");
  await send(page);
  await waitForEnd(page);
  const [post] = await listPosts(page, "lukas");
  expect(post?.poll?.options.map(({ title }) => title)).toEqual(["Rye", "Wheat"]);
});

test.each([
  ["Japanese", "にほん", "日本"],
  ["Arabic", "مرح", "مرحبا"],
])(
  "%s is written with an input method, whose Enter chooses nothing and sends nothing",
  async (_name, typed, chosen) => {
    const page = await openClient({ account: "oda", hostName: HOST });
    await openComposer(page);
    await getField(page).focus();
    const keyboard = await page.context().newCDPSession(page);
    await keyboard.send("Input.imeSetComposition", { text: typed, selectionStart: 3, selectionEnd: 3 });
    await page.keyboard.press("Enter");
    await keyboard.send("Input.imeSetComposition", { text: chosen, selectionStart: 2, selectionEnd: 2 });
    await keyboard.send("Input.insertText", { text: chosen });
    await page.keyboard.type(` ${mark}`);
    await page.keyboard.press("Control+Enter");
    await waitForEnd(page);
    expect((await listPosts(page)).map(({ content }) => content)).toEqual([
      expect.stringContaining(`${chosen} ${mark}`),
    ]);
  },
);

test.each([
  ["phone", { width: 390, height: 844 }],
  ["desk", { width: 1280, height: 700 }],
])("on a %s two messages at once leave a long text free", async (_name, viewport) => {
  const page = await openClient({ account: "oda", hostName: HOST, viewport });
  await openComposer(page, "Low tide\n".repeat(30));
  await page.evaluate(() => {
    for (const place of [1, 2]) alert(`Attachment #${place} failed`);
  });
  const measure = () =>
    page.evaluate(() => {
      const alerts = [...document.querySelectorAll(".toastify.alert")];
      const end = Math.max(...alerts.map((alert) => alert.getBoundingClientRect().bottom));
      const text = document.querySelector(".compose-field")?.getBoundingClientRect();
      return [alerts.length, (text?.top ?? 0) >= end, (text?.height ?? 0) > 100];
    });
  await expect.poll(measure).toEqual([2, true, true]);
});

test("a film is posted once the server has worked on it", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `The climb ${mark}`);
  const film = resolve(import.meta.dirname, "../../practice/bluesky/seed/climb.mp4");
  await page.locator("input[type=file]").last().setInputFiles(film);
  await page.getByPlaceholder("Video description").fill("Two people on a rock");
  await send(page);
  await waitForEnd(page);
  expect((await listPosts(page))[0]?.media_attachments).toMatchObject([
    { type: "video", description: "Two people on a rock" },
  ]);
});

test("whoever types on at once loses no letter, neither in a new post nor in a minimised one", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page);
  await page.keyboard.type("Low tide");
  await page.getByRole("button", { name: "Minimize" }).click();
  await page.locator("#compose-button.min").waitFor();
  await page.keyboard.press("c");
  await page.waitForTimeout(50);
  await page.keyboard.type(" at six");
  expect(await getField(page).inputValue()).toBe("Low tide at six");
});

test.each([390, 1280])(
  "an answer that is minimised to read on in its post can be gone on with there, %i px wide",
  async (width) => {
    const page = await openClient({ account: "oda", hostName: HOST, viewport: { width, height: 800 } });
    await page
      .locator("#home-page .timeline-item")
      .first()
      .click({ position: { x: 80, y: 8 } });
    await page.locator(".status-deck .hero .reply-button").click();
    await getField(page).fill(`Before I answer ${mark}`);
    await page.getByRole("button", { name: "Minimize" }).click();
    await page.locator("#compose-button").click();
    expect(await getField(page).isVisible()).toBe(true);
    expect(await getField(page).inputValue()).toContain(mark);
  },
);

test("a post waits for a picture that is still being read", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  page.on("dialog", (dialog) => dialog.accept());
  await openComposer(page, `The whole panorama ${mark}`);
  await page.evaluate(() => {
    const { arrayBuffer } = Blob.prototype;
    Blob.prototype.arrayBuffer = async function readSlowly() {
      await new Promise((resolve) => setTimeout(resolve, 500));
      return arrayBuffer.call(this);
    };
  });
  const picker = page.locator("input[type=file]").last();
  await picker.setInputFiles([await createPicture("teal")]);
  await page.keyboard.press("Control+Enter");
  await waitForEnd(page);
  expect((await listPosts(page))[0]?.media_attachments).toMatchObject([{ type: "image", description: null }]);
});

test("many presses at once send one post", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const control = getControl();
  await openComposer(page, `Once ${mark}`);
  let count = 0;
  page.on("request", (request) => {
    if (request.method() === "POST" && request.url().endsWith(POSTS)) count++;
  });
  await control.slow(POSTS, 1000, { method: "POST", origin: getOrigin() });
  await page.locator(".composer button[type=submit]").dblclick();
  for (let press = 0; press < 5; press++) await page.keyboard.press("Control+Enter");
  await waitForEnd(page);
  expect([count, (await listPosts(page)).length]).toEqual([1, 1]);
});

test("a post that goes out after its composer was closed says so, and leaves the next one alone", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const control = getControl();
  page.on("dialog", (dialog) => dialog.accept());
  await openComposer(page, `Given up ${mark}`);
  await failToHear(page, control);
  await page.getByRole("button", { name: "Close" }).last().click();
  await getNotice(page).waitFor();

  await openComposer(page, `On its way ${mark}`);
  await control.hold(POSTS, { method: "POST", origin: getOrigin() });
  await send(page);
  await expect.poll(async () => (await control.held()).length).toBe(1);
  await page.getByRole("button", { name: "Close" }).last().click();
  await waitForEnd(page);
  await openComposer(page, "The next one");
  for (const { id } of await control.held()) await control.release(id);
  await getNotice(page).waitFor();
  expect(await getField(page).inputValue()).toBe("The next one");
  await page.reload();
  await openDrafts(page);
  expect(await page.locator(".draft-button").allTextContents()).toEqual(["The next one"]);
});

test("a pasted link becomes a quote, and a reopened draft never pushes a minimised text away", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  const { posts } = getClient<MastodonNetwork>().urls;
  await openComposer(page, `${mark} `);
  await getField(page).focus();
  await page.evaluate((url) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", url);
    const field = document.querySelector<HTMLTextAreaElement>(".compose-field");
    field?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
    document.execCommand("insertText", false, url);
  }, posts.night ?? "");
  await page.getByRole("button", { name: "Turn into quote" }).click();
  await page.locator(".quote-preview .status").waitFor();
  expect((await getField(page).inputValue()).trim()).toBe(mark);

  await page.getByRole("button", { name: "Minimize" }).click();
  await page.evaluate(async () => {
    const { __ACCOUNT__: account, __STATES__: states } = globalThis;
    const opening = indexedDB.open("drafts-db");
    const database = await new Promise<IDBDatabase>((done) => {
      opening.onsuccess = () => done(opening.result);
    });
    const key = `${account}#other`;
    const record = { key, replyTo: null, quote: null, state: "unsaved", updatedAt: 1 };
    const draftStatus = { uid: "other", status: "Another text" };
    const changes = database.transaction("drafts-store", "readwrite");
    changes.objectStore("drafts-store").put({ ...record, draftStatus }, key);
    await new Promise((done) => {
      changes.oncomplete = done;
    });
    if (states) states.showDrafts = true;
  });
  await page.locator(".draft-button").click();
  await page.getByText("A draft post is currently minimized.").waitFor();
  expect((await getField(page).inputValue()).trim()).toBe(mark);
  expect(await page.locator(".draft-button").textContent()).toBe("Another text");
});

test("a GIF is found and attached, and a picture described by a service or by itself", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  resolveLocalhostNames();
  const service = new URL(getClient<MastodonNetwork>().urls.first);
  service.hostname = "gifs.localhost";
  await page.context().route("https://api.giphy.com/**", async (route) => {
    const { pathname, search } = new URL(route.request().url());
    const answer = await fetch(new URL(pathname + search, service));
    await route.fulfill({ json: await answer.json(), headers: { "access-control-allow-origin": "*" } });
  });
  await openComposer(page, mark);
  await page.evaluate(() => {
    const { __STATES__: states } = globalThis;
    if (states) Object.assign(states.settings, { composerGIFPicker: true, mediaAltGenerator: true });
  });
  await page.getByRole("button", { name: "Add GIF" }).click();
  await page.getByPlaceholder("Search GIFs").fill("cat");
  await page.keyboard.press("Enter");
  await page.locator(".gif-button").first().click();
  await page.getByPlaceholder("Video description").waitFor();

  const { name, mimeType, buffer } = await createPicture("teal");
  const words = { IFD0: { ImageDescription: "A teal wall" } };
  const speaking = await sharp(buffer).withExif(words).jpeg().toBuffer();
  await page
    .locator("input[type=file]")
    .last()
    .setInputFiles([
      { name: "wall.jpg", mimeType: "image/jpeg", buffer: speaking },
      { name, mimeType, buffer },
    ]);
  const fields = page.getByPlaceholder("Image description");
  await expect.poll(() => fields.first().inputValue()).toBe("A teal wall");
  await page.locator(".media-preview").last().click();
  await page.locator(".media-sheet").getByRole("button", { name: "More" }).click();
  await page.getByRole("menuitem", { name: "Generate description…" }).click();
  await expect.poll(() => page.locator(".media-sheet textarea").inputValue()).not.toBe("");
  await page.getByRole("button", { name: "Done" }).click();
  await send(page);
  await waitForEnd(page);
  const [post] = await listPosts(page);
  expect(post?.media_attachments.map(({ description }) => Boolean(description))).toEqual([true, true, true]);
});

test("on a page without encryption, where browsers offer less, writing and drafts work as well", async () => {
  const page = await openClient({ account: "oda", hostName: "writing.home.arpa" });
  page.on("dialog", (dialog) => dialog.accept());
  await openComposer(page, `Plain line ${mark}`);
  await attach(page, "teal", "The sea");
  await page.reload();
  await openDrafts(page);
  await page.locator(".draft-button").click();
  await page.getByPlaceholder("Image description").waitFor();
  await send(page);
  await waitForEnd(page);
  expect((await listPosts(page))[0]?.media_attachments).toMatchObject([{ description: "The sea" }]);
});
