import { bytesToHex } from "@noble/hashes/utils.js";

const KEY_BYTES = 32;
const NONCE_BYTES = 12;

export interface EncryptedFile {
  encryptedBlob: Blob;
  key: Uint8Array;
  nonce: Uint8Array;
  /** Of the file as it was, in hex. */
  originalHash: string;
}

const importKey = (key: Uint8Array<ArrayBuffer>, use: KeyUsage) =>
  crypto.subtle.importKey("raw", key, "AES-GCM", false, [use]);

/** Locks a file with a key of its own, so that the server which keeps it learns nothing. */
export async function encryptFile(file: Blob): Promise<EncryptedFile> {
  const bytes = await file.arrayBuffer();
  const key = crypto.getRandomValues(new Uint8Array(KEY_BYTES));
  const nonce = crypto.getRandomValues(new Uint8Array(NONCE_BYTES));
  const [encrypted, hash] = await Promise.all([
    crypto.subtle.encrypt({ name: "AES-GCM", iv: nonce }, await importKey(key, "encrypt"), bytes),
    crypto.subtle.digest("SHA-256", bytes),
  ]);
  return {
    encryptedBlob: new Blob([encrypted], { type: "application/octet-stream" }),
    key,
    nonce,
    originalHash: bytesToHex(new Uint8Array(hash)),
  };
}

/** Fails when anything of the file was changed. Other clients use longer nonces. */
export async function decryptFile(
  encrypted: BufferSource,
  key: Uint8Array,
  nonce: Uint8Array,
): Promise<ArrayBuffer> {
  const iv = new Uint8Array(nonce);
  return crypto.subtle.decrypt(
    { name: "AES-GCM", iv },
    await importKey(new Uint8Array(key), "decrypt"),
    encrypted,
  );
}
