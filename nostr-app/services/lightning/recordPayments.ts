import type { UnpaidZaps } from "./unpaidZaps.ts";
import type { WalletProvider } from "./wallet.ts";

/**
 * What a wallet answers when it has not paid. Whatever else the kit tells of has one of the general codes, and then the
 * wallet may have paid.
 */
export function isRefusal(error: unknown): boolean {
  const { code } = Object(error);
  return typeof code === "string" && code !== "INTERNAL" && code !== "OTHER";
}

/** Notes which zaps a wallet is told to pay, also by the kit's own window, which may be closed before it has answered. */
export function recordPayments(
  provider: Pick<WalletProvider, "sendPayment">,
  unpaidZaps: Pick<UnpaidZaps, "setSent">,
): void {
  const { sendPayment } = provider;
  provider.sendPayment = async (invoice) => {
    const wasSent = unpaidZaps.setSent(invoice, true);
    try {
      return await sendPayment.call(provider, invoice);
    } catch (error) {
      // What was sent before may be why the wallet refuses.
      if (isRefusal(error)) unpaidZaps.setSent(invoice, wasSent);
      throw error;
    }
  };
}
