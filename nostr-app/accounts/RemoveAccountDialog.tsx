import type { ReactNode } from "react";
import { useNostr } from "../providers/contexts/NostrContext.ts";
import { useMessages } from "../providers/hooks/useMessages.ts";
import type { AccountPointer } from "../services/settings/account.ts";
import { Question } from "../ui/overlays/Question.tsx";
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
    <Question
      isOpen={account !== null}
      setOpen={(isOpen) => isOpen || onClose()}
      title={t("Logout")}
      text={<LogoutQuestion account={account} />}
      yes={t("Logout")}
      onYes={() => account && removeAccount(account)}
    >
      <div className="account-row account-removed">{children}</div>
    </Question>
  );
}
