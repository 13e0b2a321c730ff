import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getVerificationCode } from "./keyEvents.ts";
import "./PairingCode.css";

/** What the user compares on both devices. */
export function PairingCode({ clientPubkey }: { clientPubkey: string }) {
  const t = useMessages();
  return (
    <div className="pairing-code">
      <span>{t("Pairing code")}</span>
      <output dir="ltr">{getVerificationCode(clientPubkey)}</output>
    </div>
  );
}
