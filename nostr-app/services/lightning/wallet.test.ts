import { expect, test, vi } from "vitest";
import { createInvoice } from "../../../practice/nostr/lightning/invoice.ts";
import { createDeviceStore } from "../settings/deviceStore.ts";
import { createTestDevice } from "../settings/testStorage.ts";
import { createUnpaidZaps } from "./unpaidZaps.ts";
import { createWallet } from "./wallet.ts";

/** A wallet that was connected when the client was last used. */
function startWallet() {
  const config = { connectorName: "NWC", nwcUrl: "nostr+walletconnect://a" };
  const stored: { secret: string | undefined } = { secret: JSON.stringify(config) };
  const device = createDeviceStore(createTestDevice().storage);
  const tell = {
    change: () => {},
    connecting: () => {},
    connected: (_provider: object) => {},
  };
  const kit = {
    init: () => {},
    connect: vi.fn(() => tell.connecting()),
    disconnect: vi.fn(),
    getConnectorConfig: () => config,
    onConnecting: (listener: typeof tell.connecting) => {
      tell.connecting = listener;
    },
    onConnected: (listener: typeof tell.connected) => {
      tell.connected = listener;
    },
    onDisconnected: () => () => {},
    onModalOpened: () => () => {},
    onModalClosed: () => () => {},
  };
  const wallet = createWallet({
    secrets: {
      getSecret: () => stored.secret,
      setSecret: () => {},
      listenChanges(listener) {
        tell.change = () => listener("accounts");
        return () => {};
      },
    },
    settings: { setQuickZap: () => {} },
    device,
    importKit: async () => Object(kit),
  });
  return { wallet, kit, tell, stored, device };
}

test("a wallet that takes its time is waited for, and connected once, whatever other tabs change meanwhile", async () => {
  const { wallet, kit, tell, stored } = startWallet();
  const restored = wallet.restore();
  await wallet.loadKit();
  tell.change();
  await wallet.loadKit();
  expect(kit.connect).toHaveBeenCalledOnce();
  const provider = { getInfo: async () => ({}) };
  tell.connected(provider);
  expect(await restored).toBe(provider);

  stored.secret = undefined;
  tell.change();
  await vi.waitFor(() => expect(kit.disconnect).toHaveBeenCalledOnce());
});

test("whoever tells a wallet to pay a zap, it is known that the money may be on its way", async () => {
  const { wallet, tell, device } = startWallet();
  await wallet.loadKit();
  const provider = { getInfo: async () => ({}), sendPayment: (_invoice: string) => new Promise(() => {}) };
  tell.connected(provider);
  const createdAtSeconds = Math.floor(Date.now() / 1000);
  const pr = createInvoice({
    milliSats: 1000,
    description: "",
    paymentHash: "a".repeat(64),
    createdAtSeconds,
  });
  const unpaidZaps = createUnpaidZaps(device);
  unpaidZaps.keep("a zap", { pr });
  void provider.sendPayment(pr);
  expect(unpaidZaps.isAnySent("a zap")).toBe(true);
});
