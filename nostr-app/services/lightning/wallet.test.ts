import { expect, test, vi } from "vitest";
import { createDeviceStore } from "../settings/deviceStore.ts";
import { createWallet } from "./wallet.ts";

test("a wallet that takes its time is waited for, and connected once, whatever other tabs change meanwhile", async () => {
  const config = { connectorName: "NWC", nwcUrl: "nostr+walletconnect://a" };
  let secret: string | undefined = JSON.stringify(config);
  let tellChange = () => {};
  let tellConnecting = () => {};
  let tellConnected = (_provider: object) => {};
  const kit = {
    init: () => {},
    connect: vi.fn(() => tellConnecting()),
    disconnect: vi.fn(),
    getConnectorConfig: () => config,
    onConnecting: (listener: typeof tellConnecting) => {
      tellConnecting = listener;
    },
    onConnected: (listener: typeof tellConnected) => {
      tellConnected = listener;
    },
    onDisconnected: () => () => {},
    onModalOpened: () => () => {},
    onModalClosed: () => () => {},
  };
  const wallet = createWallet({
    secrets: {
      getSecret: () => secret,
      setSecret: () => {},
      listenChanges(listener) {
        tellChange = () => listener("accounts");
        return () => {};
      },
    },
    settings: { setQuickZap: () => {} },
    device: createDeviceStore(undefined),
    importKit: async () => Object(kit),
  });
  const restored = wallet.restore();
  await wallet.loadKit();
  tellChange();
  await wallet.loadKit();
  expect(kit.connect).toHaveBeenCalledOnce();
  const provider = { getInfo: async () => ({}) };
  tellConnected(provider);
  expect(await restored).toBe(provider);

  secret = undefined;
  tellChange();
  await vi.waitFor(() => expect(kit.disconnect).toHaveBeenCalledOnce());
});
