/*
 * Encrypts a new key and opens it again, first with a worker at hand and then without one.
 */
import { decrypt } from "nostr-tools/nip49";
import { generateSecretKey } from "nostr-tools/pure";
import { afterEach, expect, test, vi } from "vitest";
import { decryptKey, encryptKey } from "./encryptedKeys.ts";

afterEach(() => void vi.unstubAllGlobals());

test("only the password opens a key", async () => {
  const key = generateSecretKey();
  const ncryptsec = await encryptKey(key, "Ångström");
  expect(decrypt(ncryptsec, "Ångström")).toEqual(key);
  expect(await decryptKey(ncryptsec, "Ångström")).toEqual(key);
  await expect(decryptKey(ncryptsec, "angstrom")).rejects.toThrow("Incorrect password");
  // The altered ending spoils the code, and the anchored pattern makes sure that the message
  // repeats nothing of it.
  await expect(decryptKey(`${ncryptsec.slice(0, -2)}qq`, "x")).rejects.toThrow(/^invalid ncryptsec$/);

  // Where no worker can be started, the page does it.
  vi.stubGlobal("Worker", undefined);
  // Constructing the missing worker throws inside the promise, which rejects it and sends the work
  // to the page.
  expect(await decryptKey(ncryptsec, "Ångström")).toEqual(key);
});
