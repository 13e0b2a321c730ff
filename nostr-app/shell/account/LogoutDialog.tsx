import { LogoutQuestion } from "../../accounts/LogoutQuestion.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Question } from "../../ui/overlays/Question.tsx";

interface LogoutDialogProps {
  open?: boolean;
  setOpen: (isOpen: boolean) => void;
}

/** Asks, then removes the current account from this device. */
export function LogoutDialog({ open = false, setOpen }: LogoutDialogProps) {
  const t = useMessages();
  const { account, removeAccount } = useNostr();
  return (
    <Question
      isOpen={open}
      setOpen={setOpen}
      title={t("Logout")}
      text={<LogoutQuestion account={account} />}
      yes={t("Logout")}
      onYes={() => account && removeAccount(account)}
      isDrawerOnPhones
    />
  );
}
