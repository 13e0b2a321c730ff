import { Editor, type JSONContent } from "@tiptap/core";
import { Document } from "@tiptap/extension-document";
import { HardBreak } from "@tiptap/extension-hard-break";
import { Paragraph } from "@tiptap/extension-paragraph";
import { Text } from "@tiptap/extension-text";
import { UndoRedo } from "@tiptap/extensions";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { toast } from "../../providers/toast.ts";
import type { MediaUploadOptions, MediaUploadResult } from "../../services/media/mediaUploadService.ts";
import { mediaUploadService } from "../../services/singletons.ts";
import { serializeEditor } from "../editor/serializeEditor.ts";
import { type ClipboardAndDropOptions, clipboardAndDropHandler } from "./clipboardAndDropHandler.ts";
import { endPlaceholdersIn } from "./uploadPlaceholders.ts";

interface RunningUpload {
  file: File;
  options: MediaUploadOptions;
  succeed: (url: string) => void;
  fail: (reason?: string) => void;
}

let uploads: RunningUpload[] = [];
let editor: Editor | undefined;

beforeEach(() => {
  uploads = [];
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(mediaUploadService, "upload").mockImplementation(
    (file, options = {}) =>
      new Promise<MediaUploadResult>((resolve, reject) => {
        const fail = (reason = "Upload aborted") => reject(new Error(reason));
        options.signal?.addEventListener("abort", () => fail());
        uploads.push({ file, options, succeed: (url) => resolve({ url, tags: [] }), fail });
      }),
  );
});
afterEach(() => editor?.destroy());

function createTestEditor(content: JSONContent | string = "", options: ClipboardAndDropOptions = {}) {
  const element = document.body.appendChild(document.createElement("div"));
  const extensions = [
    Document,
    Paragraph,
    Text,
    HardBreak,
    UndoRedo,
    clipboardAndDropHandler.configure(options),
  ];
  editor = new Editor({ element, extensions, content });
  return { editor, getText: () => serializeEditor(editor?.getJSON() ?? {}) };
}

function createData(...contents: (File | [type: string, text: string])[]): DataTransfer {
  const data = new DataTransfer();
  for (const content of contents) {
    if (content instanceof File) data.items.add(content);
    else data.items.add(content[1], content[0]);
  }
  return data;
}
const createFile = (name: string, type = "image/png") => new File(["x"], name, { type });
/** Gives whether the browser would have opened the files. */
const dropOn = (place: Element, ...files: File[]) =>
  place.dispatchEvent(
    new DragEvent("drop", { dataTransfer: createData(...files), bubbles: true, cancelable: true }),
  );
const drop = ({ view }: Editor, ...files: File[]) => dropOn(view.dom, ...files);
const paste = ({ view }: Editor, data: DataTransfer) =>
  view.dom.dispatchEvent(
    new ClipboardEvent("paste", { clipboardData: data, bubbles: true, cancelable: true }),
  );

test("each dropped file keeps its own line, whichever is there first, and what is selected stays", async () => {
  const { editor, getText } = createTestEditor("<p>Look:</p>");
  editor.commands.selectAll();
  drop(
    editor,
    createFile("a.png"),
    createFile("list.pdf", "application/pdf"),
    createFile("b.mp4", "video/mp4"),
  );
  expect(getText()).toBe('Look:\n[Uploading "a.png"...]\n[Uploading "b.mp4"...]');
  uploads[1]?.succeed("https://m.example/b.mp4");
  await expect.poll(getText).toBe('Look:\n[Uploading "a.png"...]\nhttps://m.example/b.mp4');
  uploads[0]?.fail();
  await expect.poll(getText).toBe('Look:\n[Error uploading "a.png"]\nhttps://m.example/b.mp4');
});

test("a file that misses the text is taken, too, as long as somebody writes", () => {
  const { editor, getText } = createTestEditor();
  expect(dropOn(document.body, createFile("a.png"))).toBe(false);
  expect(getText()).toBe('[Uploading "a.png"...]');
  editor.destroy();
  expect(dropOn(document.body, createFile("b.png"))).toBe(true);
  expect(uploads).toHaveLength(1);
});

test("an editor that the page never shows takes no file", () => {
  const { editor } = createTestEditor();
  editor.view.dom.parentElement?.remove();
  expect(dropOn(document.body, createFile("secret.png"))).toBe(true);
  expect(uploads).toHaveLength(0);
});

