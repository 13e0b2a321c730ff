import { createHash, randomBytes } from "node:crypto";
import { bech32 } from "@scure/base";
import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createInvoice } from "../../../practice/nostr/lightning/invoice.ts";
import { createFakeEvent } from "../events/createFakeEvent.ts";
import { createBareProfile, type Profile } from "../events/profile.ts";
import { createPayer } from "../events/testZapRequest.ts";
import { createDeviceStore } from "../settings/deviceStore.ts";
import { createTestDevice } from "../settings/testStorage.ts";
import { createLightningService } from "./lightningService.ts";
import { recordPayments } from "./recordPayments.ts";
import { createSupporters } from "./supporters.ts";
import { createUnpaidZaps, EarlierPaymentError } from "./unpaidZaps.ts";
import type { WalletKit, WalletProvider } from "./wallet.ts";

const MAKER_KEY = vi.hoisted(() => new Uint8Array(32).fill(7));
vi.mock(import("../constants/urls.ts"), async (load) => ({
  ...(await load()),
  MAKER_PUBKEYS: [getPublicKey(MAKER_KEY)],
}));

const SENDER_KEY = generateSecretKey();
const SENDER = getPublicKey(SENDER_KEY);
const RECIPIENT = "b".repeat(64);
const SERVER = "c".repeat(64);
const RELAYS = { read: ["wss://read.example/"], write: ["wss://write.example/"], originalRelays: [] };

const nowSeconds = () => Math.floor(Date.now() / 1000);

function createBill(milliSats: number) {
  const preimage = randomBytes(32);
  const paymentHash = createHash("sha256").update(preimage).digest("hex");
  const terms = { milliSats, description: "", paymentHash, createdAtSeconds: nowSeconds() };
  return { pr: createInvoice(terms), preimage: preimage.toString("hex") };
}

/** The Lightning server of the recipient. */
const server = {
  requests: [] as URL[],
  endpoint: {} as object,
  answer: (_milliSats: number): object => ({}),
  verification: {} as object,
};
const fetchPage = vi.fn(async (input: string | URL) => {
  const url = new URL(input);
  server.requests.push(url);
  if (url.pathname.startsWith("/.well-known")) return Response.json(server.endpoint);
  if (url.pathname === "/verify") return Response.json(server.verification);
  return Response.json(server.answer(Number(url.searchParams.get("amount"))));
});

