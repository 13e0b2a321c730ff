import { useEffect } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import "./feedList.css";

interface LoginWantedProps {
  subRequests: SubRequest[];
  reload: () => void;
}

/** Stands in place of a feed that its relay shows only to people it knows. The press lets it know who reads. */
export function LoginWanted({ subRequests, reload }: LoginWantedProps) {
  const t = useMessages();
  const { pubkey, checkLogin } = useNostr();
  const urlsText = JSON.stringify(subRequests.flatMap(({ urls }) => urls));
  useEffect(() => {
    // Visitors would be refused again.
    if (!pubkey || !clientService.signer) return undefined;
    const urls: string[] = JSON.parse(urlsText);
    const known = localStorageService.getRelayLogins(pubkey);
    if (urls.every((url) => known.includes(url))) clientService.wantRelays(urls);
    return clientService.awaitChosenRelays(urls, reload);
  }, [urlsText, pubkey, reload]);

  function handleLogin() {
    if (mayBeForeign()) return;
    // Whoever has yet to log in has pressed for this relay, too, and isn't asked again afterwards.
    if (!clientService.signer) clientService.allowLogins(JSON.parse(urlsText));
    void checkLogin(() => {
      if (pubkey) localStorageService.addRelayLogins(pubkey, JSON.parse(urlsText));
      reload();
    });
  }
  return (
    <div className="feed-end">
      <h2>{t("This relay needs a login")}</h2>
      <Button onClick={handleLogin}>{t("Login")}</Button>
    </div>
  );
}