test("a refusal is told with its reason; a file that the user has cancelled leaves nothing in the text", async () => {
  const showError = vi.spyOn(toast, "error");
  const cancels: (() => void)[] = [];
  const { editor, getText } = createTestEditor("<p>Look:</p>", {
    onUploadStart: (_, cancel) => cancels.push(cancel),
  });
  editor.commands.focus("end");
  drop(editor, createFile("a.png"), createFile("b.png"));
  cancels[0]?.();
  uploads[1]?.fail("m.example (413): File is too large");
  await expect.poll(getText).toMatch(/^Look:\n+\[Error uploading "b.png"\]$/);
  expect(showError.mock.calls.map(([text]) => text)).toEqual(["m.example (413): File is too large"]);
});

test("two pasted pictures of one name keep their places, whichever is there first", async () => {
  const { editor, getText } = createTestEditor("<p>Before:</p>");
  editor.commands.focus("end");
  paste(editor, createData(createFile("image.png")));
  editor.commands.insertContent("After:");
  paste(editor, createData(createFile("image.png")));
  uploads[1]?.succeed("https://m.example/after.png");
  await expect.poll(getText).toMatch(/^Before:\n\[.*\]\nAfter:\nhttps:\/\/m.example\/after.png$/);
  uploads[0]?.succeed("https://m.example/before.png");
  await expect
    .poll(getText)
    .toBe("Before:\nhttps://m.example/before.png\nAfter:\nhttps://m.example/after.png");
});

test.each([
  { name: "a file copied from a folder, with its name", others: [["text/plain", "a.png"]] },
  {
    name: "a picture copied from a page, with its address",
    others: [
      ["text/plain", "https://a.example/a.png"],
      ["text/html", '<img src="https://a.example/a.png">'],
    ],
  },
] satisfies { name: string; others: [string, string][] }[])("$name is uploaded", async ({ others }) => {
  const { editor, getText } = createTestEditor();
  paste(editor, createData(...others, createFile("a.png")));
  uploads[0]?.succeed("https://m.example/a.png");
  await expect.poll(getText).toBe("https://m.example/a.png");
});

test("undo takes the address away, and brings no placeholder back", async () => {
  const { editor, getText } = createTestEditor("<p>One</p>");
  paste(editor, createData(createFile("a.png")));
  uploads[0]?.succeed("https://m.example/a.png");
  await expect.poll(getText).toContain("https://m.example/a.png");
  editor.commands.undo();
  expect(getText()).toBe("One");
});

test("an address whose place was deleted comes last", async () => {
  const { editor, getText } = createTestEditor("<p>One</p>");
  paste(editor, createData(createFile("a.png")));
  editor.commands.setContent("<p>Tw</p>");
  editor.commands.focus("end");
  uploads[0]?.succeed("https://m.example/a.png");
  await expect.poll(getText).toBe("Tw\nhttps://m.example/a.png");
  editor.commands.insertContent("o");
  expect(getText()).toBe("Two\nhttps://m.example/a.png");
});

test("an upload ends with its editor, and a kept draft doesn't say that it goes on", async () => {
  const onUploadEnd = vi.fn();
  const { editor } = createTestEditor("", { onUploadEnd });
  paste(editor, createData(createFile("a.png")));
  expect(serializeEditor(endPlaceholdersIn(editor.getJSON()))).toBe('[Error uploading "a.png"]');
  editor.destroy();
  expect(uploads[0]?.options.signal?.aborted).toBe(true);
  await Promise.resolve();
  expect(onUploadEnd).not.toHaveBeenCalled();
});

test.each([
  { name: "lines of Windows", data: () => createData(["text/plain", "a\r\n\r\nb"]), text: "a\n\nb" },
  {
    name: "formatted text",
    data: () => createData(["text/html", "<b>a</b>"], ["text/plain", "a"]),
    text: "a",
  },
  {
    name: "a table that comes with a picture of itself",
    data: () => createData(["text/html", "<b>a</b>"], createFile("image.png"), ["text/plain", "a"]),
    text: "a",
  },
])("$name is pasted as plain text", ({ data, text }) => {
  const { editor, getText } = createTestEditor();
  paste(editor, data());
  expect(getText()).toBe(text);
  expect(JSON.stringify(editor.getJSON())).not.toContain("\\r");
});
