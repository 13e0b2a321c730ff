import { bytesToHex } from "@noble/hashes/utils.js";
import { onTestFinished } from "vitest";
import type { RelayControl } from "../../practice/nostr/control.ts";
import { createPerson, createTestClient } from "../services/client/testClient.ts";
import { createLocalStorageService } from "../services/settings/localStorageService.ts";
import { createTestDevice, type TestDevice } from "../services/settings/testStorage.ts";
import { createDmService } from "./engine/dmService.ts";
import { createEncryptionKeyService } from "./keys/encryptionKeyService.ts";

export type TestPerson = ReturnType<typeof createPerson>;
export type DmDevice = Awaited<ReturnType<typeof startDmDevice>>;

export interface DmDeviceOptions {
  person: TestPerson;
  /** Those of the person's messages. */
  relays: RelayControl[];
  /** Where everybody looks besides. */
  defaultRelays?: RelayControl[];
  /** What an earlier start has left. */
  device?: TestDevice;
  database?: ReturnType<typeof createTestClient>["database"];
  /** To other tabs of the device. */
  channel?: BroadcastChannel;
  retryAfterMs?: number;
}

/** Somebody's device with the services for private messages, as after a start of the client. */
export async function startDmDevice({
  person,
  relays,
  defaultRelays = relays,
  device = createTestDevice(),
  database,
  channel,
  retryAfterMs = 200,
}: DmDeviceOptions) {
  const test = createTestClient(defaultRelays);
  test.client.signer = person.signer;
  test.client.pubkey = person.pubkey;
  const storage = createLocalStorageService(device);
  await storage.hydrate();
  const stored = database ?? test.database;
  const encryptionKeys = createEncryptionKeyService({ client: test.client, storage });
  const dms = createDmService({
    client: test.client,
    database: stored,
    storage,
    encryptionKeys,
    retryAfterMs,
    ...(channel && { channel }),
  });
  onTestFinished(() => {
    dms.destroy();
    channel?.close();
  });
  const { pubkey } = person;
  return {
    ...test,
    person,
    relays,
    pubkey,
    device,
    storage,
    encryptionKeys,
    dms,
    database: stored,
    /** Starts with the key that the device has. */
    async start() {
      const keypair = encryptionKeys.getEncryptionKeypair(pubkey);
      if (!keypair) throw new Error("This device has no key");
      await dms.init(pubkey, keypair);
    },
    /** Closes the client; what the device holds is there at the next start. */
    restart: () => {
      dms.destroy();
      return startDmDevice({ person, relays, defaultRelays, device, database: stored });
    },
    readTexts: async (peer: { pubkey: string }, limit = 50) =>
      (await dms.getMessages(pubkey, peer.pubkey, { limit })).map(({ content }) => content),
  };
}

/** Tells everybody on which relays somebody gets messages. */
export async function publishDmRelays(
  person: TestPerson,
  relays: RelayControl[],
  defaultRelays = relays,
): Promise<void> {
  const tags = relays.map(({ url }) => ["relay", url]);
  await Promise.all(defaultRelays.map((relay) => relay.publish(person.sign({ kind: 10050, tags }))));
}

/** A device that is ready: with relays for messages, a key that is announced, and its engine running. */
export async function startReadyDevice(relays: RelayControl[], defaultRelays = relays): Promise<DmDevice> {
  const person = createPerson();
  await publishDmRelays(person, relays, defaultRelays);
  const device = await startDmDevice({ person, relays, defaultRelays });
  await device.encryptionKeys.initializeEncryption(person.signer, person.pubkey);
  await device.start();
  return device;
}

/** Another device of the same person, which has the key already. */
export async function startSecondDevice(first: DmDevice): Promise<DmDevice> {
  const device = await startDmDevice({ person: first.person, relays: first.relays });
  const keypair = first.encryptionKeys.getEncryptionKeypair(first.pubkey);
  if (keypair) device.storage.setEncryptionKeyPrivkey(first.pubkey, bytesToHex(keypair.privkey));
  return device;
}
