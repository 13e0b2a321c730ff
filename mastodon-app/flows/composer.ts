import type { Page } from "playwright-core";
import sharp from "sharp";
import { beforeEach, onTestFinished } from "vitest";
import { PracticeControl } from "../../practice/control.ts";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient } from "../../tools/flow.ts";

interface Post {
  id: string;
  poll: { options: { title: string }[]; expires_at: string } | null;
  content: string;
  visibility: string;
  spoiler_text: string;
  in_reply_to_id: string | null;
  media_attachments: { id: string; type: string; description: string | null }[];
}

export const POSTS = "/api/v1/statuses";
/** An origin of its own for each file: the other flows notice nothing of what the server does to these. */
export const HOST = `writing-${crypto.randomUUID().slice(0, 8)}.localhost`;
const getToken = (name: string) => `practice-token-of-${name}`;

/** Every text is written once, so that tests side by side find their own posts. */
export let mark = "";
export function renewMark(): void {
  mark = `mark${Math.random().toString(36).slice(2, 10)}`;
}
beforeEach(renewMark);

/** The newest posts of an account that hold this test's mark, as their server has them. */
export async function listPosts(page: Page, name = "oda"): Promise<Post[]> {
  const { accounts } = getClient<MastodonNetwork>();
  const server = `http://${accounts.find((account) => account.name === name)?.server}`;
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

export const getOrigin = () => getClient().clientUrl.replace("localhost", HOST);

export function getControl(): PracticeControl {
  const control = new PracticeControl(getClient<MastodonNetwork>().urls.first);
  onTestFinished(() => control.clear());
  return control;
}

export async function openComposer(page: Page, text?: string): Promise<void> {
  await page.locator("#compose-button").click();
  await page.locator(".compose-field").waitFor();
  if (text) await page.locator(".compose-field").fill(text);
}

export const send = (page: Page) => page.locator(".composer button[form=compose-form]").click();
export const getNotice = (page: Page) => page.getByText("Post published. Check it out.");
/** The notice goes by itself after a while: whoever looks for it later may find it gone. */
export async function sendAndOpen(page: Page): Promise<void> {
  await Promise.all([getNotice(page).click(), send(page)]);
}
export const waitForEnd = (page: Page) => page.locator(".composer").waitFor({ state: "detached" });

/** Sends a post that the server takes, though nobody hears of it. */
export async function failToHear(page: Page, control: PracticeControl): Promise<void> {
  await control.loseAnswer(POSTS, { method: "POST", origin: getOrigin() });
  await send(page);
  await page.locator(".toastify.alert").first().waitFor();
  await control.clear();
}

/** A picture of one colour that fits every server. */
export async function createPicture(colour: string) {
  const image = sharp({ create: { width: 64, height: 48, channels: 3, background: colour } });
  return { name: `${colour}.png`, mimeType: "image/png", buffer: await image.png().toBuffer() };
}

export async function attach(page: Page, colour: string, description: string): Promise<void> {
  const fields = page.locator(".media-attachment textarea");
  const count = await fields.count();
  await page
    .locator("input[type=file]")
    .last()
    .setInputFiles([await createPicture(colour)]);
  await fields.nth(count).fill(description);
}

export const openDrafts = (page: Page) => page.getByRole("heading", { name: "Unsent drafts" }).waitFor();
export const getField = (page: Page) => page.locator(".compose-field");

export async function popOut(page: Page): Promise<Page> {
  const [popup] = await Promise.all([
    page.waitForEvent("popup"),
    page.getByRole("button", { name: "Pop out" }).click(),
  ]);
  return popup;
}
