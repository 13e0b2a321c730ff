/*
 * Renders encrypted file messages in a real browser and checks what the reader gets: the name
 * under which a file is saved, how long the address of a decrypted picture stays usable, and
 * whether a picture decrypted elsewhere appears on request. The first test goes through fetching
 * and decrypting; the picture tests fill decryptedFileUrlCache themselves under the message's id.
 */
import { bytesToHex } from "@noble/hashes/utils.js";
import { useState } from "react";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ContentPolicyContext, useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import type { DmMessage } from "../../services/database/records.ts";
import { createMessage } from "../conversation/testMessages.ts";
import { decryptedFileUrlCache } from "./decryptedFiles.ts";
import { EncryptedFileMessage } from "./EncryptedFileMessage.tsx";
import { encryptFile } from "./fileCipher.ts";

afterEach(() => void vi.restoreAllMocks());

/**
 * Media count as revealed from the start, so no click to load comes in between.
 */
function showFile(message: DmMessage) {
  const { wrapper } = createTestProviders();
  return render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <EncryptedFileMessage message={message} isOwn={false} mediaRevealed onRevealMedia={() => {}} />
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
}

test.each([
  ["application/pdf", "PDF", "file.pdf"],
  ["application/vnd.openxmlformats-officedocument.wordprocessingml.document", "DOCX", "file.docx"],
  ["text/plain; charset=utf-8", "TXT", "file.txt"],
  ["application/x-zip-compressed", "ZIP", "file.zip"],
  ["application/octet-stream", "File", "file"],
  // Browsers know few kinds of pictures, films and sounds.
  ["image/heic", "HEIC", "file.heic"],
  ["video/x-msvideo", "AVI", "file.avi"],
  ["audio/x-ms-wma", "WMA", "file.wma"],
])("a file of the type %s is saved under a name that the device can open", async (type, label, name) => {
  const { encryptedBlob, key, nonce } = await encryptFile(new Blob(["hello"]));
  // Builds a new response for each call, because a response body can be read only once.
  vi.spyOn(window, "fetch").mockImplementation(async () => new Response(encryptedBlob));
  const message = createMessage(type, { at: 0, content: "https://media.example/x" });
  // The key and nonce travel as hex in the tags, and must be those that encryptFile has just
  // returned.
  message.decryptedRumor.tags.push(
    ["file-type", type],
    ["decryption-key", bytesToHex(key)],
    ["decryption-nonce", bytesToHex(nonce)],
  );
  const names: string[] = [];
  // Saving shows as a click on a link with a download name. The name is noted and the browser's
  // own download stopped; clicks on other elements, such as the tile, pass untouched.
  const noteSave = (event: MouseEvent) => {
    if (!(event.target instanceof HTMLAnchorElement)) return;
    event.preventDefault();
    names.push(event.target.download);
  };
  document.addEventListener("click", noteSave);
  onTestFinished(() => document.removeEventListener("click", noteSave));
  const { getByText } = await showFile(message);
  await getByText(label, { exact: true }).click();
  await expect.poll(() => names).toEqual([name]);
});

test("a picture on the page can still be enlarged and saved after a hundred others were opened", async () => {
  const canvas = new OffscreenCanvas(4, 4);
  // Some browsers refuse to turn a canvas into a blob before it has a context.
  canvas.getContext("2d");
  const url = URL.createObjectURL(await canvas.convertToBlob());
  const message = createMessage("shown", { at: 0 });
  message.decryptedRumor.tags.push(["file-type", "image/png"]);
  decryptedFileUrlCache.set(message.id, url);
  const { container, unmount } = await showFile(message);
  await expect.poll(() => container.querySelector("img")?.src).toBe(url);
  // Enough new entries to push older ones out of a bounded cache. The address must outlive that
  // while its picture is on the page.
  for (let other = 0; other < 100; other++) decryptedFileUrlCache.set(`other ${other}`, "data:,");
  expect((await fetch(url)).ok).toBe(true);
  await unmount();
  // Fetching a revoked blob address fails, which shows that the memory is given back once the
  // picture has left the page.
  await expect(fetch(url)).rejects.toThrow();
});

/**
 * Plays the parent that remembers the click, with automatic loading turned off whatever the
 * surrounding policy says.
 */
function ClickToLoad({ message }: { message: DmMessage }) {
  const [isAskedFor, setIsAskedFor] = useState(false);
  return (
    <ContentPolicyContext value={{ ...useContentPolicy(), autoLoadMedia: false }}>
      <EncryptedFileMessage
        message={message}
        isOwn={false}
        mediaRevealed={isAskedFor}
        onRevealMedia={() => setIsAskedFor(true)}
      />
    </ContentPolicyContext>
  );
}

test("a picture that was opened on another page of the conversation meanwhile shows when it is asked for", async () => {
  const message = createMessage("twice", { at: 0 });
  message.decryptedRumor.tags.push(["file-type", "image/png"]);
  const { wrapper } = createTestProviders();
  const { container, getByRole } = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <ClickToLoad message={message} />
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  const url = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";
  // Set only after the first render, so the component can't have found it when it mounted and has
  // to pick it up by the time of the click.
  decryptedFileUrlCache.set(message.id, url);
  await getByRole("button", { name: "Click to load image" }).click();
  await expect.poll(() => container.querySelector("img")?.src).toBe(url);
});
