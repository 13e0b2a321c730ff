/*
 * Tells a visitor without an account that messages need one, and offers a button that starts the
 * log-in. It keeps no state of its own; `DmPage` shows it in the state `need_login`.
 */
import { MessagesSquare } from "lucide-react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Notice } from "./Notice.tsx";

export function DmSignInPrompt() {
  const t = useMessages();
  const { startLogin } = useNostr();
  return (
    <Notice
      icon={<MessagesSquare />}
      title={t("Sign in to use Messages")}
      text={t("You need to be signed in to send and receive direct messages.")}
    >
      <Button onClick={startLogin}>{t("Sign In")}</Button>
    </Notice>
  );
}
