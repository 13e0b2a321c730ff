import type { Signer } from "../../services/client/signer.ts";
import { StorageKey } from "../../services/constants/storageKeys.ts";
import { type Account, type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import { createStore } from "../../services/util/store.ts";

export interface CurrentAccountState {
  isInitialized: boolean;
  account: AccountPointer | null;
  /** Always that of `account`. */
  signer: Signer | null;
  accounts: AccountPointer[];
}

export type AccountStorage = Pick<
  LocalStorageService,
  | "getAccounts"
  | "findAccount"
  | "getCurrentAccount"
  | "addAccount"
  | "removeAccount"
  | "switchAccount"
  | "secretsSaved"
  | "listenChanges"
>;

export interface CurrentAccountDeps {
  storage: AccountStorage;
  /** Called whenever another account, or none, becomes the current one, before anybody sees it. */
  onChange: (account: AccountPointer | null, signer: Signer | null) => void;
}

const toPointer = ({ pubkey, signerType }: AccountPointer): AccountPointer => ({ pubkey, signerType });

export type CurrentAccount = ReturnType<typeof createCurrentAccount>;

/**
 * Who is logged in. Logins, switches and logouts may take long and end in any order, so each takes a number when it
 * begins: what was begun last counts.
 */
export function createCurrentAccount({ storage, onChange }: CurrentAccountDeps) {
  const listAccounts = () => storage.getAccounts().map(toPointer);
  const store = createStore<CurrentAccountState>({
    isInitialized: false,
    account: null,
    signer: null,
    accounts: listAccounts(),
  });
  let lastBegun = 0;
  let inEffect = 0;
  let changeCount = 0;

  function setCurrent(number: number, account: AccountPointer | null, signer: Signer | null): void {
    inEffect = number;
    changeCount += 1;
    onChange(account, signer);
    store.set({ account, signer, accounts: listAccounts() });
  }

  const begin = (): number => ++lastBegun;
  const isOutdated = (number: number): boolean => number < inEffect;
  const logOut = (): void => setCurrent(begin(), null, null);

  return {
    get: store.get,
    listen: store.listen,
    setInitialized: () => store.set({ isInitialized: true }),

    begin,
    isOutdated,
    logOut,

    /** Makes a stored account the current one. */
    enter(number: number, account: Account, signer: Signer): void {
      storage.switchAccount(account);
      setCurrent(number, toPointer(account), signer);
    },

    /** Whoever is logged in stays it: a login or switch that is still under way comes too late. */
    keepAccount(): void {
      if (store.get().account) inEffect = begin();
    },

    refreshAccounts: () => store.set({ accounts: listAccounts() }),

    /** Gives a question for later: whether the account of now was current all the time. */
    followAccount(): () => boolean {
      const countNow = changeCount;
      return () => countNow === changeCount;
    },

    /** Signed out in another tab: this one must not go on as that account. Returns what ends the listening. */
    followOtherTabs(): () => void {
      return storage.listenChanges((key) => {
        if (key !== StorageKey.ACCOUNTS) return;
        const accounts = listAccounts();
        const { account } = store.get();
        const isGone = account && !accounts.some((other) => isSameAccount(other, account));
        if (isGone) logOut();
        else store.set({ accounts });
      });
    },
  };
}
