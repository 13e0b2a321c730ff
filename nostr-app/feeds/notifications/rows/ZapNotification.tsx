/*
 * Shows a payment with its amount and comment, and previews the zapped note if there is one. A
 * press opens the receipt, as its path is given in place of the target's.
 */
import { SatsAmount } from "../../../notes/inline/SatsAmount.tsx";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { useZapReceiptValidity } from "../../../providers/hooks/useZapReceiptValidity.ts";
import { toNote } from "../../../services/links.ts";
import { readPayment } from "../service/notificationReaders.ts";
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";

/** Somebody sent money. The row waits until that is proven. */
export function ZapNotification({ notification, Icon, isNew }: NotificationProps) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const isValid = useZapReceiptValidity(notification);
  const zap = readPayment(notification);
  // A payment without an event id has no note to fetch, and the description is then "zapped you".
  const { event: target } = useFetchEvent(zap?.eventId);
  // The target is not waited for: the row may say "zapped you" first and change to "zapped your
  // note" when the user's note arrives.
  if (!isValid || !zap) return null;
  return (
    <NotificationRow
      icon={<Icon data-kind="zap" data-filled aria-hidden />}
      notification={notification}
      description={t(target && target.pubkey === pubkey ? "zapped your note" : "zapped you")}
      middle={
        <div className="notification-amount">
          <SatsAmount sats={zap.amount} /> {zap.comment && <span dir="auto">{zap.comment}</span>}
        </div>
      }
      targetEvent={target}
      targetPath={toNote(notification)}
      isNew={isNew}
    />
  );
}
