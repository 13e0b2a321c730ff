import { Check, Copy, ScanLine } from "lucide-react";
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useSignerPending } from "../../providers/hooks/useSignerPending.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { QrCode } from "../../ui/QrCode.tsx";
import { AccountForm } from "../forms/AccountForm.tsx";
import { TextField } from "../forms/TextField.tsx";
import { useCopied } from "../forms/useCopied.ts";
import { useElementWidth } from "../forms/useElementWidth.ts";
import { type CodeScanner, startCodeScanner } from "./codeScanner.ts";
import { LoginButtons } from "./LoginButtons.tsx";
import type { LoginFormProps } from "./loginForm.ts";
import { createNostrConnection } from "./nostrConnection.ts";
import { useLoginRun } from "./useLoginRun.ts";
import "./NostrConnectionLogin.css";

/** The code fills the form, as far as it stays easy to scan. */
const getCodeSize = (formWidth: number) =>
  Math.max(100, Math.min(Math.floor(formWidth * 0.9), formWidth - 8, 360));

/** This client's address as a code, a link and a text; a signer that reads it logs in its user. */
function ConnectionCode({ onLoginSuccess }: Pick<LoginFormProps, "onLoginSuccess">) {
  const t = useMessages();
  const { nostrConnectionLogin } = useNostr();
  const [connection] = useState(createNostrConnection);
  const [error, setError] = useState("");
  const { isCopied, copy } = useCopied();
  const { ref, width } = useElementWidth<HTMLDivElement>();

  const wait = useEffectEvent(async (signal: AbortSignal) => {
    try {
      await connection.wait(nostrConnectionLogin);
      // The wait goes on without this form; what the user does by then must not be closed.
      if (!signal.aborted) onLoginSuccess();
    } catch (failure) {
      console.error("NostrConnectionLogin Error:", failure);
      const reason = (failure instanceof Error && failure.message) || t("Connection failed");
      setError(t("{{reason}}. Please reload.", { reason: reason.replace(/[.。।]$/, "") }));
    }
  });
  useEffect(() => {
    const shown = new AbortController();
    wait(shown.signal);
    return () => shown.abort();
  }, []);

  return (
    <div ref={ref} className="connection-code">
      <a href={connection.uri} aria-label={t("Open with Nostr signer app")}>
        <QrCode value={connection.uri} size={getCodeSize(width)} />
      </a>
      {error && (
        <p className="connection-code-error" role="alert">
          {error}
        </p>
      )}
      <button type="button" className="connection-code-address" onClick={() => copy(connection.uri)}>
        <span dir="ltr">{connection.uri}</span>
        {isCopied ? (
          <Check aria-label={t("Copied to Clipboard")} />
        ) : (
          <Copy aria-label={t("Copy to Clipboard")} />
        )}
      </button>
    </div>
  );
}

interface ScannerViewProps {
  video: RefObject<HTMLVideoElement | null>;
  onCancel: () => void;
}

function ScannerView({ video, onCancel }: ScannerViewProps) {
  const t = useMessages();
  return (
    <div className="scanner-view">
      <div>
        <video ref={video} playsInline muted />
      </div>
      <Button variant="secondary" autoFocus onClick={onCancel}>
        {t("Cancel")}
      </Button>
    </div>
  );
}

/** Reads a code with the camera while the view is shown. */
function useCodeScanner(onFound: (text: string) => void, onError: (error: string) => void) {
  const t = useMessages();
  const [isScanning, setIsScanning] = useState(false);
  const video = useRef<HTMLVideoElement>(null);

  const start = useEffectEvent(
    (): CodeScanner =>
      startCodeScanner({
        video: video.current,
        onfound: (text) => {
          setIsScanning(false);
          onFound(text);
        },
        onblack: () => onError(t("Camera feed not available")),
        onfailure: (error) => {
          setIsScanning(false);
          const reason = (error instanceof Error && error.message) || "Unknown error";
          onError(t("Failed to start camera: {{reason}}. Please check permissions.", { reason }));
        },
      }),
  );
  useEffect(() => {
    if (!isScanning) return;
    const scanner = start();
    return scanner.stop;
  }, [isScanning]);
  return { isScanning, setIsScanning, video };
}

/** Logs in with a remote signer: by the client's code, or by the signer's own address. */
export function NostrConnectionLogin({ back, onLoginSuccess }: LoginFormProps) {
  const t = useMessages();
  const { bunkerLogin } = useNostr();
  const isSignerPending = useSignerPending();
  const [address, setAddress] = useState("");
  const { isBusy, error, setError, run } = useLoginRun(onLoginSuccess);
  const { isScanning, setIsScanning, video } = useCodeScanner(handleFound, setError);

  function logIn(text: string) {
    const bunker = text.trim();
    if (bunker && !isBusy) run(() => bunkerLogin(bunker));
  }
  function handleFound(text: string) {
    setAddress(text);
    logIn(text);
  }
  function handleAddressChange(text: string) {
    setAddress(text);
    setError("");
  }
  function handleScan() {
    setError("");
    setIsScanning(true);
  }
  return (
    <AccountForm
      className="nostr-connection-login"
      title={t("Connect a remote signer")}
      intro={
        // The page's own notice lies beneath the dialog, and whoever sees only the code would scan it again.
        <span role="status">
          {t(isSignerPending ? "Waiting for signer approval..." : "Scan with your signer app")}
        </span>
      }
      onSubmit={() => logIn(address)}
      actions={<LoginButtons back={back} isBusy={isBusy} />}
    >
      <ConnectionCode onLoginSuccess={onLoginSuccess} />
      <div className="or-divider">{t("or")}</div>
      <TextField
        placeholder="bunker://..."
        inputMode="url"
        value={address}
        onChange={handleAddressChange}
        error={error}
        end={
          <Button variant="ghost" size="icon" aria-label={t("Scan QR code")} onClick={handleScan}>
            <ScanLine />
          </Button>
        }
      />
      {isScanning && <ScannerView video={video} onCancel={() => setIsScanning(false)} />}
    </AccountForm>
  );
}
