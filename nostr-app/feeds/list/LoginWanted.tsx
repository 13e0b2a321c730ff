import { useEffect } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { clientService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { hasJustComeToFront } from "../../ui/controls/repeatedPress.ts";
import "./feedList.css";

interface LoginWantedProps {
  subRequests: SubRequest[];
  reload: () => void;
}

/** Stands in place of a feed that its relay shows only to people it knows. The press lets it know who reads. */
export function LoginWanted({ subRequests, reload }: LoginWantedProps) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const urlsText = JSON.stringify(subRequests.flatMap(({ urls }) => urls));
  useEffect(() => {
    // Visitors would be refused again.
    return clientService.signer && clientService.awaitChosenRelays(JSON.parse(urlsText), reload);
  }, [urlsText, reload]);

  function handleLogin() {
    if (hasJustComeToFront()) return;
    // Whoever has yet to log in has pressed for this relay, too, and isn't asked again afterwards.
    if (!clientService.signer) clientService.allowLogins(JSON.parse(urlsText));
    void checkLogin(reload);
  }
  return (
    <div className="feed-end">
      <h2>{t("This relay needs a login")}</h2>
      <Button onClick={handleLogin}>{t("Login")}</Button>
    </div>
  );
}
