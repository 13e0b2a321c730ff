import type { ReactNode } from "react";
import { useNostr } from "../providers/contexts/NostrContext.ts";
import { useMessages } from "../providers/hooks/useMessages.ts";
import type { AccountPointer } from "../services/settings/account.ts";
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../ui/overlays/AlertDialog.tsx";
import { LogoutQuestion } from "./LogoutQuestion.tsx";

interface RemoveAccountDialogProps {
  /** The account in question; null closes the dialog. */
  account: AccountPointer | null;
  onClose: () => void;
  /** Shows which account it is. */
  children: ReactNode;
}

/** Asks before an account goes from this device: its key may be nowhere else. */
export function RemoveAccountDialog({ account, onClose, children }: RemoveAccountDialogProps) {
  const t = useMessages();
  const { removeAccount } = useNostr();
  return (
    <AlertDialog open={account !== null} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t("Logout")}</AlertDialogTitle>
          <AlertDialogDescription>
            <LogoutQuestion account={account} />
          </AlertDialogDescription>
        </AlertDialogHeader>
        <div className="account-row account-removed">{children}</div>
        <AlertDialogFooter>
          <AlertDialogCancel>{t("Cancel")}</AlertDialogCancel>
          <AlertDialogAction variant="destructive" onClick={() => account && removeAccount(account)}>
            {t("Logout")}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
