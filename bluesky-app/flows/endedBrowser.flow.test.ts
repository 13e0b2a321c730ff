/*
 * Checks that unfinished work outlasts the end of the browser or of the session. The usual path is
 * to type something, let endBrowser wait until it is stored, clear the session storage and reload,
 * and then look for the words where they were typed. This covers posts, messages, pictures, lists
 * and profiles. One test removes the session's tokens under a running page instead, and signs in
 * again.
 */
import { Buffer } from "node:buffer";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient, routeOnce } from "../../tools/flow.ts";
import { getNetwork } from "./network.ts";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const composer = (page: Page) => page.locator("post-composer").getByRole("textbox").last();

/** Phones end whole browsers in the background. These open their tabs again, without the session storage. */
async function endBrowser(page: Page): Promise<void> {
  // Reloading before the words are stored would lose them for a reason that isn't tested here.
  // Callers must therefore have typed something containing "Half a thought", as the list's name
  // does too.
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain("Half a thought");
  // An init script runs before the page's own scripts, so the client already starts without its
  // session storage. It belongs to this page only and stays in force for its later loads.
  await page.addInitScript(() => sessionStorage.clear());
  // Leaving with unsaved words can raise a question, and accepting it lets the reload go on. The
  // listener has to be there before the reload starts.
  page.once("dialog", (question) => void question.accept());
  await page.reload();
}

test.each([
  {
    kind: "a post",
    path: "/",
    begin: (page: Page) => button(page, "New Post").first().click(),
    field: composer,
  },
  {
    kind: "a message",
    path: "/messages",
    begin: async (page: Page) => {
      await button(page, "New chat").first().click();
      await page.getByPlaceholder("Search for people").fill("mei");
      await page.locator("new-chat-dialog .profile-row", { hasText: "@mei.test" }).click();
    },
    field: (page: Page) => page.locator("chat-input").getByRole("textbox"),
  },
])("$kind is there again after the browser's end", async ({ path, begin, field }) => {
  const page = await openClient({ account: "wren", path });
  await begin(page);
  await field(page).click();
  await page.keyboard.type("Half a thought");
  await endBrowser(page);
  await expect.poll(() => field(page).innerText()).toBe("Half a thought");
  // Another tab has nothing to do with it.
  const other = await page.context().newPage();
  await other.goto(page.url());
  // Waits for whichever of the two this address shows. Counting earlier would find nothing simply
  // because the page wasn't drawn yet.
  await button(other, "New Post").or(field(other)).first().waitFor();
  expect(await other.locator("post-composer, chat-input").getByText("Half a thought").count()).toBe(0);
});

test("on a phone's installed client a session that ends while somebody writes costs no word", async () => {
  const page = await openClient({ path: "/login?returnTo=%2Fnotifications" });
  await page.addInitScript(() => {
    Object.defineProperty(navigator, "standalone", { value: true });
    const match = window.matchMedia.bind(window);
    // A query about a coarse pointer is swapped for "all", which matches on any device; other
    // queries are passed on unchanged. The reload below is what puts this into effect.
    window.matchMedia = (query) => match(query.includes("pointer: coarse") ? "all" : query);
  });
  await page.reload();
  const signIn = async () => {
    await page.getByLabel("Username or email").fill("wren.test");
    await page.getByLabel("Password").fill("practice");
    await button(page, "Next").click();
  };
  await signIn();
  await button(page, "New Post").first().click();
  await composer(page).click();
  await page.keyboard.type("Half a thought");
  // The tokens vanish while the page keeps running, so the missing session comes up when the post
  // is sent and not at a fresh start.
  await page.evaluate(() => ["accessJwt", "refreshJwt"].map((key) => localStorage.removeItem(key)));
  // Browser dialogs are accepted so that none can hold up the page, but they are also noted: the
  // list must still be empty at the end.
  const questions: string[] = [];
  page.on("dialog", (question) => {
    questions.push(question.type());
    void question.accept();
  });
  await button(page, "Post").click();
  await page
    .getByRole("dialog", { name: "You have been signed out" })
    .getByRole("button", { name: "Sign in" })
    .click();
  await signIn();
  await expect.poll(() => composer(page).innerText()).toBe("Half a thought");
  expect(page.url()).toContain("/notifications");
  expect(questions).toEqual([]);
});

test("a picture and its description are there again after the browser's end, and are posted", async () => {
  // Nobody else posts as her while the flows run.
  const page = await openClient({ account: "nadia" });
  await button(page, "New Post").first().click();
  await composer(page).click();
  await page.keyboard.type("Half a thought");
  // A piece of the page itself, 300 by 200 pixels, serves as the picture, so no image file is
  // needed.
  const buffer = Buffer.from(await page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 200 } }));
  await page.locator(".composer-file-input").setInputFiles({ name: "a.png", mimeType: "image/png", buffer });
  await button(page, "Add alt text").click();
  await page.keyboard.type("Half a picture");
  await button(page, "Save").click();
  // endBrowser waits only for the text, which was typed earlier. The description is stored later
  // and needs a wait of its own.
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain("Half a picture");
  await endBrowser(page);
  // An image's accessible name is its alt text, so finding it by that name shows that both picture
  // and description came back.
  await page.locator("post-composer").getByRole("img", { name: "Half a picture" }).waitFor();
  await button(page, "Post").click();
  await page.getByText("Your post was sent").waitFor();
  // Records are listed newest first, so a limit of 1 gives the post just sent. The data server is
  // asked directly, whatever the page may show.
  const query = "repo=nadia.test&collection=app.bsky.feed.post&limit=1";
  const answer = await fetch(`${getNetwork().urls.dataServer}/xrpc/com.atproto.repo.listRecords?${query}`);
  expect(await answer.text()).toContain('"alt":"Half a picture"');
});

test("a list whose page ended before its answer came is there once", async () => {
  const page = await openClient({ account: "wren", path: "/lists" });
  const name = `Half a thought ${Date.now()}`;
  const create = async () => {
    await button(page, "+ New").click();
    // The form is empty the first time and must hold the kept name the second time. The flag is
    // declared further down, which works because create isn't called before that.
    await expect.poll(() => page.getByLabel("List Name").inputValue()).toBe(isKept ? name : "");
    await page.getByLabel("List Name").fill(name);
    await button(page, "Create").click();
  };
  let isKept = false;
  // The first answer never comes.
  const isMade = new Promise<void>((made) => {
    // The request does reach the server, but its answer is never handed to the page. The list then
    // exists while the page still waits to hear of it.
    void routeOnce(page, "**/com.atproto.repo.createRecord", async (route) => {
      await route.fetch();
      made();
    });
  });
  await create();
  // Ending the browser before the server has answered could mean that no list was made, and a
  // second attempt would prove nothing.
  await isMade;
  await endBrowser(page);
  isKept = true;
  await create();
  await page.getByText("List created").waitFor();
  await page.goto("/lists");
  await page.getByText(name).first().waitFor();
  // Both attempts used the same name, so a repeated creation would give 2 here. The time in the
  // name keeps lists from earlier runs out of the count.
  expect(await page.locator(".feeds-list-item-title", { hasText: name }).count()).toBe(1);
});

test("a profile's new words are there again in their form after the browser's end", async () => {
  const page = await openClient({ account: "wren", path: "/profile" });
  await button(page, "Edit Profile").click();
  await page.getByLabel("Description").fill("Half a thought");
  await endBrowser(page);
  await button(page, "Edit Profile").click();
  await expect.poll(() => page.getByLabel("Description").inputValue()).toBe("Half a thought");
});
