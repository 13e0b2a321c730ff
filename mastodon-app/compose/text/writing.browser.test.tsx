import "../../styles/base.css";
import { useState } from "preact/hooks";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { ComposeTextarea } from "./ComposeTextarea.tsx";
import { insertTextAtCursor } from "./insertTextAtCursor.ts";
import { MentionModal } from "./MentionModal.tsx";

const trigger = vi.fn();

function Field({ text }: { text: string }) {
  const [value, setValue] = useState(text);
  return (
    <ComposeTextarea
      value={value}
      onInput={({ currentTarget }) => setValue(currentTarget.value)}
      onTrigger={trigger}
    />
  );
}

function write(text = ""): HTMLTextAreaElement {
  draw(<Field key={text} text={text} />);
  const field = find<HTMLTextAreaElement>("textarea");
  field.focus();
  field.setSelectionRange(text.length, text.length);
  return field;
}

beforeEach(() => {
  trigger.mockClear();
  initClient({ instance: "mastodon.social" });
});

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

test.each([
  ["- tea", "- tea\n- "],
  ["  9. tea", "  9. tea\n  10. "],
  ["- tea\n- ", "- tea\n\n"],
  ["-tea", "-tea\n"],
  ["3 - tea", "3 - tea\n"],
])("Enter behind %j gives %j", async (text, expected) => {
  const field = write(text);
  await userEvent.keyboard("{Enter}");
  expect(field.value).toBe(expected);
});

test.each([
  ["hi", 2, "hi :blob: x"],
  ["hi ", 3, "hi :blob: x"],
  ["hi there", 2, "hi :blob: xthere"],
  ["", 0, ":blob: x"],
])("an emoji chosen in %j at %i, and an x behind it, give %j", async (text, caret, expected) => {
  const field = write(text);
  field.setSelectionRange(caret, caret);
  insertTextAtCursor(field, ":blob:");
  await userEvent.keyboard("x");
  expect(field.value).toBe(expected);
  await userEvent.keyboard("{Control>}zz{/Control}");
  expect(field.value).toBe(text);
});

const account = (acct: string, displayName: string) => ({
  id: acct,
  acct,
  username: acct,
  displayName,
  emojis: [],
  url: `https://a.example/@${acct}`,
  avatarStatic: "data:,",
});

test("Enter behind another name looks for it, and mentions nobody who was found with the first", async () => {
  stubServer(({ url }) =>
    url.pathname.endsWith("/search") ? [account(url.searchParams.get("q") ?? "", "")] : [],
  );
  const select = vi.fn();
  draw(<MentionModal defaultSearchTerm="ann" onClose={() => {}} onSelect={select} />);
  await expect.poll(() => find(".mention-list").textContent).toContain("@ann");
  const field = find<HTMLInputElement>("input");
  field.focus();
  field.select();
  await userEvent.keyboard("bob{Enter}");
  expect(select).not.toHaveBeenCalled();
  await expect.poll(() => find(".mention-list").textContent).toContain("@bob");
  await userEvent.keyboard("{Enter}");
  expect(select).toHaveBeenCalledWith("bob");
});

test("people are offered as they call themselves, markup and all, and an answer that comes too late isn't", async () => {
  const answers = new Map<string, (accounts: object[]) => void>();
  stubServer(({ url }) =>
    url.pathname.includes("custom_emojis")
      ? []
      : new Promise<object[]>((resolve) => answers.set(url.searchParams.get("q") ?? "", resolve)),
  );
  const field = write();
  await userEvent.keyboard("Hi @a");
  await userEvent.keyboard("n");
  await expect.poll(() => answers.size).toBe(2);
  answers.get("an")?.([account("ann", "<img src=x onerror=alert(1)>Ann")]);
  await expect.poll(() => document.querySelector("[role=option] b")?.textContent).toContain("<img src=x");
  answers.get("a")?.([account("abe", "Abe")]);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(document.querySelector("[role=listbox]")?.textContent).not.toContain("Abe");
  await userEvent.keyboard("{Enter}");
  expect(field.value).toBe("Hi @ann ");
});
