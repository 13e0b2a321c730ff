import { Zap } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { parseZapReceipt } from "../../services/events/zapReceipt.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { SatsAmount } from "../inline/SatsAmount.tsx";
import type { EventPreviewProps } from "./kindPreviews.tsx";

export function ZapPreview({ event, className }: EventPreviewProps) {
  const t = useMessages();
  const zap = parseZapReceipt(event);
  return (
    <span className={joinClasses("preview-row", className)}>
      <Zap className="preview-zap" aria-hidden />
      <span className="preview-zap">{zap?.amount ? <SatsAmount sats={zap.amount} /> : t("Zap")}</span>
      {zap?.comment && (
        <span className="preview-line" dir="auto">
          {zap.comment}
        </span>
      )}
    </span>
  );
}
