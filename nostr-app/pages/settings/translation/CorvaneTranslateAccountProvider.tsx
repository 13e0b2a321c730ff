import { createContext, type ReactNode, useEffect, useMemo, useState } from "react";
import { lookupMessage } from "../../../i18n/lookupMessage.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useTranslation } from "../../../providers/contexts/TranslationContext.ts";
import { useProvided } from "../../../providers/contexts/useProvided.ts";
import { useLatest } from "../../../providers/hooks/useLatest.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import type { TranslationAccount } from "../../../services/translation/corvaneTranslateService.ts";
import { listenOnline } from "../../../services/util/online.ts";

/** By then the translation provider knows the account, too. */
const FETCH_AFTER_MS = 100;

interface CorvaneTranslateAccount {
  /** Null until it is fetched, and after a failure. */
  account: TranslationAccount | null;
  /** Both tell of their failures. */
  getAccount: () => Promise<void>;
  regenerateApiKey: () => Promise<void>;
}

export const CorvaneTranslateAccountContext = createContext<CorvaneTranslateAccount | undefined>(undefined);

export const useCorvaneTranslateAccount = () =>
  useProvided(
    CorvaneTranslateAccountContext,
    "useCorvaneTranslateAccount must be used within a CorvaneTranslateAccountProvider",
  );

/** The user's balance and key at the makers' translation service, for the screens inside. */
export function CorvaneTranslateAccountProvider({ children }: { children: ReactNode }) {
  const { pubkey } = useNostr();
  const [found, setFound] = useState<TranslationAccount | null>(null);
  // Nobody sees the balance of the account before.
  const account = found?.pubkey === pubkey ? found : null;
  const getCurrent = useLatest({ pubkey, account, ...useTranslation() });

  const actions = useMemo(() => {
    /** An answer for an account that is no longer current is dropped, and so is its failure. */
    async function ask(whatFailed: string, work: () => Promise<void>): Promise<void> {
      const asked = getCurrent().pubkey;
      try {
        await work();
      } catch (error) {
        if (getCurrent().pubkey !== asked) return;
        setFound(null);
        showFailure(whatFailed, error);
      }
    }
    async function fetchAccount(): Promise<void> {
      const answer = await getCurrent().getAccount();
      if (answer?.pubkey === getCurrent().pubkey) setFound(answer);
    }
    return {
      getAccount: () => ask(lookupMessage("Failed to fetch Corvane translation account"), fetchAccount),
      regenerateApiKey: () =>
        ask(lookupMessage("Failed to regenerate Corvane translation API key"), async () => {
          const { pubkey: owner, account: held } = getCurrent();
          if (!held) await fetchAccount();
          // Another account keeps its key.
          if (getCurrent().pubkey !== owner) return;
          const apiKey = await getCurrent().regenerateApiKey();
          if (apiKey) {
            setFound((known) => (known?.pubkey === owner ? { ...known, api_key: apiKey } : known));
          }
        }),
    };
  }, [getCurrent]);

  useEffect(() => {
    if (!pubkey) return;
    const timer = setTimeout(actions.getAccount, FETCH_AFTER_MS);
    const stopListening = listenOnline(() => {
      if (!getCurrent().account) void actions.getAccount();
    });
    return () => {
      clearTimeout(timer);
      stopListening();
    };
  }, [pubkey, actions, getCurrent]);

  const value = useMemo(() => ({ account, ...actions }), [account, actions]);
  return <CorvaneTranslateAccountContext value={value}>{children}</CorvaneTranslateAccountContext>;
}
