/*
 * Checks that keys survive the move from plain entries into the secret store, and that they don't
 * stay readable afterwards. Each test builds a device in memory, starts one or more services on
 * it, and looks at both the service's answers and the device's plain entries. Starting a further
 * service on the same device plays a restart or a second tab. Faults are made by swapping parts of
 * `device.secretKeeper` before a start, and ended by putting the first keeper back.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Account, AccountPointer } from "./account.ts";
import { createLocalStorageService } from "./localStorageService.ts";
import { createTestDevice, type TestDevice } from "./testStorage.ts";

const anna = "a".repeat(64);
const ben = "b".repeat(64);
const cleo = "c".repeat(64);
const annaAccount: Account = { pubkey: anna, signerType: "nsec", nsec: "nsec1anna" };
const benAccount: Account = { pubkey: ben, signerType: "ncryptsec", ncryptsec: "ncryptsec1ben" };
const cleoAccount: Account = { pubkey: cleo, signerType: "bunker", bunkerClientSecretKey: "cleo-client" };

/** As earlier versions left it: everything in the clear, one secret in the current account alone. */
const formerEntries = new Map([
  ["accounts", JSON.stringify([{ ...annaAccount, nsec: undefined }, benAccount])],
  ["currentAccount", JSON.stringify(annaAccount)],
  ["encryptionKeyPrivkeyMap", JSON.stringify({ [anna]: "anna-messages" })],
  ["retiredEncryptionKeyPrivkeyMap", JSON.stringify({ [ben]: [{ privkey: "ben-old", retiredAt: 1 }] })],
  [
    "translationServiceConfigMap",
    JSON.stringify({ [anna]: { service: "libre_translate", server: "https://t.example", api_key: "t-key" } }),
  ],
]);
/**
 * In the order in which `readSecrets` returns them, as the tests compare the two lists whole.
 */
const FORMER_SECRETS = ["nsec1anna", "ncryptsec1ben", "anna-messages", "ben-old", "t-key"];

