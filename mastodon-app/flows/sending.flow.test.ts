import { resolve } from "node:path";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import {
  attach,
  createPicture,
  failToHear,
  getControl,
  getField,
  getNotice,
  getOrigin,
  HOST,
  listPosts,
  mark,
  openComposer,
  openDrafts,
  POSTS,
  renewMark,
  send,
  sendAndOpen,
  waitForEnd,
} from "./composer.ts";
import { loseAnswer } from "./loseAnswer.ts";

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

  renewMark();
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

test("a poll that the server drops, and an edit that it has already, go out once though their answers are lost", async () => {
  const page = await openClient({ account: "wick", hostName: HOST });
  await openComposer(page, `Rye or wheat? ${mark}`);
  await page.getByRole("button", { name: "Add poll" }).click();
  await page.getByPlaceholder("Choice 1").fill("Rye");
  await page.getByPlaceholder("Choice 2").fill("Wheat");
  await loseAnswer(page, "POST", POSTS);
  await Promise.all([page.getByText("Your server has left out the poll.").click(), send(page)]);
  expect(await listPosts(page, "wick")).toHaveLength(1);

  const hero = page.locator(".status-deck .hero");
  await hero.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: /^Edit/ }).click();
  await getField(page).fill(`Rye and wheat ${mark}`);
  await loseAnswer(page, "PUT");
  await send(page);
  await page.locator(".toastify.alert").first().waitFor();
  await send(page);
  await page.getByText("Post updated. Check it out.").waitFor();
  await hero.getByText(`Rye and wheat ${mark}`).waitFor();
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

test("a film is posted once the server has worked on it", async () => {
  const page = await openClient({ account: "oda", hostName: HOST });
  await openComposer(page, `The climb ${mark}`);
  const film = resolve(import.meta.dirname, "../../practice/shared/climb.mp4");
  await page.locator("input[type=file]").last().setInputFiles(film);
  await page.getByPlaceholder("Video description").fill("Two people on a rock");
  await send(page);
  await waitForEnd(page);
  expect((await listPosts(page))[0]?.media_attachments).toMatchObject([
    { type: "video", description: "Two people on a rock" },
  ]);
});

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
