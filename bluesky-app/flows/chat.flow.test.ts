import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient, routeOnce } from "../../tools/flow.ts";
import { getNetwork } from "./network.ts";

const SEND = "**/xrpc/chat.bsky.convo.sendMessage";
const messages = (page: Page) => page.locator(".page-visible .message-bubble");
const write = async (page: Page, text: string) => {
  await page.locator(".page-visible chat-input [contenteditable]").click();
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
};
/** The newest unread chats stand on top of the list. */
async function openChatWith(page: Page, name: string): Promise<void> {
  await page.locator(".convo-row", { hasText: name }).first().click();
  await page.locator("chat-input").waitFor();
}

test("two people talk, react and lose their connection, and nothing is lost or doubled", async () => {
  const word = `w${Date.now()}`;
  const tomas = await openClient({ account: "tomas", path: "/messages" });
  await tomas.getByRole("button", { name: "New chat", exact: true }).first().click();
  await tomas.getByPlaceholder("Search for people").fill("mei");
  await tomas.locator("new-chat-dialog .profile-row", { hasText: "@mei.test" }).click();
  await tomas.waitForURL("**/messages/*");
  await write(tomas, `${word} one`);
  await messages(tomas).getByText(`${word} one`).waitFor();

  const mei = await openClient({ account: "mei", path: "/messages", viewport: { width: 390, height: 844 } });
  await openChatWith(mei, word);
  await messages(mei).getByText(`${word} one`).waitFor();

  // The message arrives, but its answer is lost on the way, and the network with it.
  await routeOnce(tomas, SEND, async (route) => {
    await route.fetch();
    await tomas.context().setOffline(true);
    await route.abort();
  });
  await write(tomas, `${word} two`);
  await tomas.getByText("Failed to send message").waitFor();
  await tomas.context().setOffline(false);
  await messages(tomas).getByText(`${word} two`).waitFor();
  // What has turned up in the conversation isn't there to be sent again.
  const field = tomas.locator("chat-input [contenteditable], chat-input textarea").first();
  await expect.poll(async () => (await field.textContent())?.trim()).toBe("");
  await messages(mei).getByText(`${word} two`).waitFor();

  const row = mei.locator(".message-row", { hasText: `${word} two` });
  await row.locator(".message-line").hover();
  await row.getByRole("button", { name: "React to message" }).click();
  await row.getByRole("button", { name: "React with 👍" }).click();
  await row.locator(".reaction-bubbles.own").waitFor();
  await tomas
    .locator(".message-row", { hasText: `${word} two` })
    .locator(".reaction-bubbles")
    .waitFor();
  await write(mei, `${word} three`);
  await messages(tomas).getByText(`${word} three`).waitFor();
  for (const page of [tomas, mei]) {
    const texts = (await messages(page).allTextContents()).map((text) => text.trim());
    expect(texts.filter((text) => text.startsWith(word))).toEqual(
      ["one", "two", "three"].map((n) => `${word} ${n}`),
    );
  }

  await tomas.getByRole("button", { name: "Conversation actions" }).click();
  await tomas.getByRole("button", { name: "Leave conversation" }).click();
  await tomas.getByRole("dialog").getByRole("button", { name: "Leave conversation" }).click();
  await tomas.getByText("Left conversation").waitFor();
  await tomas.locator("#chat-view main").waitFor();
  expect(await tomas.locator(".convo-row", { hasText: word }).count()).toBe(0);
});

test("a group is created, joined by its link, renamed and locked, and left again", async () => {
  const word = `w${Date.now()}`;
  const jonas = await openClient({ account: "jonas", path: "/messages" });
  const headers = await (await jonas.waitForRequest(/chat\.bsky\.convo/)).allHeaders();
  /** What this client leaves to others. */
  const call = async (method: string, body: object) => {
    const response = await fetch(`${getNetwork().urls.dataServer}/xrpc/chat.bsky.${method}`, {
      method: "POST",
      headers: {
        "content-type": "application/json",
        authorization: headers.authorization ?? "",
        "atproto-proxy": headers["atproto-proxy"] ?? "",
      },
      body: JSON.stringify(body),
    });
    const answer = await response.json();
    expect(response.status, JSON.stringify(answer)).toBe(200);
    return answer;
  };

  const directPath = await jonas.locator(".convo-row", { hasText: "@marta.test" }).getAttribute("href");
  await jonas.getByRole("button", { name: "New chat", exact: true }).first().click();
  const dialog = jonas.getByRole("dialog");
  await dialog.getByRole("button", { name: "New group chat" }).click();
  await dialog.getByRole("button", { name: "@ines.test" }).click();
  await dialog.getByRole("button", { name: "Next" }).click();
  await dialog.getByPlaceholder("Group name").fill(word);
  await dialog.getByRole("button", { name: "Create" }).click();
  await jonas.locator(".page-visible .header-title", { hasText: word }).waitFor();
  const convoId = new URL(jonas.url()).pathname.split("/").at(-1);
  const { joinLink } = await call("group.createJoinLink", {
    convoId,
    joinRule: "anyone",
    requireApproval: false,
  });
  const embed = { $type: "chat.bsky.embed.joinLink", code: joinLink.code };
  await call("convo.sendMessage", {
    convoId: directPath?.split("/").at(-1),
    message: { text: "Come in", embed },
  });

  const marta = await openClient({ account: "marta", path: "/messages" });
  await openChatWith(marta, "@jonas.test");
  const invitation = marta.locator(".chat-join-link", { hasText: word });
  await invitation.getByRole("button", { name: "Join" }).click();
  await marta.getByRole("dialog").getByRole("button", { name: "Join" }).click();
  const title = marta.locator(".page-visible .header-title");
  await title.getByText(word).waitFor();
  await write(marta, "Here I am");
  await messages(jonas).getByText("Here I am").waitFor();

  await call("group.editGroup", { convoId, name: `${word} at last` });
  await title.getByText(`${word} at last`).waitFor();
  await call("convo.lockConvo", { convoId });
  await marta.getByText("This chat is locked.").waitFor();
  expect(await marta.locator(".page-visible chat-input").count()).toBe(0);

  await title.click();
  await marta.getByRole("button", { name: "Leave this group chat" }).click();
  await marta.getByRole("dialog").getByRole("button", { name: "Leave group chat" }).click();
  await marta.getByText("Left group chat").waitFor();
});

test("a conversation of thousands opens at its newest message and loads older ones above the view", async () => {
  const page = await openClient({ account: "marta", path: "/messages" });
  await openChatWith(page, "@otto.test");
  const rows = page.locator(".message-row");
  await rows.last().waitFor();
  const inView = await rows
    .last()
    .evaluate((row) => row.getBoundingClientRect().bottom <= window.innerHeight);
  expect(inView).toBe(true);
  const count = await rows.count();
  await page.locator(".message-scroller").hover();
  await page.mouse.wheel(0, -50_000);
  await expect.poll(() => rows.count()).toBeGreaterThan(count);
});
