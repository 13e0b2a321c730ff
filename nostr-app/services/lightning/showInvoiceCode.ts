/** What the kit's elements have in common. */
interface KitElement extends HTMLElement {
  updateComplete: Promise<unknown>;
  requestUpdate: () => void;
}

/**
 * Where a wallet is connected the kit's window offers that one alone, also when it has just refused. The window on view
 * forgets it, and shows the invoice's code for other wallets. The connection stays.
 */
export async function showInvoiceCode(): Promise<void> {
  const flow = document.querySelector<KitElement>("bc-payment");
  await flow?.updateComplete;
  const payment = flow?.shadowRoot?.querySelector<KitElement>("bc-send-payment");
  if (!payment) return;
  Object.defineProperty(payment, "_connected", { get: () => false, set: () => {} });
  payment.requestUpdate();
}
