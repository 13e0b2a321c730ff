import { useEffect, useSyncExternalStore } from "react";
import { wallet } from "../../services/singletons.ts";
import { useModalEntry } from "../../ui/overlays/useModalEntry.ts";

async function closeDialog(): Promise<void> {
  const kit = await wallet.loadKit();
  kit.closeModal();
}

function handleKey({ key }: KeyboardEvent): void {
  if (key === "Escape") void closeDialog();
}

/** Lets Back and Escape close the dialogs of the wallet kit, which know nothing of this client's pages. */
export function WalletDialogEntry() {
  const { isDialogOpen } = useSyncExternalStore(wallet.listen, wallet.get);
  useModalEntry(isDialogOpen, closeDialog, { reportsRemoval: false });
  useEffect(() => {
    if (!isDialogOpen) return;
    window.addEventListener("keydown", handleKey);
    return () => window.removeEventListener("keydown", handleKey);
  }, [isDialogOpen]);
  return null;
}
