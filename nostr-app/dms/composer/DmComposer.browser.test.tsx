import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createBareProfile } from "../../services/events/profile.ts";
import { tabStore } from "../../services/settings/tabStore.ts";
import { clientService, emojiService, mediaUploadService } from "../../services/singletons.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { PageActiveContext } from "../../ui/navigation/PageActiveContext.ts";
import { ADA, BO, createMessage } from "../conversation/testMessages.ts";
import type { ReplyTo } from "../engine/sending.ts";
import { dmService } from "../services.ts";
import { AttachmentStrip } from "./AttachmentStrip.tsx";
import { DmComposer } from "./DmComposer.tsx";
import { saveDraft } from "./editorContent.ts";

vi.mock(import("../../ui/controls/foreignPresses.ts"), { spy: true });

const sendMessage = vi.fn<typeof dmService.sendMessage>();

beforeEach(() => {
  sessionStorage.clear();
  // What the device has refused lives on in the page.
  saveDraft(ADA, BO, []);
  sendMessage.mockReset().mockResolvedValue(createMessage("sent", { at: 0, from: ADA }));
  vi.spyOn(dmService, "sendMessage").mockImplementation(sendMessage);
  vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(async () => {
  vi.restoreAllMocks();
  await page.viewport(1280, 800);
});

const nothing = () => {};

async function openComposer(pubkey = ADA, replyTo: ReplyTo | null = null) {
  const { page, wrapper } = createTestProviders();
  const draw = (isActive: boolean) => (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <PageActiveContext value={isActive}>
          <DmComposer
            recipientPubkey={BO}
            replyTo={replyTo}
            onCancelReply={nothing}
            onReplyClick={nothing}
            onSent={nothing}
          />
        </PageActiveContext>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
  const screen = await render(draw(true), { wrapper });
  page.logIn({ pubkey });
  const field = screen.getByRole("textbox");
  await expect.poll(() => field.element()).toBeInstanceOf(HTMLElement);
  const setActive = (isActive: boolean) => screen.rerender(draw(isActive));
  return {
    ...screen,
    page,
    setActive,
    field,
    getText: () => field.element().textContent?.replaceAll("\u00a0", " "),
  };
}

/** Two people of one name, and one whose name begins with it. */
const people = ["c", "d", "e"].map((letter, position) => ({
  ...createBareProfile(letter.repeat(64)),
  username: position === 2 ? "Anna" : "Ann",
}));

async function mention(query: string, position: number) {
  vi.spyOn(clientService, "searchProfilesFromLocal").mockResolvedValue(people.slice(position, position + 1));
  await userEvent.keyboard(`@${query}`);
  await expect.poll(() => document.querySelector(".suggestion-list")).not.toBeNull();
  await userEvent.keyboard("{Enter}");
}

test("exactly the people who were chosen are named, also with the same name", async () => {
  const { field } = await openComposer();
  await field.click();
  await mention("an", 0);
  await mention("an", 1);
  await mention("an", 2);
  await userEvent.keyboard("and Ann{Enter}");
  const [one, other, third] = people.map(({ npub }) => `nostr:${npub}`);
  await expect.poll(() => sendMessage).toHaveBeenCalledTimes(1);
  expect(sendMessage.mock.calls[0]?.slice(0, 3)).toEqual([ADA, BO, `${one} ${other} ${third} and Ann`]);
});

/** A finger that comes down there, and goes so far to the left, at once or when it has waited. */
async function touch(x: number, y: number, distance: number, wait = async () => {}) {
  const devTools = cdp() as { send(method: string, parameters: object): Promise<unknown> };
  const frame = window.frameElement?.getBoundingClientRect();
  const [left = 0, top = 0] = [frame?.left, frame?.top];
  const dispatch = (type: string, ...points: number[]) =>
    devTools.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: points.map((at) => ({ x: left + at, y: top + y })),
    });
  await dispatch("touchStart", x);
  await wait();
  for (let step = 1; distance && step <= 4; step++) await dispatch("touchMove", x - (distance * step) / 4);
  await dispatch("touchEnd");
}

test("a tap beside the send button sends, a swipe that begins there doesn't", async () => {
  // So small that it is shown in its own size.
  await page.viewport(390, 600);
  const { field, getByRole, getText } = await openComposer();
  await field.click();
  await userEvent.keyboard("half a tho");
  const { left, top, height } = getByRole("button", { name: "Send" }).element().getBoundingClientRect();
  const place = [left - 12, top + height / 2] as const;
  await touch(...place, 80);
  expect(getText()).toBe("half a tho");
  await touch(...place, 0);
  await expect.poll(() => sendMessage).toHaveBeenCalledTimes(1);
});

test("a finger moves the strip of files, and a file once it was held", async () => {
  await page.viewport(390, 600);
  const attachments = Array.from({ length: 10 }, (_, index) => ({
    id: `file ${index}`,
    file: new File([], `${index}.txt`),
    previewUrl: "",
    mimeType: "text/plain",
    progress: 0,
    cancel: nothing,
  }));
  const onReorder = vi.fn();
  const { wrapper } = createTestProviders();
  const strip = <AttachmentStrip attachments={attachments} onReorder={onReorder} onRemove={nothing} />;
  await render(strip, { wrapper });
  const list = page.getByRole("list").element();
  // On a busy machine the finger comes to move so late that it would have held the file.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  await touch(300, 60, 200).finally(() => vi.useRealTimers());
  await expect.poll(() => list.scrollLeft).toBeGreaterThan(100);
  expect(onReorder).not.toHaveBeenCalled();

  const isHeld = () => document.querySelector("[data-dragged]") !== null;
  await touch(300, 60, 200, () => expect.poll(isHeld).toBe(true));
  await expect.poll(() => onReorder).toHaveBeenCalledOnce();
});

test.each([
  ["Enter", () => userEvent.keyboard("{Enter}")],
  ["a press of the button", () => page.getByRole("button", { name: "Send" }).click()],
])("%s that may be meant for another site's window sends no half message", async (_, submit) => {
  const { field } = await openComposer();
  await field.click();
  await userEvent.keyboard("I think that you");
  vi.mocked(mayBeForeign).mockReturnValueOnce(true);
  await submit();
  expect(sendMessage).not.toHaveBeenCalled();
  await userEvent.keyboard(" are right{Enter}");
  await expect.poll(() => sendMessage.mock.calls[0]?.[2]).toBe("I think that you are right");
});

test("what could not be stored comes back, before what was typed since", async () => {
  let fail: (error: Error) => void = nothing;
  sendMessage.mockImplementation(() => new Promise((_, reject) => (fail = reject)));
  const { field, getText } = await openComposer();
  await field.click();
  await mention("an", 0);
  await userEvent.keyboard("hello{Enter}");
  await expect.poll(() => getText()).toBe("");
  await userEvent.keyboard("more");
  fail(new Error("The disk is full"));
  await expect.poll(() => getText()).toBe("@Ann hellomore");
  expect(vi.mocked(toast.error).mock.calls[0]?.[0]).toBe("Failed to send message: The disk is full");
  sendMessage.mockResolvedValue(createMessage("sent", { at: 0, from: ADA }));
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => sendMessage.mock.calls[1]?.[2]).toBe(`nostr:${people[0]?.npub} hellomore`);
});

