import { useEffect, useSyncExternalStore } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { wallet } from "../../services/singletons.ts";
import { useModalEntry } from "../../ui/overlays/useModalEntry.ts";

async function closeDialog(): Promise<void> {
  const kit = await wallet.loadKit();
  kit.closeModal();
}

function handleKey({ key }: KeyboardEvent): void {
  if (key === "Escape") void closeDialog();
}

/**
 * Leads keyboard and screen reader into a dialog that stands behind everything else in the document, and keeps them
 * there. Then they go on where they were; if that is gone, with what has first asked for the focus meanwhile.
 */
function holdFocus(dialog: HTMLElement, label: string): () => void {
  const opener = document.activeElement;
  let firstAsker: Element | undefined;
  dialog.role = "dialog";
  dialog.ariaModal = "true";
  dialog.ariaLabel = label;
  dialog.dataset.holdsFocus = "";
  dialog.tabIndex = -1;
  dialog.style.outline = "none";

  const isInside = (target: EventTarget | null) => target instanceof Node && dialog.contains(target);
  // First of all listeners: a dialog of the client below would take the focus back.
  function handleFocus(event: FocusEvent): void {
    const { target } = event;
    if (!(target instanceof Element) || target.closest("[data-sonner-toaster]")) return;
    event.stopImmediatePropagation();
    if (isInside(target)) return;
    firstAsker ??= target;
    dialog.focus({ preventScroll: true });
  }
  function handleBlur(event: FocusEvent): void {
    if (isInside(event.relatedTarget)) event.stopImmediatePropagation();
  }
  window.addEventListener("focusin", handleFocus, { capture: true });
  window.addEventListener("focusout", handleBlur, { capture: true });
  dialog.focus({ preventScroll: true });
  return () => {
    window.removeEventListener("focusin", handleFocus, { capture: true });
    window.removeEventListener("focusout", handleBlur, { capture: true });
    const isOpenerThere = opener?.isConnected && opener !== document.body;
    const next = isOpenerThere ? opener : firstAsker;
    if (next instanceof HTMLElement) next.focus();
  };
}

/** Lets Back and Escape close the dialogs of the wallet kit, which know nothing of this client's pages. */
export function WalletDialogEntry() {
  const t = useMessages();
  const { isDialogOpen } = useSyncExternalStore(wallet.listen, wallet.get);
  useModalEntry(isDialogOpen, closeDialog, { reportsRemoval: false });
  useEffect(() => {
    if (!isDialogOpen) return;
    window.addEventListener("keydown", handleKey);
    return () => window.removeEventListener("keydown", handleKey);
  }, [isDialogOpen]);
  useEffect(() => {
    const dialog = isDialogOpen && document.querySelector<HTMLElement>("bc-modal");
    return dialog ? holdFocus(dialog, t("Wallet")) : undefined;
  }, [isDialogOpen, t]);
  return null;
}
