import type { DeviceStore } from "../settings/deviceStore.ts";
import { isObject, parseJson } from "../settings/formats.ts";
import type { LocalStorageService } from "../settings/localStorageService.ts";
import { fetchCode } from "../util/fetchCode.ts";
import { createStore } from "../util/store.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";
import { recordPayments } from "./recordPayments.ts";
import { createUnpaidZaps } from "./unpaidZaps.ts";

export type WalletKit = typeof import("@getalby/bitcoin-connect");
type KitProvider = Parameters<Parameters<WalletKit["onConnected"]>[0]>[0];
type KitConfig = Parameters<WalletKit["connect"]>[0];

export type WalletProvider = Pick<KitProvider, "sendPayment" | "getInfo">;
export type WalletInfo = Awaited<ReturnType<KitProvider["getInfo"]>>;

interface WalletState {
  /** The connected wallet. */
  provider: WalletProvider | null;
  /** What it says about itself. */
  info: WalletInfo | null;
  /** Where it gets money, if its connection tells. */
  lightningAddress: string | null;
  /** Whether a dialog of the kit is on view, to connect a wallet or to pay an invoice. */
  isDialogOpen: boolean;
}

const NO_WALLET = { provider: null, info: null, lightningAddress: null };

const APP_NAME = "Corvane";
const SECRET_NAME = "walletConnection";
/** Where the kit keeps wallets. */
const KIT_STORAGE_KEY = "bc:config";
/** A wallet that is silent holds up nobody for longer. */
const CONNECTING_TIME_LIMIT_MS = 10_000;

function readConfig(text: string | undefined): KitConfig | undefined {
  const config = parseJson(text ?? null);
  if (!isObject(config)) return undefined;
  const { connectorName, nwcUrl } = config;
  if (typeof connectorName !== "string" || typeof nwcUrl !== "string") return undefined;
  // Whatever kind of wallet it is, the address alone says how to reach it.
  return { connectorName, connectorType: "nwc.generic", nwcUrl };
}

function readLightningAddress(nwcUrl: string | undefined): string | null {
  return nwcUrl && URL.canParse(nwcUrl) ? new URL(nwcUrl).searchParams.get("lud16") : null;
}

interface WalletDeps {
  secrets: Pick<LocalStorageService, "getSecret" | "setSecret" | "listenChanges">;
  settings: Pick<LocalStorageService, "setQuickZap">;
  device: DeviceStore;
  importKit?: () => Promise<WalletKit>;
}

/** The user's own wallet, which pays without asking. */
export function createWallet({
  secrets,
  settings,
  device,
  importKit = () => fetchCode(() => import("@getalby/bitcoin-connect")),
}: WalletDeps) {
  const store = createStore<WalletState>({ ...NO_WALLET, isDialogOpen: false });
  let loading: Promise<WalletKit> | undefined;
  /** The address of the wallet that is connected, or is just being connected, for those that are reached by one. */
  let connectedUrl: string | undefined;
  let connecting: Promise<void> | undefined;
  const readStored = () => readConfig(secrets.getSecret(SECRET_NAME));
  const isStored = () => Boolean(secrets.getSecret(SECRET_NAME) || device.read(KIT_STORAGE_KEY));

  function configure(kit: WalletKit, persistConnection: boolean): void {
    kit.init({
      appName: APP_NAME,
      showBalance: false,
      // Otherwise any link to this client could connect a stranger's wallet.
      autoConnect: false,
      persistConnection,
      // The kit writes the keys of other kinds where everybody on the device can read them.
      filters: ["nwc"],
    });
  }

  async function handleConnected(kit: WalletKit, provider: WalletProvider): Promise<void> {
    const config = kit.getConnectorConfig();
    connectedUrl = config?.nwcUrl;
    recordPayments(provider, createUnpaidZaps(device));
    // Whoever has the address of such a connection can spend: the kit would keep it for all to read.
    const isSecret = connectedUrl !== undefined;
    configure(kit, !isSecret);
    secrets.setSecret(SECRET_NAME, isSecret ? JSON.stringify(config) : undefined);
    if (isSecret) device.remove(KIT_STORAGE_KEY);
    store.set({ provider, info: null, lightningAddress: readLightningAddress(connectedUrl) });
    const info = await provider.getInfo().catch(() => null);
    if (store.get().provider === provider) store.set({ info });
  }

  function handleDisconnected(kit: WalletKit): void {
    configure(kit, true);
    // Another tab may have connected the next one.
    if (readStored()?.nwcUrl === connectedUrl) secrets.setSecret(SECRET_NAME, undefined);
    connectedUrl = undefined;
    store.set(NO_WALLET);
  }

  /** Pays with the wallet that the device has now: another tab may have disconnected it, or connected another one. */
  function followStored(kit: WalletKit): void {
    const stored = readStored();
    if (stored?.nwcUrl === connectedUrl) return;
    if (connectedUrl) kit.disconnect();
    // Known before it is there: this is called again for each change of another tab.
    connectedUrl = stored?.nwcUrl;
    if (stored) kit.connect(stored);
  }

  function untilConnected(): Promise<void> {
    let stopListening = () => {};
    const connected = new Promise<void>((resolve) => {
      stopListening = store.listen(() => store.get().provider && resolve());
    });
    return withTimeLimit(connected, CONNECTING_TIME_LIMIT_MS)
      .catch(() => {})
      .finally(stopListening);
  }

  async function startKit(): Promise<WalletKit> {
    const kit = await importKit();
    configure(kit, true);
    kit.onConnecting(() => {
      connecting = untilConnected();
    });
    kit.onConnected((provider) => handleConnected(kit, provider));
    kit.onDisconnected(() => handleDisconnected(kit));
    kit.onModalOpened(() => store.set({ isDialogOpen: true }));
    kit.onModalClosed(() => store.set({ isDialogOpen: false }));
    followStored(kit);
    return kit;
  }

  /** The kit that connects wallets and shows invoices. It is big, and comes when it is first needed. */
  function loadKit(): Promise<WalletKit> {
    loading ??= startKit();
    loading.catch(() => {
      loading = undefined;
    });
    return loading;
  }

  secrets.listenChanges(() => loading?.then(followStored, () => {}));

  return {
    get: store.get,
    listen: store.listen,
    loadKit,
    /** Whether a wallet was connected when the client was last used. */
    isStored,
    /** Connects that wallet, and gives it once it has answered. */
    async restore(): Promise<WalletProvider | null> {
      if (isStored()) {
        await loadKit();
        await connecting;
      }
      return store.get().provider;
    },
    /** Takes the wallet from this device, also one that is not connected yet. */
    async disconnect(): Promise<void> {
      // The next one may be somebody else's, and asks before it pays.
      settings.setQuickZap(false);
      secrets.setSecret(SECRET_NAME, undefined);
      device.remove(KIT_STORAGE_KEY);
      const kit = await loading?.catch(() => undefined);
      kit?.disconnect();
    },
  };
}
