import { bytesToHex } from "@noble/hashes/utils.js";
import { generateSecretKey } from "nostr-tools/pure";
import { expect, test, vi } from "vitest";
import { createPerson } from "../../services/client/testClient.ts";
import { createLocalStorageService } from "../../services/settings/localStorageService.ts";
import { createTestDevice, type TestDevice } from "../../services/settings/testStorage.ts";
import { createEncryptionKeyService, type EncryptionKeyDeps } from "./encryptionKeyService.ts";

const RELAY = "wss://one.example/";

/** A device with keys, and a network that takes everything. */
async function startDevice(device: TestDevice) {
  const storage = createLocalStorageService(device);
  await storage.hydrate();
  const publishEvent = vi.fn(async () => {});
  const client: EncryptionKeyDeps["client"] = {
    fetchDmRelays: async () => [RELAY],
    fetchRelayList: async () => ({ write: [], read: [], originalRelays: [] }),
    fetchEncryptionKeyAnnouncementEvent: async () => null,
    updateEncryptionKeyAnnouncementCache: async () => {},
    query: async () => [],
    subscribe: () => ({ close: () => {} }),
    publishEvent,
  };
  return { storage, client, publishEvent, keys: createEncryptionKeyService({ client, storage }) };
}

test("wherever a reset is cut off, the old key still opens what was written to it", async () => {
  const moments: TestDevice[] = [];
  const device = createTestDevice({}, (now) => moments.push(createTestDevice(now)));
  const { keys, storage } = await startDevice(device);
  const { pubkey, signer } = createPerson();
  const old = keys.generateEncryptionKey(pubkey);
  await keys.publishEncryptionKeyAnnouncement(signer, pubkey);
  moments.length = 0;
  keys.removeEncryptionKey(pubkey);
  await storage.secretsSaved();
  keys.generateEncryptionKey(pubkey);
  await keys.publishEncryptionKeyAnnouncement(signer, pubkey);
  keys.generateEncryptionKey(pubkey);
  await storage.secretsSaved();

  expect(moments.length).toBeGreaterThan(2);
  for (const moment of moments) {
    const later = await startDevice(moment);
    const current = later.keys.getEncryptionKeypair(pubkey);
    const known = [...(current ? [current] : []), ...later.keys.getValidRetiredKeypairs(pubkey)];
    expect(known).toContainEqual(old);
  }
  expect(keys.restoreRetiredKey(pubkey, old.pubkey)).toEqual(old);
  expect(keys.getEncryptionKeypair(pubkey)).toEqual(old);
});

test("tabs that change the key at the same moment lose none", async () => {
  const device = createTestDevice();
  const [one, other] = [await startDevice(device), await startDevice(device)];
  const { pubkey } = createPerson();
  const made = [one, other].map(({ keys }) => keys.generateEncryptionKey(pubkey));
  await Promise.all([one, other].map(({ storage }) => storage.secretsSaved()));
  // The first tab has not heard of the second one's key, and gives up its own.
  one.keys.removeEncryptionKey(pubkey);
  await one.storage.secretsSaved();
  const { keys } = await startDevice(device);
  expect(keys.getEncryptionKeypair(pubkey)).toEqual(made[1]);
  expect(keys.getValidRetiredKeypairs(pubkey)).toEqual([made[0]]);
});

test("a new key is announced later than the last one, though that was dated ahead", async () => {
  const { keys, client } = await startDevice(createTestDevice());
  const { pubkey, signer, sign } = createPerson();
  const tomorrow = Math.floor(Date.now() / 1000) + 86_400;
  client.fetchEncryptionKeyAnnouncementEvent = async () => sign({ kind: 10044, created_at: tomorrow });
  keys.generateEncryptionKey(pubkey);
  const announcement = await keys.publishEncryptionKeyAnnouncement(signer, pubkey);
  expect(announcement?.created_at).toBe(tomorrow + 1);
});

test("a key that could not be saved is told to nobody", async () => {
  const device = createTestDevice();
  const { keys, publishEvent } = await startDevice(device);
  vi.spyOn(console, "error").mockImplementation(() => {});
  device.secretKeeper.save = () => Promise.reject(new Error("The disk is full"));
  const { pubkey, signer } = createPerson();
  keys.generateEncryptionKey(pubkey);
  await expect(keys.publishEncryptionKeyAnnouncement(signer, pubkey)).rejects.toThrow("could not be saved");
  expect(publishEvent).not.toHaveBeenCalled();
  vi.restoreAllMocks();
});

test("a transfer counts only from the account itself, with the announced key, for this device", async () => {
  const { keys } = await startDevice(createTestDevice());
  const [owner, stranger] = [createPerson(), createPerson()];
  const [client, sender] = [keys.generateClientKeypair(), keys.generateClientKeypair()];
  const key = keys.hexToKeypair(bytesToHex(generateSecretKey()));
  const send = (person: typeof owner, to = client.pubkey) =>
    person.sign({
      kind: 4455,
      content: keys.encryptWithNip44(sender.privkey, to, bytesToHex(key.privkey).toUpperCase()),
      tags: [["P", sender.pubkey]],
    });
  const take = (event: ReturnType<typeof send>, expected = key.pubkey) =>
    keys.importKeyFromTransfer(owner.pubkey, event, client, expected);
  expect(await take(send(stranger))).toBe(false);
  expect(await take(send(owner), sender.pubkey)).toBe(false);
  expect(await take(send(owner, stranger.pubkey))).toBe(false);
  expect(keys.hasEncryptionKey(owner.pubkey)).toBe(false);
  expect(await take(send(owner))).toBe(true);
  expect(keys.getEncryptionKeypair(owner.pubkey)).toEqual(key);
});
