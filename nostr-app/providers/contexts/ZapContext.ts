/*
 * Hands the wallet connection and the zap defaults, each default next to the function that updates
 * it, from one provider to the components below; useZap throws where no provider has replaced the
 * undefined default.
 */
import { createContext } from "react";
import type { WalletInfo, WalletProvider } from "../../services/lightning/wallet.ts";
import { useProvided } from "./useProvided.ts";

export interface Zaps {
  isWalletConnected: boolean;
  provider: WalletProvider | null;
  /** What the wallet says about itself. */
  walletInfo: WalletInfo | null;
  defaultZapSats: number;
  updateDefaultSats: (sats: number) => void;
  defaultZapComment: string;
  updateDefaultComment: (comment: string) => void;
  /** A tap zaps at once. */
  quickZap: boolean;
  updateQuickZap: (isOn: boolean) => void;
}

export const ZapContext = createContext<Zaps | undefined>(undefined);

export const useZap = () => useProvided(ZapContext, "useZap must be used within a ZapProvider");