test("suggestions keep the choice, come again for the next word once closed, and go with the message", async () => {
  const { field, getByRole, setActive } = await openComposer();
  vi.spyOn(clientService, "searchProfilesFromLocal").mockResolvedValue(people);
  const countSuggested = () => document.querySelectorAll(".suggestion-item").length;
  await field.click();
  await userEvent.keyboard("@an");
  await expect.poll(countSuggested).toBe(3);
  await userEvent.keyboard("{ArrowDown}");
  // Drawn anew, as with each step of an upload.
  await setActive(true);
  await expect.element(getByRole("option").nth(1)).toHaveAttribute("aria-selected", "true");
  await userEvent.keyboard("{Escape}");
  await expect.poll(countSuggested).toBe(0);
  await userEvent.keyboard("{Backspace}{Backspace}{Backspace}");
  await expect.poll(() => field.element().getAttribute("data-placeholder")).toBe("Type a message...");
  await userEvent.keyboard("@an");
  await expect.poll(countSuggested).toBe(3);
  await getByRole("button", { name: "Send" }).click();
  await expect.poll(countSuggested).toBe(0);
  expect(sendMessage.mock.calls[0]?.[2]).toBe("@an");
});

test("a smiley is sent as it was typed by who has custom emoji, too", async () => {
  const emojis = [{ shortcode: "dance", url: "https://e.example/dance.png" }];
  vi.spyOn(emojiService, "searchEmojis").mockResolvedValue(emojis);
  const { field, getByRole } = await openComposer();
  await field.click();
  await userEvent.keyboard("See you :D");
  await expect.element(getByRole("option")).toBeVisible();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => sendMessage.mock.calls[0]?.[2]).toBe("See you :D");
});

