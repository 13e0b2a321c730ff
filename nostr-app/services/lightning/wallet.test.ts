import { expect, test, vi } from "vitest";
import { createDeviceStore } from "../settings/deviceStore.ts";
import { createWallet } from "./wallet.ts";

test("a wallet that takes its time is connected once, whatever other tabs change meanwhile", async () => {
  let secret: string | undefined = JSON.stringify({
    connectorName: "NWC",
    nwcUrl: "nostr+walletconnect://a",
  });
  let tellChange = () => {};
  const kit = {
    init: () => {},
    connect: vi.fn(),
    disconnect: vi.fn(),
    onConnected: () => () => {},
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
    device: createDeviceStore(undefined),
    importKit: async () => Object(kit),
  });
  await wallet.restore();
  tellChange();
  await wallet.loadKit();
  expect(kit.connect).toHaveBeenCalledOnce();

  secret = undefined;
  tellChange();
  await vi.waitFor(() => expect(kit.disconnect).toHaveBeenCalledOnce());
});
