import type { Editor } from "@tiptap/core";
import { Document } from "@tiptap/extension-document";
import { Paragraph } from "@tiptap/extension-paragraph";
import { Text } from "@tiptap/extension-text";
import { EditorContent, useEditor } from "@tiptap/react";
import { npubEncode } from "nostr-tools/nip19";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { FollowListContext } from "../../providers/contexts/FollowListContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService, emojiService } from "../../services/singletons.ts";
import { serializeEditor } from "../editor/serializeEditor.ts";
import { suggestionPopupController } from "../editor/suggestionPopupController.ts";
import { clipboardAndDropHandler } from "../uploads/clipboardAndDropHandler.ts";
import { customEmojiExtension } from "./customEmojiExtension.tsx";
import { mentionExtension, mentionSuggestion } from "./mentionExtension.tsx";

const [stranger, friend] = [createPerson().pubkey, createPerson().pubkey];
const PICTURE = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>";
const EMOJIS = ["wave", "boat"].map((shortcode) => ({ shortcode, url: `${PICTURE}#${shortcode}` }));

function TestEditor({ onCreate }: { onCreate: (editor: Editor) => void }) {
  const editor = useEditor({
    extensions: [
      Document,
      Paragraph,
      Text,
      customEmojiExtension,
      clipboardAndDropHandler,
      mentionExtension.configure({ suggestion: mentionSuggestion, deleteTriggerWithBackspace: true }),
    ],
    autofocus: true,
    editorProps: { attributes: { role: "textbox" } },
    onCreate: (created) => onCreate(created.editor),
  });
  return <EditorContent editor={editor} />;
}

async function openEditor() {
  let editor: Editor | undefined;
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (id) => createBareProfile(id));
  vi.spyOn(clientService, "searchNpubsFromLocal").mockResolvedValue(
    [stranger, friend].map((key) => npubEncode(key)),
  );
  const { wrapper: Providers } = createTestProviders({ isUserTrusted: () => false });
  const draw = () => (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <FollowListContext
            value={{ followingSet: new Set([friend]), follow: async () => {}, unfollow: async () => {} }}
          >
            <TestEditor
              onCreate={(created) => {
                editor = created;
              }}
            />
          </FollowListContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
  const { rerender } = await render(draw());
  await userEvent.click(page.getByRole("textbox"));
  return {
    getText: () => serializeEditor(editor?.getJSON() ?? {}),
    renewFollowList: () => rerender(draw()),
  };
}

test("who is followed is offered first, the field tells whom Enter names, and a name is removed and pasted as a whole", async () => {
  const { getText } = await openEditor();
  await userEvent.keyboard("Hi @x");
  await expect.poll(() => page.getByRole("option").elements().length).toBe(2);
  const field = page.getByRole("textbox").element();
  const getActive = () => document.getElementById(field.getAttribute("aria-activedescendant") ?? "");
  const [first, second] = page.getByRole("option").elements();
  expect(getActive()).toBe(first);
  await userEvent.keyboard("{ArrowDown}");
  await expect.poll(getActive).toBe(second);
  await userEvent.keyboard("{ArrowUp}{Enter}");
  await expect.poll(getText).toBe(`Hi nostr:${npubEncode(friend)}`);
  expect(field.hasAttribute("aria-activedescendant")).toBe(false);
  await userEvent.keyboard("{Backspace}{Backspace}");
  expect(getText()).toBe("Hi");
  const name = `nostr:${npubEncode(stranger)}`;
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", `and ${name}!`);
  page
    .getByRole("textbox")
    .element()
    .dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
  expect(getText()).toBe(`Hi and ${name}!`);
  await expect.element(page.getByRole("textbox")).not.toHaveTextContent("nostr:");
});

test("who is chosen stays it when the follow list comes meanwhile", async () => {
  const { getText, renewFollowList } = await openEditor();
  await userEvent.keyboard("Hi @x");
  await expect.element(page.getByRole("option").first()).toBeVisible();
  await userEvent.keyboard("{ArrowDown}");
  await renewFollowList();
  await userEvent.keyboard("{Enter}");
  await expect.poll(getText).toBe(`Hi nostr:${npubEncode(stranger)}`);
});

test("naming somebody leaves the page behind the editor where it was, and keys bring further people into view", async () => {
  await openEditor();
  const feed = document.body.appendChild(document.createElement("div"));
  feed.style.height = "3000px";
  onTestFinished(() => feed.remove());
  const people = Array.from({ length: 20 }, () => npubEncode(createPerson().pubkey));
  vi.spyOn(clientService, "searchNpubsFromLocal").mockResolvedValue(people);
  await userEvent.keyboard("@x");
  await expect.poll(() => page.getByRole("option").elements().length).toBe(people.length);
  await userEvent.keyboard("{ArrowUp}");
  const list = page.getByRole("listbox").element();
  await expect.poll(() => list.scrollTop).toBeGreaterThan(0);
  const last = page.getByRole("option").last().element();
  expect(last.getBoundingClientRect().bottom).toBeLessThanOrEqual(list.getBoundingClientRect().bottom + 1);
  expect(scrollY).toBe(0);
});

test("whose name comes only after it was typed is offered without another key, to who is still writing", async () => {
  const { getText } = await openEditor();
  const search = vi.spyOn(clientService, "searchNpubsFromLocal").mockResolvedValue([]);
  await userEvent.keyboard("Hi @x");
  await expect.poll(() => search.mock.lastCall?.[0]).toBe("x");
  const question = document.body.appendChild(document.createElement("button"));
  onTestFinished(() => question.remove());
  question.focus();
  search.mockClear().mockResolvedValue([npubEncode(friend)]);
  await expect.poll(() => search.mock.calls.length).toBeGreaterThan(1);
  expect(page.getByRole("option").elements()).toEqual([]);
  page.getByRole("textbox").element().focus();
  await expect.element(page.getByRole("option")).toBeVisible();
  await userEvent.keyboard("{Enter}");
  await expect.poll(getText).toBe(`Hi nostr:${npubEncode(friend)}`);
});

