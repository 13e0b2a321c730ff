/*
 * Runs getDecryptedFileUrl against files that encryptFile has really locked, with only the network
 * replaced. It covers the address each type gets, the sharing of one download between callers, the
 * size limit and the refusal of changed bytes.
 */
import { bytesToHex } from "@noble/hashes/utils.js";
import { afterEach, expect, test, vi } from "vitest";
import { createMessage } from "../conversation/testMessages.ts";
import { getDecryptedFileUrl, LargeFileError } from "./decryptedFiles.ts";
import { encryptFile } from "./fileCipher.ts";

afterEach(() => void vi.restoreAllMocks());

/**
 * The address cache outlives a test, so each message needs an id of its own.
 */
let lastId = 0;

async function createFileMessage(content: BlobPart, type: string) {
  const { encryptedBlob, key, nonce } = await encryptFile(new Blob([content]));
  const message = createMessage(`file-${++lastId}`, { at: 0, content: "https://media.example/x" });
  message.decryptedRumor.tags.push(
    ["file-type", type],
    ["decryption-key", bytesToHex(key).toUpperCase()],
    ["decryption-nonce", bytesToHex(nonce)],
  );
  // A body can be read only once, so every request gets a new Response.
  const request = vi.spyOn(window, "fetch").mockImplementation(async () => new Response(encryptedBlob));
  return { message, request, encryptedBlob };
}

test.each([
  ["a picture keeps its type", "image/png", "blob:", "image/png"],
  ["a page is only a file", "text/html", "blob:", "application/octet-stream"],
  ["a drawing that can run gets no address of this client", "image/svg+xml", "data:", "image/svg+xml"],
])("%s", async (_, type, scheme, shownType) => {
  const { message, request } = await createFileMessage("<b>hello</b>", type);
  // Both ask before either is done, so the second joins the running download and one request is
  // enough.
  const [url, same] = await Promise.all([
    getDecryptedFileUrl(message, false),
    getDecryptedFileUrl(message, false),
  ]);
  expect([url.startsWith(scheme), same]).toEqual([true, url]);
  expect(request).toHaveBeenCalledTimes(1);
  // The real fetch has to be back before the blob: or data: address is read.
  request.mockRestore();
  const blob = await (await fetch(url)).blob();
  expect([blob.type, await blob.text()]).toEqual([shownType, "<b>hello</b>"]);
});

test("an endless file stops by itself, and one that was changed doesn't open", async () => {
  const { message, request } = await createFileMessage("x", "image/png");
  const chunk = new Uint8Array(8 * 1024 * 1024);
  let sent = 0;
  const endless = new ReadableStream({
    pull: (controller) => {
      sent += 1;
      controller.enqueue(chunk);
    },
  });
  request.mockResolvedValueOnce(new Response(endless));
  await expect(getDecryptedFileUrl(message, false)).rejects.toBeInstanceOf(LargeFileError);
  // The seventh chunk of 8 MiB makes 56 MiB and passes the limit of 50. The stream may pull a
  // little ahead, hence some room.
  expect(sent).toBeLessThan(12);
  // 17 bytes can hold the 16-byte tag of AES-GCM, so it is the check of that tag that fails.
  request.mockResolvedValueOnce(new Response(new Uint8Array(17)));
  await expect(getDecryptedFileUrl(message, true)).rejects.toThrow();
});
