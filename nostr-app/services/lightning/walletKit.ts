import type { WebLNProvider } from "@webbtc/webln-types";

export type WalletProvider = Pick<WebLNProvider, "sendPayment" | "getInfo">;

type Kit = typeof import("@getalby/bitcoin-connect");

const APP_NAME = "Corvane";

let loading: Promise<Kit> | undefined;

/** Whether the kit keeps wallets itself; not those whose connection is a secret that can spend. */
export function configureWalletKit(kit: Kit, persistConnection: boolean): void {
  // Otherwise any link to this client could connect a stranger's wallet.
  kit.init({ appName: APP_NAME, showBalance: false, autoConnect: false, persistConnection });
}

/** The kit that connects wallets and shows invoices. It is big, and comes when it is first needed. */
export function loadWalletKit(): Promise<Kit> {
  loading ??= import("@getalby/bitcoin-connect").then((kit) => {
    configureWalletKit(kit, true);
    return kit;
  });
  loading.catch(() => {
    loading = undefined;
  });
  return loading;
}