test.each(["@", "＠"])(
  "people are offered behind %s in a text without spaces, too, but not in a mail address",
  async (sign) => {
    const { getText } = await openEditor();
    await userEvent.keyboard("ada@x");
    await userEvent.keyboard(` 今日は${sign}x@y`);
    await expect.poll(() => page.getByRole("option").elements().length).toBe(2);
    await userEvent.keyboard("{Enter}");
    await expect.poll(getText).toBe(`ada@x 今日はnostr:${npubEncode(friend)}`);
  },
);

test("the sign stays before a Latin name that is typed among Arabic words", async () => {
  document.documentElement.dir = "rtl";
  onTestFinished(() => document.documentElement.removeAttribute("dir"));
  await openEditor();
  await userEvent.keyboard("سلام @bo");
  const getLeft = (position: number) => {
    const text = document.querySelector(".ProseMirror .suggestion")?.firstChild;
    if (!text) return undefined;
    const range = document.createRange();
    range.setStart(text, position);
    range.setEnd(text, position + 1);
    return range.getBoundingClientRect().left;
  };
  await expect.poll(() => getLeft(2)).toBeGreaterThan(getLeft(0) ?? Number.POSITIVE_INFINITY);
});

test("on a phone the list lies within the window wherever the name stands", async () => {
  await page.viewport(390, 600);
  onTestFinished(() => page.viewport(1280, 800));
  await openEditor();
  vi.mocked(clientService.fetchProfile).mockImplementation(async (id) => ({
    ...createBareProfile(id),
    username: "Somebody whose name takes all of the line",
  }));
  await userEvent.keyboard("In the middle of it @so");
  await expect.element(page.getByText("all of the line").first()).toBeVisible();
  const getSides = () => {
    const { left, right } = page.getByRole("option").first().element().getBoundingClientRect();
    return [left >= 0, right <= window.innerWidth];
  };
  await expect.poll(getSides).toEqual([true, true]);
});

test("arrows go round, Escape closes the list alone, and an emoji stands as its id", async () => {
  vi.spyOn(emojiService, "searchEmojis").mockResolvedValue(EMOJIS);
  vi.spyOn(emojiService, "getEmojiById").mockReturnValue(EMOJIS[1]);
  const { getText } = await openEditor();
  await userEvent.keyboard(":");
  await expect.element(page.getByText(":boat:")).toBeVisible();
  expect(suggestionPopupController.isSuggestionPopupOpen).toBe(true);
  suggestionPopupController.closeSuggestionPopup();
  await expect.element(page.getByText(":boat:")).not.toBeInTheDocument();
  expect(suggestionPopupController.isSuggestionPopupOpen).toBe(false);

  await userEvent.keyboard(" :");
  await expect.element(page.getByText(":boat:")).toBeVisible();
  await userEvent.keyboard("{ArrowUp}{Enter}");
  const [, boat = { shortcode: "", url: "" }] = EMOJIS;
  await expect.poll(getText).toBe(`: :${emojiService.getEmojiId(boat)}:`);
  await expect.element(page.getByRole("img", { name: ":boat:" })).toBeInTheDocument();
});

test("of a thousand emoji only as many are drawn as somebody comes to see", async () => {
  const emojis = Array.from({ length: 1000 }, (_, index) => ({
    shortcode: `n${index}`,
    url: `${PICTURE}#${index}`,
  }));
  vi.spyOn(emojiService, "searchEmojis").mockResolvedValue(emojis);
  await openEditor();
  await userEvent.keyboard(":");
  const options = page.getByRole("option");
  const getNames = () => options.elements().map((option) => option.textContent);
  await expect.poll(getNames).toHaveLength(100);
  const list = page.getByRole("listbox").element();
  list.scrollTop = list.scrollHeight;
  await expect.poll(getNames).toHaveLength(150);
  const { scrollTop } = list;
  await new Promise(requestAnimationFrame);
  expect(list.scrollTop).toBe(scrollTop);

  await userEvent.keyboard("{ArrowDown}{ArrowUp}");
  const chosen = page.getByRole("option", { selected: true });
  await expect.element(chosen).toHaveTextContent(":n999:");
  expect(getNames()[0]).toBe(":n900:");
  list.scrollTop = 100;
  await expect.poll(() => getNames()[0]).toBe(":n849:");
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(chosen).toHaveTextContent(":n0:");
  expect(list.scrollTop).toBe(0);
});

test.each([
  ["Voici :", "Voici :\n"],
  ["Ha :D", "Ha :D\n"],
  ["Ha :wa", "Ha :wave:"],
  ["今日は:wa", "今日は:wave:"],
])("Enter behind %j gives %j where custom emoji are offered", async (typed, expected) => {
  const [wave = { shortcode: "", url: "" }] = EMOJIS;
  vi.spyOn(emojiService, "searchEmojis").mockResolvedValue(EMOJIS);
  const { getText } = await openEditor();
  await userEvent.keyboard(typed);
  await expect.element(page.getByText(":boat:")).toBeVisible();
  await userEvent.keyboard("{Enter}.");
  const text = expected.replace(":wave:", `:${emojiService.getEmojiId(wave)}: `);
  await expect.poll(getText).toBe(`${text}.`);
});
