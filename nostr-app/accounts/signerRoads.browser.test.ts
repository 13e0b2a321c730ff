import type { EventTemplate } from "nostr-tools/core";
import { nsecEncode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { getTestRelay } from "../../practice/nostr/testRelay.ts";
import { createTestDevice } from "../services/settings/testStorage.ts";
import { eventually } from "./eventually.ts";
import { createNostrConnectUri } from "./signers/bunkerPointer.ts";
import { createTestBunker } from "./signers/testBunker.ts";
import { startTestAccounts } from "./testAccounts.ts";

type Actions = Awaited<ReturnType<typeof startTestAccounts>>["actions"];
type Bunker = Awaited<ReturnType<typeof createTestBunker>>;

const PASSWORD = "open sesame";

afterEach(() => void vi.unstubAllGlobals());

interface Road {
  signerType: "nsec" | "ncryptsec" | "nip-07" | "bunker";
  name: string;
  logIn: (actions: Actions, key: Uint8Array, bunker: Bunker, relayUrl: string) => Promise<string>;
}

const ROADS: Road[] = [
  { signerType: "nsec", name: "a key", logIn: ({ nsecLogin }, key) => nsecLogin(nsecEncode(key)) },
  {
    signerType: "ncryptsec",
    name: "a key with a password",
    logIn: ({ nsecLogin }, key) => nsecLogin(nsecEncode(key), PASSWORD),
  },
  { signerType: "nip-07", name: "an extension", logIn: ({ nip07Login }) => nip07Login() },
  { signerType: "bunker", name: "a remote signer", logIn: ({ bunkerLogin }, _, { url }) => bunkerLogin(url) },
  {
    signerType: "bunker",
    name: "a remote signer that has read a code",
    async logIn({ nostrConnectionLogin }, _, { send }, relayUrl) {
      const clientKey = generateSecretKey();
      const clientPubkey = getPublicKey(clientKey);
      const uri = createNostrConnectUri({ clientPubkey, relays: [relayUrl], secret: "shown" });
      const login = nostrConnectionLogin(clientKey, uri);
      const timer = setInterval(() => send(clientPubkey, { id: "1", result: "shown" }), 50);
      return login.finally(() => clearInterval(timer));
    },
  },
];

test.each(ROADS)(
  "with $name: in, a note, a reload, another note, and out",
  async ({ signerType, name, logIn }) => {
    const relay = getTestRelay(`road-${name.replaceAll(" ", "-")}`);
    const key = generateSecretKey();
    const pubkey = getPublicKey(key);
    const bunker = await createTestBunker(relay.url, key);
    onTestFinished(bunker.close);
    vi.stubGlobal("nostr", {
      getPublicKey: async () => pubkey,
      signEvent: async (draft: EventTemplate) => finalizeEvent({ ...draft }, key),
    });
    const write = ({ publish }: Actions, content: string) =>
      publish({ kind: 1, content, tags: [], created_at: Math.floor(Date.now() / 1000) });

    const first = await startTestAccounts({ relays: [relay] });
    expect(await logIn(first.actions, key, bunker, relay.url)).toBe(pubkey);
    await write(first.actions, "in");
    first.stop();

    const next = await startTestAccounts({
      relays: [relay],
      device: createTestDevice(first.device),
      isWaiting: false,
    });
    const { session, actions, storage } = next;
    if (signerType === "ncryptsec") {
      await eventually(() => expect(session.passwordPrompts.getRequest()).toBeDefined());
      session.passwordPrompts.getRequest()?.confirm(PASSWORD);
    }
    await eventually(() => expect(session.get().account).toEqual({ pubkey, signerType }));
    await write(actions, "back");
    await actions.removeAccount({ pubkey, signerType });
    await expect(write(actions, "out")).rejects.toThrow("You need to login first");

    const notes = await relay.stored({ kinds: [1], authors: [pubkey] });
    expect(notes.map(({ content }) => content).sort()).toEqual(["back", "in"]);
    await storage.secretsSaved();
    expect(JSON.stringify(next.device.secrets ?? null)).not.toContain(pubkey);
  },
);
