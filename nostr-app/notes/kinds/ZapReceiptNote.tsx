import { Zap } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { parseZapReceipt } from "../../services/events/zapReceipt.ts";
import { formatAmount } from "../../services/lightning/formatAmount.ts";
import { toNote, toProfile } from "../../services/links.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { Content } from "../content/Content.tsx";
import { NoteReferencePill } from "../contentPreview/NoteReferencePill.tsx";
import { UnknownNote } from "./UnknownNote.tsx";
import "./ZapReceiptNote.css";

/** Money that somebody has sent, for what or to whom, and with which words. */
export function ZapReceiptNote({ event, className }: { event: NostrEvent; className?: string }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const zap = useMemo(() => parseZapReceipt(event), [event]);
  if (!zap?.senderPubkey || !(zap.amount > 0)) return <UnknownNote event={event} />;

  const { eventId, recipientPubkey, amount, comment } = zap;
  return (
    <div className={joinClasses("zap-receipt", className)}>
      {eventId ? (
        <NoteReferencePill
          eventId={eventId}
          label={t("Zap to")}
          onClick={(click) => {
            click.stopPropagation();
            push(toNote(eventId));
          }}
        />
      ) : (
        <SecondaryPageLink to={toProfile(recipientPubkey)} className="reference-pill zap-recipient">
          <span className="reference-pill-label">{t("Zap to")}</span>
          <SimpleUserAvatar userId={recipientPubkey} size="tiny" />
          <SimpleUsername userId={recipientPubkey} className="preview-line" />
        </SecondaryPageLink>
      )}
      <div className="zap-receipt-panel">
        <div className="zap-receipt-amount">
          <Zap aria-hidden />
          <strong>{formatAmount(amount)}</strong>
          {t("sats")}
        </div>
        {comment && <Content content={comment} />}
      </div>
    </div>
  );
}
