import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { ResponsiveDialog } from "../../ui/overlays/ResponsiveDialog.tsx";
import { useIsNoticed } from "../../ui/overlays/useIsNoticed.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import { dmService, encryptionKeyService } from "../services.ts";
import { getClientPubkeyFromEvent } from "./keyEvents.ts";
import { PairingCode } from "./PairingCode.tsx";
import "./KeySyncRequests.css";

interface ShownRequest {
  owner: unknown;
  request: NostrEvent;
  /** One that is over stays readable while the dialog goes. */
  isOpen: boolean;
}

/** The request on show. It belongs to the account that got it. */
function useSyncRequest() {
  const { account } = useNostr();
  const [shown, setShown] = useState<ShownRequest | null>(null);
  useEffect(() => {
    const show = (request: NostrEvent) => setShown({ owner: account, request, isOpen: true });
    const offered = dmService.getOfferedSyncRequest();
    if (offered) show(offered);
    const endings = [
      dmService.onSyncRequest(show),
      dmService.onSyncRequestProcessed((id) =>
        setShown((current) => (current?.request.id === id ? { ...current, isOpen: false } : current)),
      ),
    ];
    return () => {
      for (const end of endings) end();
      setShown(null);
    };
  }, [account]);
  return shown?.owner === account ? shown : null;
}

/** Sends the key of the private messages to another device of the user, who compares the codes of both. */
export function KeySyncRequests() {
  const t = useMessages();
  const { pubkey, signEvent, followAccount } = useNostr();
  const shown = useSyncRequest();
  const request = shown?.request ?? null;
  const [sentRequestId, setSentRequestId] = useState<string | null>(null);
  const clientPubkey = request && getClientPubkeyFromEvent(request);
  const isSending = request !== null && sentRequestId === request.id;
  const { isNoticed, content } = useIsNoticed(request);
  const canAnswer = isNoticed && !isSending;
  const hasAccount = useRef(false);
  useLayoutEffect(() => {
    hasAccount.current = true;
    return () => {
      hasAccount.current = false;
    };
  }, []);

  async function handleSend() {
    if (!pubkey || !request || !clientPubkey) return;
    const isStillCurrent = followAccount();
    setSentRequestId(request.id);
    try {
      const transfer = await encryptionKeyService.exportKeyForTransfer({ signEvent }, pubkey, clientPubkey);
      if (!transfer) throw new Error("This device has no key to send");
      if (isStillCurrent()) dmService.markSyncRequestProcessed(request.id);
      toast.success(t("Encryption key sent to other device"));
    } catch (error) {
      console.error("Failed to send key:", error);
      if (isStillCurrent()) toast.error(t("Failed to send encryption key"));
    } finally {
      setSentRequestId((current) => (current === request.id ? null : current));
    }
  }

  function handleDismiss() {
    // Signing out takes all of this away, and its drawer closes only then.
    if (!hasAccount.current) return;
    if (request && shown?.isOpen && canAnswer) dmService.markSyncRequestProcessed(request.id);
  }

  return (
    <ResponsiveDialog
      open={shown?.isOpen ?? false}
      onOpenChange={(isOpen) => !isOpen && handleDismiss()}
      title={t("Key sync request")}
      isUnasked
    >
      <div className="key-request" ref={content}>
        <header>
          <h2>{t("Key sync request")}</h2>
          <p>{t("Another device is requesting your encryption key.")}</p>
        </header>
        {clientPubkey && <PairingCode clientPubkey={clientPubkey} />}
        <p>
          {t(
            "To avoid sending your encryption key to an unknown device, check that this code matches the one shown on the other device.",
          )}
        </p>
        <footer>
          <Button variant="outline" disabled={!canAnswer} onClick={handleDismiss}>
            {t("Dismiss")}
          </Button>
          <Button disabled={!canAnswer} aria-busy={isSending} onClick={handleSend}>
            {isSending && <Spinner />}
            {t(isSending ? "Sending..." : "Send Key")}
          </Button>
        </footer>
      </div>
    </ResponsiveDialog>
  );
}