test("files are there again after the page was left, and those on their way begin anew", async () => {
  const upload = vi.spyOn(mediaUploadService, "upload").mockReturnValue(new Promise(nothing));
  const first = await openComposer();
  const input = document.querySelector("input[type=file]") ?? expect.fail();
  await userEvent.upload(input, [new File(["one"], "one.txt"), new File(["two"], "two.txt")]);
  await expect.poll(() => upload).toHaveBeenCalledTimes(1);
  await first.unmount();
  expect(upload.mock.calls[0]?.[1]?.signal?.aborted).toBe(true);

  upload.mockResolvedValue({ url: "https://m.example/file", tags: [] });
  const sendFile = vi.spyOn(dmService, "sendFileMessage").mockRejectedValue(new Error("The disk is full"));
  const later = await openComposer();
  await expect.poll(() => document.querySelectorAll(".attachment").length).toBe(2);
  await later.getByRole("button", { name: "Send" }).click();
  await expect.poll(() => sendFile).toHaveBeenCalledTimes(1);
  await expect.poll(() => document.querySelectorAll(".attachment").length).toBe(2);
  for (const name of ["Remove one.txt", "Remove two.txt"]) await later.getByLabelText(name).click();
});

test("what could not be stored waits for the next visit when the page was left", async () => {
  let fail: (error: Error) => void = nothing;
  sendMessage.mockImplementation(() => new Promise((_, reject) => (fail = reject)));
  const first = await openComposer();
  await first.field.click();
  await userEvent.keyboard("hello{Enter}");
  await expect.poll(() => sendMessage).toHaveBeenCalledTimes(1);
  await first.unmount();
  fail(new Error("The disk is full"));
  await expect.poll(() => toast.error).toHaveBeenCalled();
  const later = await openComposer();
  await expect.poll(() => later.getText()).toBe("hello");
});

test("the emoji in the field are those that the other one reads", async () => {
  const [gm, otherGm, cat] = ["gm", "gm", "猫"].map((shortcode, index) => ({
    type: "emoji" as const,
    emoji: { shortcode, url: `https://e.example/${index}.png` },
  }));
  if (!gm || !otherGm || !cat) throw new Error("There are no emoji");
  saveDraft(ADA, BO, [gm]);
  const { field, setActive } = await openComposer();
  saveDraft(ADA, BO, [{ type: "text", text: "at 8:00" }, otherGm, gm, otherGm, cat]);
  await setActive(false);
  await setActive(true);
  await field.click();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => sendMessage).toHaveBeenCalledTimes(1);
  const [, , message, , tags] = sendMessage.mock.calls[0] ?? [];
  expect(message).toBe("at 8:00 :gm::gm_2::gm::_:");
  expect(tags).toEqual([
    ["emoji", "gm", otherGm.emoji.url],
    ["emoji", "gm_2", gm.emoji.url],
    ["emoji", "_", cat.emoji.url],
  ]);
});

test("somebody with a Latin name is named among Arabic words with the sign before the name", async () => {
  const [ann] = people;
  saveDraft(ADA, BO, [
    { type: "text", text: "سلام " },
    { type: "mention", npub: ann?.npub ?? "", name: "Ann" },
    { type: "text", text: " مرحبا" },
  ]);
  await openComposer();
  const name = document.querySelector(".dm-editor-mention")?.firstChild ?? expect.fail();
  const getLeft = (position: number) => {
    const range = document.createRange();
    range.setStart(name, position);
    range.setEnd(name, position + 1);
    return range.getBoundingClientRect().left;
  };
  expect(getLeft(0)).toBeLessThan(getLeft(1));
});

test("who answers goes on behind what is already written", async () => {
  saveDraft(ADA, BO, [{ type: "text", text: "first half" }]);
  const question = { id: "question", senderPubkey: BO, content: "Well?", tags: [] };
  const { getText } = await openComposer(ADA, question);
  await userEvent.keyboard(", second half");
  expect(getText()).toBe("first half, second half");
});

test("text that was not sent waits for its own account", async () => {
  const first = await openComposer();
  await first.field.click();
  await userEvent.keyboard("half a tho");
  first.page.logIn({ pubkey: "f".repeat(64) });
  await expect.poll(() => first.getText()).toBe("");
  await first.unmount();
  const later = await openComposer();
  await expect.poll(() => later.getText()).toBe("half a tho");
});

test("what another page of the conversation has sent or changed is no longer the old text in this one", async () => {
  const { field, getText, setActive } = await openComposer();
  await field.click();
  await userEvent.keyboard("hello");
  await setActive(false);
  expect(getText()).toBe("hello");
  saveDraft(ADA, BO, [{ type: "text", text: "hello there" }]);
  await setActive(true);
  expect(getText()).toBe("hello there");

  // A device that keeps nothing leaves the text where it is.
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("The disk is full");
  });
  await field.click();
  await userEvent.keyboard("{End}, Bo");
  await setActive(false);
  await setActive(true);
  expect(getText()).toBe("hello there, Bo");
});

