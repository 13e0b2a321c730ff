import type { EventTemplate } from "nostr-tools/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService, indexedDbService, localStorageService } from "../../services/singletons.ts";
import { PrimaryPageContext } from "../../ui/navigation/PrimaryPageContext.ts";
import { dmService, encryptionKeyService } from "../services.ts";
import { publishDmRelays, type TestPerson } from "../testDevices.ts";
import { useDmGate } from "./useDmGate.ts";

beforeEach(() => {
  for (const kind of ["error", "success"] as const) vi.spyOn(toast, kind).mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  dmService.destroy();
  vi.restoreAllMocks();
});

const PAGES = { current: "dms", display: true, navigate: () => {} } as const;

async function openGate(relayName: string) {
  const relay = getTestRelay(relayName);
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue([relay.url]);
  clientService.setAllowInsecure(true);
  await localStorageService.hydrate();
  const { page, wrapper: Providers } = createTestProviders();
  const { result, act } = await renderHook(useDmGate, {
    wrapper: ({ children }) => (
      <Providers>
        <PrimaryPageContext value={PAGES}>{children}</PrimaryPageContext>
      </Providers>
    ),
  });
  let current: TestPerson | undefined;

  function logIn(person: TestPerson) {
    current = person;
    clientService.signer = person.signer;
    page.logIn({
      pubkey: person.pubkey,
      account: { pubkey: person.pubkey, signerType: "nsec" },
      signEvent: (draft: EventTemplate) => person.signer.signEvent(draft),
      followAccount: () => () => current === person,
    });
  }
  return { relay, logIn, act, get: () => result.current };
}

const announce = (person: TestPerson, key: string) => person.sign({ kind: 10044, tags: [["n", key]] });

test("a key that another device has announced is asked for, though nothing was known of it", async () => {
  const { relay, logIn, get, act } = await openGate("gate-stored-none");
  const person = createPerson();
  await publishDmRelays(person, [relay]);
  logIn(person);
  await vi.waitFor(() => expect(get().state).toBe("need_encryption_key"));
  await relay.publish(announce(person, "a".repeat(64)));
  await act(() => get().enable());
  expect(get().state).toBe("need_sync");
  expect(encryptionKeyService.hasEncryptionKey(person.pubkey)).toBe(false);
});

test("no key is made by itself while a silent relay may know of one; who presses for it is asked", async () => {
  const { relay, logIn, get, act } = await openGate("gate-one-silent");
  const silent = getTestRelay("gate-one-silent-silent");
  await silent.behave({ refusesConnections: true });
  const person = createPerson();
  await publishDmRelays(person, [relay, silent]);
  logIn(person);
  await vi.waitFor(() => expect(get().state).toBe("need_encryption_key"));
  const confirm = vi.spyOn(window, "confirm").mockReturnValueOnce(false).mockReturnValue(true);
  await act(() => get().enable());
  expect(toast.error).not.toHaveBeenCalled();
  await act(() => expect(get().enable(true)).rejects.toThrow());
  expect(encryptionKeyService.hasEncryptionKey(person.pubkey)).toBe(false);
  expect(confirm).toHaveBeenCalledOnce();
  await act(() => get().enable(true));
  expect(get().state).toBe("ready");
});

test("a key that another tab has got lets messages come here too", async () => {
  const { relay, logIn, get } = await openGate("gate-other-tab");
  const person = createPerson();
  await publishDmRelays(person, [relay]);
  const keypair = encryptionKeyService.generateEncryptionKey(person.pubkey);
  await relay.publish(announce(person, keypair.pubkey));
  logIn(person);
  await vi.waitFor(() => expect(get().state).toBe("ready"));
  await expect.poll(async () => JSON.stringify(await relay.seen())).toContain(`"#p":["${person.pubkey}"]`);
});

test("relays that nobody could tell of at first need not be chosen again", async () => {
  const { relay, logIn, get } = await openGate("gate-silent");
  const person = createPerson();
  await publishDmRelays(person, [relay]);
  await relay.behave({ refusesConnections: true });
  await relay.drop();
  logIn(person);
  await vi.waitFor(() => expect(get().state).toBe("need_relays"));
  await relay.behave({ refusesConnections: false });
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(get().state).toBe("need_encryption_key"));
});

test("relays that another device has chosen since count", async () => {
  const { relay, logIn, get } = await openGate("gate-stored-relays");
  const person = createPerson();
  await indexedDbService.putNullReplaceableEvent(person.pubkey, 10050);
  await publishDmRelays(person, [relay]);
  logIn(person);
  await vi.waitFor(() => expect(get().state).toBe("need_encryption_key"));
});

test("a reset that nobody hears of leaves the old key at work", async () => {
  const { relay, logIn, get, act } = await openGate("gate-reset");
  const person = createPerson();
  await publishDmRelays(person, [relay]);
  logIn(person);
  await vi.waitFor(() => expect(get().state).toBe("need_encryption_key"));
  await act(() => get().enable());
  expect(get().state).toBe("ready");
  const old = encryptionKeyService.getEncryptionKeypair(person.pubkey);
  await vi.waitFor(() => expect(dmService.getIsLoading()).toBe(false));

  await relay.behave({ refusesEvents: "blocked: not now" });
  await act(() => get().reset());
  expect(toast.error).toHaveBeenCalledWith("Failed to reset encryption key");
  expect(get().state).toBe("ready");
  expect(encryptionKeyService.getEncryptionKeypair(person.pubkey)).toEqual(old);
  await vi.waitFor(() => expect(dmService.tryUnwrap(person.sign({ kind: 1059 }))).toBeNull());
  await relay.behave({ refusesEvents: null });
  await act(() => get().reset());
  expect(encryptionKeyService.getEncryptionKeypair(person.pubkey)).not.toEqual(old);
  expect(encryptionKeyService.getValidRetiredKeypairs(person.pubkey)).toContainEqual(old);
});

test("an answer about one account says nothing about the next", async () => {
  const { logIn, get } = await openGate("gate-switch");
  const [slow, quick] = [createPerson(), createPerson()];
  const answers = new Map<string, (hasKey: boolean) => void>();
  vi.spyOn(dmService, "checkDmSupport").mockImplementation(
    (pubkey) =>
      new Promise((resolve) =>
        answers.set(pubkey, (hasEncryptionKey) =>
          resolve({ hasDmRelays: true, hasEncryptionKey, encryptionPubkey: null }),
        ),
      ),
  );
  logIn(slow);
  await vi.waitFor(() => expect(answers.has(slow.pubkey)).toBe(true));
  logIn(quick);
  await vi.waitFor(() => expect(answers.has(quick.pubkey)).toBe(true));
  answers.get(quick.pubkey)?.(true);
  await vi.waitFor(() => expect(get().state).toBe("need_sync"));
  answers.get(slow.pubkey)?.(false);
  await new Promise((resolve) => setTimeout(resolve));
  expect(get().state).toBe("need_sync");
});