beforeEach(() => {
  // The secret store logs its failures, and several tests provoke them on purpose.
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Returns only after `hydrate` has finished, so a test that has to act in the meantime calls the
 * service itself.
 */
async function start(device: TestDevice) {
  const service = createLocalStorageService(device);
  await service.hydrate();
  return service;
}

/**
 * Takes each secret from the account that `formerEntries` gives it to. The API key is looked up by
 * name among the entries, so a config without one gives undefined.
 */
function readSecrets(service: Awaited<ReturnType<typeof start>>) {
  return [
    service.getAccountNsec(anna),
    service.getAccountNcryptsec(ben),
    service.getEncryptionKeyPrivkey(anna),
    service.getRetiredEncryptionKeyPrivkeys(ben)[0]?.privkey,
    Object.entries(service.getTranslationServiceConfig(anna)).find(([name]) => name === "api_key")?.[1],
  ];
}

/**
 * Joins the values of the plain entries alone, without what the secret keeper holds, so that one
 * search covers them all.
 */
const listPlainTexts = ({ entries }: TestDevice) => [...entries.values()].join("\n");

test("wherever the page is closed while secrets move, none is missing at the next start", async () => {
  const moments: TestDevice[] = [];
  // Each state reported by the device becomes a device of its own, on which a later start can show
  // what a page closed at that point would have left.
  const device = createTestDevice({ entries: formerEntries }, (now) => moments.push(createTestDevice(now)));
  const service = await start(device);
  service.addAccount(cleoAccount);
  service.switchAccount(cleoAccount);
  service.removeAccount(benAccount);
  await service.secretsSaved();

  // Without this the loop below would also pass when hardly any state had been collected.
  expect(moments.length).toBeGreaterThan(10);
  for (const moment of moments) {
    const next = await start(moment);
    const [nsec, ncryptsec, messageKey, retiredKey, apiKey] = readSecrets(next);
    expect([nsec, messageKey, retiredKey, apiKey]).toEqual([
      "nsec1anna",
      "anna-messages",
      "ben-old",
      "t-key",
    ]);
    // Ben's goes with his account, not before.
    if (next.findAccount(benAccount)) expect(ncryptsec).toBe("ncryptsec1ben");
  }
  // The moments may still hold plain secrets, but once all is saved, the device itself may not.
  for (const secret of [...FORMER_SECRETS, "cleo-client"])
    expect(listPlainTexts(device)).not.toContain(secret);
  expect(service.getCurrentAccount()).toEqual(cleoAccount);
});

// The three faults end at different points of the secret store: a rejected `isAvailable` counts as
// not available, a rejected `load` ends the connecting, and a rejected `save` leaves the change
// waiting while the page goes on with its copy.
test.each([
  ["can't be asked", { isAvailable: () => Promise.reject(new Error("no")) }],
  ["can't be read", { load: () => Promise.reject(new Error("no")) }],
  ["can't be written", { save: () => Promise.reject(new Error("no")) }],
])(
  "a store that %s loses nothing: old secrets stay where they are, new ones are never written in the clear",
  async (_, faults) => {
    const device = createTestDevice({ entries: formerEntries });
    const keeper = device.secretKeeper;
    // The faults go into a copy, so `keeper` still works when it is put back below.
    device.secretKeeper = { ...keeper, ...faults };
    const service = await start(device);
    expect(readSecrets(service)).toEqual(FORMER_SECRETS);

    // Anna's nsec stands in the `currentAccount` entry alone, and switching to Ben replaces that
    // account. Her key must still be somewhere on the device, as the store hasn't taken it.
    service.switchAccount(benAccount);
    expect(listPlainTexts(device)).toContain("nsec1anna");
    service.addAccount(cleoAccount);
    service.switchAccount(cleoAccount);
    // The new key can be used from memory, yet the caller has to learn that it wasn't saved.
    await expect(service.secretsSaved()).rejects.toThrow();
    expect(service.getBunkerClientSecretKey(cleo)).toBe("cleo-client");
    expect(listPlainTexts(device)).not.toContain("cleo-client");

    device.secretKeeper = keeper;
    // With a working store the move is made up for: the same five secrets come back, and the plain
    // copy is gone.
    const next = await start(device);
    expect(readSecrets(next)).toEqual(FORMER_SECRETS);
    expect(listPlainTexts(device)).not.toContain("nsec1anna");
  },
);

test("a store that never answers does not hold up the first screen", async () => {
  // Has to come before `hydrate`, so that any time limit set there runs on the fake clock.
  vi.useFakeTimers();
  const device = createTestDevice({ entries: formerEntries });
  // This promise neither resolves nor rejects, so `hydrate` can end only by giving up the wait.
  device.secretKeeper.load = () => new Promise(() => {});
  const service = createLocalStorageService(device);
  const hydrated = service.hydrate();
  // Moves the clock by 20 seconds without really waiting. `hydrated` is awaited after that, as
  // awaiting it first would leave the clock standing.
  await vi.advanceTimersByTimeAsync(20_000);
  await hydrated;
  expect(readSecrets(service)).toEqual(FORMER_SECRETS);
  vi.useRealTimers();
});

test("two tabs add and remove accounts and keys without undoing each other", async () => {
  const device = createTestDevice();
  // Both tabs start before anything is stored, so each begins with an empty copy and would wipe
  // out the other's entries if it saved that copy whole.
  const [first, second] = [await start(device), await start(device)];
  first.addAccount(annaAccount);
  second.addAccount(cleoAccount);
  first.setSecret("wallet", "first");
  second.addRetiredEncryptionKeyPrivkey(anna, "old-1", 1);
  first.addRetiredEncryptionKeyPrivkey(anna, "old-2", 2);
  // Both append to the same text. "xx" comes out only when the second save applies its change to
  // the first one's result; a tab that wrote its own finished value would leave "x".
  for (const tab of [first, second]) tab.changeSecret("list", (known = "") => `${known}x`);
  await Promise.all([first.secretsSaved(), second.secretsSaved()]);

  const third = await start(device);
  expect(third.getAccounts()).toEqual([annaAccount, cleoAccount]);
  expect([third.getSecret("wallet"), third.getSecret("list")]).toEqual(["first", "xx"]);
  const retired = third.getRetiredEncryptionKeyPrivkeys(anna).map(({ privkey }) => privkey);
  // Sorted, because the order in which the two tabs' keys arrive isn't what is tested.
  expect(retired.sort()).toEqual(["old-1", "old-2"]);
});

test("a secret stays as long as an account signs with it", async () => {
  const service = await start(createTestDevice());
  const remove = (pointer: AccountPointer) => service.removeAccount(pointer);
  const reader: AccountPointer = { pubkey: anna, signerType: "npub" };
  // Shares public key and nsec with `annaAccount` but has another signer type, so two accounts
  // rest on one stored secret, while `reader` has none.
  const browserAccount: Account = { ...annaAccount, signerType: "browser-nsec" };
  for (const account of [annaAccount, reader, browserAccount]) service.addAccount(account);
  service.setEncryptionKeyPrivkey(anna, "messages");
  // With the reader as current account, removing the two others must leave the current one alone.
  service.switchAccount(reader);

  remove(annaAccount);
  expect(service.getAccountNsec(anna)).toBe("nsec1anna");
  // The last account that signs with the nsec goes here. The reader, with the same public key, is
  // still listed and must not hold the secret back.
  remove(browserAccount);
  expect(service.getAccountNsec(anna)).toBeUndefined();
  expect(service.getCurrentAccount()).toEqual(reader);
  remove(reader);
  expect(service.getCurrentAccount()).toBeNull();
  // Nobody else may have the key to the messages that are stored.
  expect(service.getEncryptionKeyPrivkey(anna)).toBe("messages");
});

test.each([
  ["can't be read", "load"],
  ["can't be written", "save"],
] as const)(
  "the key of an account that is removed while the store %s goes as soon as that is over, unless it is needed again",
  async (_, operation) => {
    const device = createTestDevice();
    const first = await start(device);
    for (const account of [annaAccount, benAccount]) first.addAccount(account);
    await first.secretsSaved();

    const keeper = device.secretKeeper;
    // Only the named operation fails, and just for services started from here on; the keys saved
    // before are still in the store.
    device.secretKeeper = { ...keeper, [operation]: () => Promise.reject(new Error("no")) };
    const silent = await start(device);
    for (const account of [annaAccount, benAccount]) silent.removeAccount(account);
    // Ben comes back while the store is still failing. His removal, if it were carried out later
    // regardless, would take the key of a listed account.
    silent.addAccount(benAccount);
    await expect(silent.secretsSaved()).rejects.toThrow();

    device.secretKeeper = keeper;
    const next = await start(device);
    await next.secretsSaved();
    // Looks into the store itself: Anna's key is gone from there, while Ben's account still comes
    // back complete with its ncryptsec.
    expect(JSON.stringify(device.secrets)).not.toContain("nsec1anna");
    expect(next.getAccounts()).toEqual([benAccount]);
    // The `removedSecrets` entry may go a little after the save has ended, so this check is
    // repeated until it holds or time runs out.
    await vi.waitFor(() => expect(device.entries.has("removedSecrets")).toBe(false));
  },
);
