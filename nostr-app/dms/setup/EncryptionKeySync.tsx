/*
 * Brings the account's encryption key to this device by asking the other devices, with a newly
 * made key as the way out. `useKeyRequest` runs the attempts, each with a keypair of its own, and
 * reports them as phases; the component draws the phase, with a pairing code made from the
 * attempt's public key. From there the user can retry, reset the key or edit the relays, and
 * saving the relays starts a new request. `onComplete` is called once a key is here, be it from
 * another device, another tab or a reset.
 */
import { CircleCheck, KeyRound } from "lucide-react";
import { useCallback, useEffect, useRef, useState } from "react";
import { type EncryptionKeypair, useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { toast } from "../../providers/toast.ts";
import { KEY_SYNC_RETRY_SECONDS } from "../../services/constants/limits.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { listenOnline } from "../../services/util/online.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { PairingCode } from "../keys/PairingCode.tsx";
import { runInKeyTurn } from "../keys/runInKeyTurn.ts";
import { encryptionKeyService } from "../services.ts";
import { DmRelaysSetup } from "./DmRelaysSetup.tsx";
import { Notice } from "./Notice.tsx";
import { ResetEncryptionKeyButton } from "./ResetEncryptionKeyButton.tsx";
import { restartEngine } from "./startEngine.ts";
import "./EncryptionKeySync.css";

/** The success stays on view for so long. */
const SUCCESS_SHOWN_MS = 1000;

/**
 * The public key is part of the two phases that show a pairing code, so the code on view belongs
 * to the attempt that set the phase.
 */
type Phase =
  | { name: "loading" }
  | { name: "success" }
  | { name: "publishing" | "waiting"; clientPubkey: string }
  | { name: "error"; reasons: string[] };

/** Asks the account's other devices for the key, again with each retry. */
function useKeyRequest(onComplete: () => void) {
  const t = useMessages();
  const { pubkey, signEvent } = useNostr();
  // Read through getters, so that `request` stays the same function when these values change.
  // Otherwise a parent that passes a new `onComplete` with each render would make the effect below
  // drop the request and start another.
  const getSignEvent = useLatest(signEvent);
  const getOnComplete = useLatest(onComplete);
  const getMessages = useLatest(t);
  const [phase, setPhase] = useState<Phase>({ name: "loading" });
  // The attempt under way. Older ones notice by comparison with it that they have been replaced.
  const current = useRef<{ keypair: EncryptionKeypair; stop: () => void }>(undefined);

  // Stops listening and also disowns the attempt, so that whatever it still has pending finds
  // itself out of date and does nothing.
  const end = useCallback(() => {
    current.current?.stop();
    current.current = undefined;
  }, []);

  const request = useCallback(async () => {
    if (!pubkey) return;
    end();
    const keypair = encryptionKeyService.generateClientKeypair();
    // `stop` does nothing until the subscription has delivered the real one, so `end` may be
    // called at any time before that.
    const attempt = { keypair, stop: () => {} };
    current.current = attempt;
    const isCurrent = () => current.current === attempt;
    setPhase({ name: "publishing", clientPubkey: keypair.pubkey });
    try {
      // Listening starts before the request is published, as a quick answer could otherwise be
      // missed.
      const stop = await encryptionKeyService.subscribeToKeyTransfer(pubkey, keypair, () => {
        if (!isCurrent()) return;
        setPhase({ name: "success" });
        // The messages come while the success is on view.
        restartEngine(pubkey);
        toast.success(getMessages()("Encryption key synced successfully"));
        // Checked again after the second: an unmount or a new attempt in the meantime cancels the
        // call.
        setTimeout(() => isCurrent() && getOnComplete()(), SUCCESS_SHOWN_MS);
      });
      // A key that came for an older request would still replace what is here.
      if (!isCurrent()) return stop();
      attempt.stop = stop;
      const signer = { signEvent: getSignEvent() };
      await encryptionKeyService.publishClientKeyAnnouncement(signer, pubkey, keypair);
      if (!isCurrent()) return;
      // The key may arrive before the announcement has been confirmed by its promise. The success
      // must then not fall back to waiting.
      setPhase((shown) =>
        shown.name === "success" ? shown : { name: "waiting", clientPubkey: keypair.pubkey },
      );
    } catch (error) {
      if (!isCurrent()) return;
      // Ends the subscription too, so a failed attempt can no longer receive a key. A retry begins
      // with a new keypair.
      end();
      setPhase({ name: "error", reasons: getErrorMessages(error) });
    }
  }, [pubkey, end, getSignEvent, getOnComplete, getMessages]);

  useEffect(() => {
    if (!pubkey) return;
    // Serves both as the check at the start and as the listener for storage changes. `end` comes
    // before `onComplete`, so that the delayed call of a request that has just succeeded is
    // dropped and does not follow as a second one.
    const finishWithKey = () => {
      if (!encryptionKeyService.hasEncryptionKey(pubkey)) return false;
      end();
      setPhase({ name: "success" });
      getOnComplete()();
      return true;
    };
    if (finishWithKey()) return;
    void request();
    // Another tab may get the key first.
    const stopListening = localStorageService.listenChanges(finishWithKey);
    return () => {
      stopListening();
      end();
    };
  }, [pubkey, request, end, getOnComplete]);

  const hasFailed = phase.name === "error";
  // Only a failed request is repeated when the connection returns. As soon as the new attempt
  // changes the phase, the listener is removed.
  useEffect(() => {
    return hasFailed ? listenOnline(() => void request()) : undefined;
  }, [hasFailed, request]);

  return { phase, request };
}

/** Whole seconds until the other device may be asked again. */
function useCountdown(clientPubkey: string | undefined): number {
  const [left, setLeft] = useState(KEY_SYNC_RETRY_SECONDS);
  useEffect(() => {
    // Each attempt has a new public key, so the count starts from the full time again with every
    // retry. Outside the waiting phase there is no key and no timer runs.
    if (!clientPubkey) return;
    setLeft(KEY_SYNC_RETRY_SECONDS);
    const timer = setInterval(() => setLeft((seconds) => Math.max(0, seconds - 1)), 1000);
    return () => clearInterval(timer);
  }, [clientPubkey]);
  return left;
}

/** Gets the key for private messages from another device of the user, or makes a new one. */
export function EncryptionKeySync({ onComplete = () => {} }: { onComplete?: () => void }) {
  const t = useMessages();
  const { pubkey, signEvent, followAccount } = useNostr();
  const { phase, request } = useKeyRequest(onComplete);
  const [isEditingRelays, setIsEditingRelays] = useState(false);
  const secondsLeft = useCountdown(phase.name === "waiting" ? phase.clientPubkey : undefined);

  async function handleReset() {
    if (!pubkey) return;
    const isStillCurrent = followAccount();
    try {
      await runInKeyTurn(pubkey, async () => {
        // Asked once more inside, since the turn may come only after a wait in which the user has
        // switched accounts.
        if (!isStillCurrent()) return;
        // One that could not be announced before will do.
        if (!encryptionKeyService.hasEncryptionKey(pubkey))
          encryptionKeyService.generateEncryptionKey(pubkey);
        await encryptionKeyService.publishEncryptionKeyAnnouncement({ signEvent }, pubkey);
      });
      if (!isStillCurrent()) return;
      toast.success(t("New encryption key generated"));
      restartEngine(pubkey);
      onComplete();
    } catch (error) {
      console.error("Failed to generate new encryption key", error);
      // After a switch of accounts the failure goes to the console alone, as the message would
      // concern an account no longer on view.
      if (isStillCurrent()) showFailure(t("Failed to generate encryption key"), error);
    }
  }

  async function handleRelaysSaved() {
    setIsEditingRelays(false);
    // The relay list is fetched before the new request. If that fails the request is made all the
    // same, and shows its own error if it has one.
    if (pubkey) await clientService.fetchDmRelaysEvent(pubkey, true, true).catch(() => {});
    await request();
  }

  if (phase.name === "loading") {
    return <Notice icon={<Spinner />} title={t("Checking encryption key...")} />;
  }
  if (phase.name === "success") return <Notice icon={<CircleCheck />} title={t("Encryption key synced!")} />;
  // What remains is publishing, waiting or failed. The reset and the relay editor are offered in
  // all three, so the user is not stuck when no other device answers.
  return (
    <div className="key-sync">
      <Notice
        icon={<KeyRound />}
        title={t("Sync Encryption Key")}
        text={t(
          "An encryption key was found for your account. Please open a client that already has your DM encryption key set up to approve the sync request.",
        )}
      />
      {phase.name === "error" ? (
        <div className="key-sync-status" role="alert">
          {phase.reasons.map((reason) => (
            <p key={reason}>{reason}</p>
          ))}
          <Button variant="secondary" onClick={request}>
            {t("Retry")}
          </Button>
        </div>
      ) : (
        <>
          <div className="key-sync-code">
            <PairingCode clientPubkey={phase.clientPubkey} />
            <p>{t("Make sure this code matches the one shown on your other device.")}</p>
          </div>
          <div className="key-sync-status">
            <p role="status">
              <Spinner />
              {t(
                phase.name === "publishing"
                  ? "Publishing sync request..."
                  : "Waiting for key from another device...",
              )}
            </p>
            {phase.name === "waiting" && (
              <Button variant="secondary" disabled={secondsLeft > 0} onClick={request}>
                {secondsLeft > 0 ? t("Retry ({{seconds}}s)", { seconds: secondsLeft }) : t("Retry")}
              </Button>
            )}
          </div>
        </>
      )}
      <section>
        <p>
          {t(
            "Don't have access to another device? You can reset your encryption key to generate a new one. Messages encrypted with the old key can no longer be decrypted, but the chat history already saved on this device will not be lost.",
          )}
        </p>
        <ResetEncryptionKeyButton onConfirm={handleReset} />
      </section>
      <section>
        <p>
          {t(
            "If the key never arrives, or resetting fails, your DM relays may be unreachable. Try editing them.",
          )}
        </p>
        {isEditingRelays ? (
          <DmRelaysSetup onComplete={handleRelaysSaved} />
        ) : (
          <Button variant="outline" onClick={() => setIsEditingRelays(true)}>
            {t("Edit DM relays")}
          </Button>
        )}
      </section>
    </div>
  );
}