beforeEach(() => {
  vi.stubGlobal("fetch", fetchPage);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
  server.requests = [];
  server.endpoint = { callback: "https://pay.example/invoice?user=7", nostrPubkey: SERVER };
  server.answer = (milliSats) => ({ pr: createBill(milliSats).pr });
  server.verification = { settled: false };
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

type Order = Parameters<WalletKit["launchPaymentModal"]>[0];

const walletDeps = {
  loadKit: vi.fn((): Promise<WalletKit> => Promise.reject(new Error("Not in this test"))),
  restoreWallet: vi.fn(async (): Promise<{ sendPayment: WalletProvider["sendPayment"] } | null> => null),
};

function startService(device = createTestDevice(), receipts: NostrEvent[] = []) {
  const client = {
    signer: {
      getPublicKey: async () => SENDER,
      signEvent: async (draft: Parameters<typeof finalizeEvent>[0]) => finalizeEvent(draft, SENDER_KEY),
    },
    subscribe: vi.fn(
      (_urls: string[], _filter: object, _handlers: { onevent?: (event: NostrEvent) => void }) => ({
        close: () => {},
      }),
    ),
    query: vi.fn(async () => receipts),
    fetchEvents: vi.fn(async () => receipts),
    fetchProfile: vi.fn(
      async (pubkey: string): Promise<Profile> => ({
        ...createBareProfile(pubkey),
        lightningAddress: "ben@purse.example",
      }),
    ),
    findReplaceableEvent: vi.fn(async (): Promise<NostrEvent | null> => null),
    fetchRelayList: async () => RELAYS,
    fetchNewestRelayLists: async () => [RELAYS],
  };
  const deviceStore = createDeviceStore(device.storage);
  const service = createLightningService({ client, device: deviceStore, ...walletDeps });
  const sendPayment = vi.fn(async (_invoice: string) => ({ preimage: "aa" }));
  service.provider = { sendPayment };
  recordPayments(service.provider, createUnpaidZaps(deviceStore));
  return { service, client, sendPayment, zap: () => service.zap(SENDER, RECIPIENT, 21, "Zap!") };
}

describe("a zap", () => {
  test.each<[string, () => Promise<Response>]>([
    ["a missing network", () => Promise.reject(new TypeError("Failed to fetch"))],
    ["a server that is down", async () => new Response("<h1>Bad Gateway</h1>", { status: 502 })],
    ["a server's own fault", async () => Response.json({ status: "ERROR" }, { status: 500 })],
    ["a busy server", async () => new Response("Too many requests", { status: 429 })],
  ])("doesn't blame the recipient's address for %s", async (_, answer) => {
    const { zap } = startService();
    fetchPage.mockImplementationOnce(answer);
    await expect(zap()).rejects.toThrow("Try again later or check your connection");
  });

  test("asks the recipient's server for the right invoice and has the wallet pay it", async () => {
    const { zap, sendPayment } = startService();
    const result = await zap();
    const [endpoint, callback] = server.requests;
    expect(endpoint?.href).toBe("https://purse.example/.well-known/lnurlp/ben");
    const { nostr, ...parameters } = Object.fromEntries(callback?.searchParams ?? []);
    expect(parameters).toEqual({ user: "7", amount: "21000", lnurl: endpoint?.href });
    const request: NostrEvent = JSON.parse(nostr ?? "");
    expect(request).toMatchObject({ kind: 9734, pubkey: SENDER, content: "Zap!" });
    expect(request.tags).toEqual(
      expect.arrayContaining([
        ["p", RECIPIENT],
        ["amount", "21000"],
        expect.arrayContaining(["relays", "wss://read.example/", "wss://write.example/"]),
      ]),
    );
    expect(sendPayment).toHaveBeenCalledExactlyOnceWith(result?.invoice);
  });

  test.each<[string, () => Promise<NostrEvent | null>, string]>([
    [
      "the wallet that the recipient has now",
      async () => createFakeEvent({ kind: 0, content: JSON.stringify({ lud16: "ben@vault.example" }) }),
      "vault.example",
    ],
    [
      "the one known here when no relay answers",
      () => Promise.reject(new Error("No answer")),
      "purse.example",
    ],
  ])("goes to %s", async (_, findProfile, host) => {
    const { client, zap } = startService();
    client.findReplaceableEvent.mockImplementation(findProfile);
    await zap();
    expect(server.requests[0]?.host).toBe(host);
  });

  test("waits for the newest profile, but not for long", async () => {
    vi.useFakeTimers();
    const { client, zap } = startService();
    client.findReplaceableEvent.mockReturnValue(new Promise(() => {}));
    const isZapped = zap();
    await vi.advanceTimersByTimeAsync(2900);
    expect(server.requests).toEqual([]);
    await vi.advanceTimersByTimeAsync(100);
    await isZapped;
    expect(server.requests[0]?.host).toBe("purse.example");
  });

  test("that a signer signs for somebody else is not asked for", async () => {
    const { client, zap } = startService();
    client.signer.signEvent = async (draft) => finalizeEvent(draft, generateSecretKey());
    await expect(zap()).rejects.toThrow("Your signer works for another account now");
    expect(server.requests).toHaveLength(1);
  });

  test("goes to the sender of a zap receipt", async () => {
    const { service } = startService();
    const payer = createPayer();
    await service.zap(SENDER, createFakeEvent({ kind: 9735, tags: [payer.describeZap()] }), 1, "");
    const request: NostrEvent = JSON.parse(server.requests[1]?.searchParams.get("nostr") ?? "");
    expect(request.tags).toContainEqual(["p", payer.pubkey]);
  });

  test("is signed by the account that sends it, also when another one is current by then", async () => {
    const { client, zap } = startService();
    const isZapped = zap();
    client.signer = {
      ...client.signer,
      signEvent: async (draft) => finalizeEvent(draft, generateSecretKey()),
    };
    await isZapped;
    const request: NostrEvent = JSON.parse(server.requests[1]?.searchParams.get("nostr") ?? "");
    expect(request.pubkey).toBe(SENDER);
  });

  test.each<[string, () => void, string | RegExp]>([
    [
      "over another sum",
      () => {
        server.answer = () => createBill(21_000_000);
      },
      "Failed to create invoice",
    ],
    [
      "that is none",
      () => {
        server.answer = () => ({ pr: "lnbc1" });
      },
      "Failed to create invoice",
    ],
    [
      "that never comes",
      () => {
        server.answer = () => {
          throw new TypeError("Failed to fetch");
        };
      },
      "Failed to create invoice",
    ],
    [
      "refused",
      () => {
        server.answer = () => ({ status: "ERROR", reason: "Too little" });
      },
      "Too little",
    ],
    [
      "refused without end",
      () => {
        server.answer = () => ({ status: "ERROR", reason: "No. ".repeat(100_000) });
      },
      /^(No\. ){125}$/,
    ],
    [
      "refused in another way",
      () => {
        server.answer = () => ({ error: true, message: "No" });
      },
      "No",
    ],
    [
      "that Nostr may not ask for",
      () => {
        server.endpoint = { callback: "x", allowsNostr: false };
      },
      "Recipient's lightning address is invalid",
    ],
  ])("with an invoice %s pays nothing", async (_, prepare, message) => {
    prepare();
    const { zap, sendPayment } = startService();
    await expect(zap()).rejects.toThrow(message);
    expect(sendPayment).not.toHaveBeenCalled();
  });

  test.each(["the server", "a receipt"])(
    "whose answer got lost is not paid again, also the next day, when %s knows of it",
    async (witness) => {
      const bill = createBill(21_000);
      const verify = witness === "the server" ? "https://pay.example/verify" : undefined;
      server.answer = () => ({ pr: bill.pr, verify });
      const device = createTestDevice();
      const { zap, sendPayment } = startService(device);
      sendPayment.mockRejectedValue(new Error("No answer"));
      await expect(zap()).rejects.toThrow("No answer");

      server.verification = { settled: true, preimage: bill.preimage };
      const receipt = createFakeEvent({
        kind: 9735,
        tags: [
          ["p", RECIPIENT],
          ["bolt11", bill.pr],
          ["preimage", bill.preimage],
        ],
      });
      vi.useFakeTimers({ now: Date.now() + 86_400_000, toFake: ["Date"] });
      const reloaded = startService(device, [receipt]);
      expect(await reloaded.zap()).toEqual({ invoice: bill.pr, preimage: bill.preimage });
      expect(reloaded.sendPayment).not.toHaveBeenCalled();
      // What is meant to be another zap is one.
      server.answer = (milliSats) => createBill(milliSats);
      await reloaded.zap();
      expect(reloaded.sendPayment).toHaveBeenCalledOnce();
    },
  );

  test("leaves the device its room, whatever the server sends along with the invoice", async () => {
    const { pr } = createBill(21_000);
    server.answer = () => ({ pr, verify: `https://pay.example/verify?${"x".repeat(5_000_000)}` });
    const device = createTestDevice();
    const { zap, sendPayment } = startService(device);
    sendPayment.mockRejectedValue(new Error("No answer"));
    await expect(zap()).rejects.toThrow("No answer");
    expect(device.entries.get("unpaidZaps")?.length).toBeLessThan(5000);
  });

  test("whose answer got lost has not failed when the server knows that it was paid", async () => {
    const bill = createBill(21_000);
    server.answer = () => ({ pr: bill.pr, verify: "https://pay.example/verify" });
    const { zap, sendPayment } = startService();
    sendPayment.mockImplementation(async () => {
      server.verification = { settled: true, preimage: bill.preimage };
      throw new Error("No answer");
    });
    expect(await zap()).toEqual({ invoice: bill.pr, preimage: bill.preimage });
  });

  test.each([
    ["reply timeout: event 76f6", "Try again later or check your connection"],
    [
      "failed to publish: AggregateError: All promises were rejected",
      "Try again later or check your connection",
    ],
    ["Failed to connect to wss://wallet.example/", "Try again later or check your connection"],
    ["Something else went wrong", "Something else went wrong"],
  ])('that fails with "%s" says: %s', async (reason, message) => {
    const { zap, sendPayment } = startService();
    sendPayment.mockRejectedValue(new Error(reason));
    await expect(zap()).rejects.toThrow(message);
  });

  test("that another app has paid while the page slept has not been closed unpaid", async () => {
    const bill = createBill(21_000);
    server.answer = () => ({ pr: bill.pr, verify: "https://pay.example/verify" });
    const { service, zap } = startService();
    service.provider = null;
    const launchPaymentModal = ({ onCancelled }: { onCancelled: () => void }) => {
      server.verification = { settled: true, preimage: bill.preimage };
      queueMicrotask(onCancelled);
      return {};
    };
    walletDeps.loadKit.mockResolvedValueOnce(Object({ launchPaymentModal }));
    expect(await zap()).toEqual({ invoice: bill.pr, preimage: bill.preimage });
  });

  test.each([
    ["pays", (order: Order) => order.onPaid?.({ preimage: "bb" }), { preimage: "bb" }],
    ["closes", (order: Order) => order.onCancelled?.(), undefined],
  ])("that the own wallet refuses shows its code; somebody %s that", async (_, answer, result) => {
    const { zap, sendPayment } = startService();
    const refusal = Object.assign(new Error("There is not enough"), { code: "INSUFFICIENT_BALANCE" });
    sendPayment.mockRejectedValue(refusal);
    const launchPaymentModal = vi.fn((order: Order) => {
      answer(order);
      return {};
    });
    walletDeps.loadKit.mockResolvedValueOnce(Object({ launchPaymentModal }));
    const zapping = zap();
    if (result) expect(await zapping).toMatchObject(result);
    else await expect(zapping).rejects.toBe(refusal);
    const [invoice] = sendPayment.mock.lastCall ?? [];
    expect(launchPaymentModal.mock.lastCall?.[0]).toMatchObject({ invoice, paymentMethods: "external" });
  });

  test.each<[string, object, boolean]>([
    ["keeps the preimage to itself", { settled: true, preimage: null }, false],
    ["can't tell, though it said so", { status: "ERROR", reason: "Not found" }, true],
  ])("that another device has paid is seen where the server %s", async (_, verification, hasReceipt) => {
    const bill = createBill(21_000);
    server.answer = () => ({ pr: bill.pr, verify: "https://pay.example/verify" });
    server.verification = verification;
    const receipt = createFakeEvent({
      kind: 9735,
      tags: [
        ["p", RECIPIENT],
        ["bolt11", bill.pr],
      ],
    });
    const { service, client, zap } = startService();
    service.provider = null;
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
    const launchPaymentModal = ({ onPaid }: Order) => ({ setPaid: onPaid });
    walletDeps.loadKit.mockResolvedValueOnce(Object({ launchPaymentModal }));
    const isZapped = zap();
    await vi.waitFor(() => expect(client.subscribe).toHaveBeenCalled());
    if (hasReceipt) client.subscribe.mock.lastCall?.[2].onevent?.(receipt);
    else vi.advanceTimersByTime(1000);
    expect(await isZapped).toEqual({ invoice: bill.pr, preimage: "" });
  });

  test("is paid by the wallet of last time, also while that is being connected", async () => {
    const { service, zap, sendPayment } = startService();
    service.provider = null;
    walletDeps.restoreWallet.mockResolvedValueOnce({ sendPayment });
    await zap();
    expect(sendPayment).toHaveBeenCalledOnce();
  });

  test("that may have been paid is tried with the same invoice", async () => {
    const { zap, sendPayment } = startService();
    sendPayment.mockRejectedValue(new Error("No answer"));
    await expect(zap()).rejects.toThrow();
    await expect(zap()).rejects.toThrow();
    const [first, second] = sendPayment.mock.calls.flat();
    expect(second).toBe(first);
  });

  test.each<[string, (client: ReturnType<typeof startService>["client"]) => void]>([
    ["its invoice has expired", () => vi.useFakeTimers({ now: Date.now() + 3_601_000, toFake: ["Date"] })],
    [
      "the recipient has moved to another wallet",
      (client) => {
        const content = JSON.stringify({ lud16: "ben@new.example" });
        client.findReplaceableEvent.mockResolvedValue(
          createFakeEvent({ kind: 0, pubkey: RECIPIENT, content }),
        );
      },
    ],
  ])("that may still arrive is not paid anew without a word when %s", async (_, change) => {
    const { service, client, zap, sendPayment } = startService();
    const zapAgain = (sats: number, isSure?: boolean) =>
      service.zap(SENDER, RECIPIENT, sats, "Zap!", undefined, isSure);
    sendPayment.mockRejectedValueOnce(new Error("No answer"));
    await expect(zap()).rejects.toThrow("No answer");
    change(client);
    await expect(zap()).rejects.toThrow(EarlierPaymentError);
    fetchPage.mockRejectedValueOnce(new TypeError("Failed to fetch"));
    await expect(zapAgain(42, true)).rejects.toThrow("check your connection");
    await expect(zapAgain(42)).rejects.toThrow(EarlierPaymentError);
    expect(sendPayment).toHaveBeenCalledOnce();

    await zapAgain(21, true);
    const [old, again] = sendPayment.mock.calls.flat();
    expect(again).not.toBe(old);
    // Who knows of it is not asked for ever.
    await zapAgain(42);
    expect(sendPayment).toHaveBeenCalledTimes(3);
  });

  test("that the kit's own window has told the wallet to pay may still arrive, too", async () => {
    const { service, zap, sendPayment } = startService();
    const { provider } = service;
    service.provider = null;
    sendPayment.mockReturnValue(new Promise(() => {}));
    const launchPaymentModal = ({ invoice, onCancelled }: Order) => {
      void provider?.sendPayment(invoice);
      onCancelled?.();
      return {};
    };
    walletDeps.loadKit.mockResolvedValueOnce(Object({ launchPaymentModal }));
    expect(await zap()).toBeNull();
    await expect(service.zap(SENDER, RECIPIENT, 42, "Zap!")).rejects.toThrow(EarlierPaymentError);
  });

  test("that the wallet has refused can be paid anew at once", async () => {
    const { service, zap, sendPayment } = startService();
    const refusal = Object.assign(new Error("There is not enough"), { code: "INSUFFICIENT_BALANCE" });
    sendPayment.mockRejectedValueOnce(refusal);
    await expect(zap()).rejects.toThrow();
    await service.zap(SENDER, RECIPIENT, 20, "Zap!");
    expect(sendPayment).toHaveBeenCalledTimes(2);
  });
});

test("long Lightning codes lead to their server", async () => {
  const url = `https://purse.example/.well-known/lnurlp/${"long".repeat(20)}`;
  const { service, client } = startService();
  const lightningAddress = bech32.encode("lnurl", bech32.toWords(new TextEncoder().encode(url)), false);
  client.fetchProfile.mockImplementation(async (pubkey) => ({
    ...createBareProfile(pubkey),
    lightningAddress,
  }));
  const other = createLightningService({
    client,
    device: createDeviceStore(createTestDevice().storage),
    ...walletDeps,
  });
  other.provider = service.provider;
  await other.zap(SENDER, RECIPIENT, 1, "");
  expect(server.requests[0]?.href).toBe(url);
});

describe("a zap receipt", () => {
  const createReceipt = (pubkey: string, preimage?: string, bill = createBill(1000)) =>
    createFakeEvent({
      kind: 9735,
      pubkey,
      tags: [
        ["p", RECIPIENT],
        ["bolt11", bill.pr],
        ...(preimage === undefined ? [] : [["preimage", preimage]]),
      ],
    });
  const bill = createBill(1000);

  test.each<[string, NostrEvent, boolean]>([
    ["of the recipient's server", createReceipt(SERVER), true],
    ["of somebody else", createReceipt(SENDER), false],
    ["with the preimage", createReceipt(SERVER, bill.preimage, bill), true],
    ["with another preimage", createReceipt(SERVER, "00".repeat(32), bill), false],
    ["with an unreadable preimage", createReceipt(SERVER, "00", bill), false],
    ["without an invoice", createFakeEvent({ kind: 9735, pubkey: SERVER, tags: [["p", RECIPIENT]] }), false],
  ])("%s counts: %s", async (_, receipt, isValid) => {
    expect(await startService().service.validateZapReceipt(receipt)).toBe(isValid);
  });

  test("of the wallet that the recipient has moved to counts, also when another one was known", async () => {
    const NEW_SERVER = "d".repeat(64);
    const { service, client } = startService();
    expect(await service.validateZapReceipt(createReceipt(SERVER))).toBe(true);
    server.endpoint = { callback: "https://pay.example/", nostrPubkey: NEW_SERVER };
    const content = JSON.stringify({ lud16: "ben@vault.example" });
    client.findReplaceableEvent.mockResolvedValue(createFakeEvent({ kind: 0, content, created_at: 20 }));
    const forged = createReceipt(SENDER);
    const receipts = [
      { ...createReceipt(NEW_SERVER), created_at: 21 },
      forged,
      { ...forged, created_at: 22 },
    ];
    const verdicts = [];
    for (const receipt of receipts) verdicts.push(await service.validateZapReceipt(receipt));
    expect(verdicts).toEqual([true, false, false]);
    expect(client.findReplaceableEvent).toHaveBeenCalledOnce();
  });

  test("counts for whoever has moved to a wallet that doesn't name its key", async () => {
    const { service, client } = startService();
    expect(await service.validateZapReceipt(createReceipt(SERVER))).toBe(true);
    const content = JSON.stringify({ lud16: "ben@vault.example" });
    client.findReplaceableEvent.mockResolvedValue(createFakeEvent({ kind: 0, content, created_at: 5 }));
    server.endpoint = { callback: "https://vault.example/invoice" };
    const receipt = createReceipt(RECIPIENT);
    expect(await service.validateZapReceipt({ ...receipt, created_at: 10 })).toBe(true);
  });

  test("for whoever takes no money counts only when it is from before", async () => {
    const { service, client } = startService();
    client.fetchProfile.mockResolvedValue({ ...createBareProfile(RECIPIENT), created_at: 20 });
    const receipt = createReceipt(SENDER);
    expect(await service.validateZapReceipt({ ...receipt, created_at: 21 })).toBe(false);
    expect(await service.validateZapReceipt({ ...receipt, created_at: 20 })).toBe(true);
  });

  test("of anybody counts while the server can't tell its key, but not for long", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    const { validateZapReceipt } = startService().service;
    fetchPage.mockRejectedValueOnce(new Error("offline"));
    const forged = createReceipt(SENDER);
    expect(await validateZapReceipt(forged)).toBe(true);
    vi.advanceTimersByTime(60_000);
    expect(await validateZapReceipt(forged)).toBe(false);
  });
});

test("supporters are those whose zaps add up to enough", async () => {
  server.endpoint = { callback: "https://pay.example/" };
  const [ada, teo, maker] = [createPayer(), createPayer(), createPayer(MAKER_KEY)];
  const give = (payer: typeof ada, sats: number, comment: string, created_at: number, payee = maker.pubkey) =>
    createFakeEvent({
      kind: 9735,
      created_at,
      tags: [
        ["p", maker.pubkey],
        ["p", payee],
        ["bolt11", createBill(sats * 1000).pr],
        payer.describeZap(comment, [["p", payee]]),
      ],
    });
  const { service } = startService(createTestDevice(), [
    give(ada, 600, "first", 10),
    give(ada, 600, "", 20),
    give(teo, 999, "", 30),
    give(maker, 5000, "", 40),
    give(teo, 5000, "paid to somebody else", 50, RECIPIENT),
  ]);
  expect(await service.fetchRecentSupporters()).toEqual([
    { pubkey: ada.pubkey, amount: 1200, comment: "first", createdAt: 20 },
  ]);
});

test("an older answer of a slow relay doesn't take the place of the supporters after a donation", async () => {
  const answers: ((receipts: NostrEvent[]) => void)[] = [];
  const { fetchRecentSupporters, invalidateRecentSupportersCache } = createSupporters(
    {
      fetchRelayList: async () => RELAYS,
      fetchEvents: (_urls, _filter, { onanswer } = {}) =>
        new Promise((resolve) => {
          answers.push((receipts) => {
            onanswer?.(RELAYS.read[0] ?? "");
            resolve(receipts);
          });
        }),
    },
    async () => true,
  );
  const before = fetchRecentSupporters();
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  invalidateRecentSupportersCache();
  answers[0]?.([]);
  await before;
  void fetchRecentSupporters();
  await vi.waitFor(() => expect(answers).toHaveLength(2));
});
