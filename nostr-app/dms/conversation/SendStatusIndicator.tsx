/*
 * Turns the sending status of a message into an icon: a clock while it is under way, a check once
 * sent, and a button to send again after a failure. Without a status it shows nothing.
 */
import { Check, Clock3, RotateCw } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SendingStatus } from "../engine/sending.ts";
import "./SendStatusIndicator.css";

interface SendStatusIndicatorProps {
  status: SendingStatus | undefined;
  onRetry: () => void;
}

/** How far an own message has come. One that has not arrived can be sent again. */
export function SendStatusIndicator({ status, onRetry }: SendStatusIndicatorProps) {
  const t = useMessages();
  if (status === "sending") {
    return <Clock3 className="send-status" role="img" aria-label={t("Sending...")} />;
  }
  if (status === "sent") return <Check className="send-status" aria-hidden />;
  // This also covers undefined, the status of a message for which no sending is known.
  if (status !== "failed") return null;
  return (
    <button
      type="button"
      className="send-again"
      title={t("Resend")}
      aria-label={t("Resend")}
      onClick={(event) => {
        // Keeps the click from also reaching handlers on the elements around the button.
        event.stopPropagation();
        onRetry();
      }}
    >
      <RotateCw aria-hidden />
      {t("Resend")}
    </button>
  );
}