test.each([
  [
    "text from an office program stays text, though a picture of it comes along",
    "<b>Total 12</b>",
    0,
    "Total 12",
  ],
  ["a file that was copied is attached, though its name comes along", "", 1, ""],
  [
    "a picture that was copied from a page is attached, though its address comes along",
    '<img src="https://a.example/1.png">',
    1,
    "",
  ],
])("%s", async (_, html, fileCount, text) => {
  vi.spyOn(mediaUploadService, "upload").mockReturnValue(new Promise(() => {}));
  const { field, getText, getByLabelText } = await openComposer();
  await field.click();
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", "Total 12");
  if (html) clipboardData.setData("text/html", html);
  clipboardData.items.add(new File(["x"], "image.png", { type: "image/png" }));
  const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  field.element().dispatchEvent(paste);
  await expect.poll(getText).toBe(text);
  await expect.poll(() => document.querySelectorAll(".attachment").length).toBe(fileCount);
  if (fileCount > 0) await getByLabelText("Remove image.png").click();
});

test("a file that is dropped on the messages is attached, one beside the conversation is not", async () => {
  vi.spyOn(mediaUploadService, "upload").mockReturnValue(new Promise(nothing));
  const { container, field, getByLabelText } = await openComposer();
  container.className = "page-area";
  // From then on the composer listens.
  await field.click();
  function drop(place: Element) {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(["x"], "cat.png", { type: "image/png" }));
    return place.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
  }
  expect([drop(container), drop(document.body)]).toEqual([false, true]);
  // Somebody has moved a picture of the conversation by accident.
  document.body.dispatchEvent(new DragEvent("dragstart"));
  expect(drop(container)).toBe(true);
  window.dispatchEvent(new DragEvent("dragend"));
  await expect.poll(() => document.querySelectorAll(".attachment").length).toBe(1);
  await getByLabelText("Remove cat.png").click();
});

test("of two pages of one conversation each has its own files, so that none is sent twice", async () => {
  vi.spyOn(mediaUploadService, "upload").mockReturnValue(new Promise(nothing));
  const listKept = () => JSON.parse(tabStore.read(`dm-files ${ADA} ${BO}`) ?? "[]").length;
  for (const [index, name] of ["one.txt", "two.txt"].entries()) {
    await openComposer();
    const findInput = () => document.querySelectorAll("input[type=file]")[index];
    await expect.poll(findInput).toBeDefined();
    await userEvent.upload(findInput() ?? expect.fail(), new File([name], name));
    await expect.poll(listKept).toBe(index + 1);
  }
  const removers = page.getByRole("button", { name: /^Remove/ });
  expect(removers.elements()).toHaveLength(2);
  await removers.first().click();
  await expect.poll(listKept).toBe(1);
  await removers.click();
  await expect.poll(listKept).toBe(0);
});

test("a file of a type that the browser doesn't know is sent with its ending", async () => {
  vi.spyOn(mediaUploadService, "upload").mockResolvedValue({ url: "https://m.example/file", tags: [] });
  const sendFile = vi.spyOn(dmService, "sendFileMessage").mockResolvedValue(createMessage("sent", { at: 0 }));
  const { getByRole } = await openComposer();
  const input = document.querySelector("input[type=file]") ?? expect.fail();
  await userEvent.upload(input, new File(["x"], "Garden.QGZ"));
  await getByRole("button", { name: "Send" }).click();
  await expect.poll(() => sendFile.mock.calls[0]?.[3]).toBe("application/qgz");
});

test("the first of several files carries the quote when nothing is written", async () => {
  vi.spyOn(mediaUploadService, "upload").mockResolvedValue({ url: "https://m.example/file", tags: [] });
  const sendFile = vi.spyOn(dmService, "sendFileMessage").mockResolvedValue(createMessage("sent", { at: 0 }));
  const question = { id: "question", senderPubkey: BO, content: "Which one?", tags: [] };
  const { getByRole } = await openComposer(ADA, question);
  const input = document.querySelector("input[type=file]") ?? expect.fail();
  await userEvent.upload(input, [new File(["one"], "one.txt"), new File(["two"], "two.txt")]);
  await getByRole("button", { name: "Send" }).click();
  await expect.poll(() => sendFile.mock.calls.map((call) => call.at(10))).toEqual([question, undefined]);
});
