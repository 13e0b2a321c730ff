import { EyeOff } from "lucide-react";
import { CopyChip } from "../../accounts/people/CopyChip.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { CodeButton } from "./CodeButton.tsx";
import "./SilentPaymentBadge.css";

const SHOWN_LENGTH = 24;
const SHOWN_START = 12;
const SHOWN_END = 6;

export function shortenPaymentAddress(address: string): string {
  if (address.length <= SHOWN_LENGTH) return address;
  return `${address.slice(0, SHOWN_START)}...${address.slice(-SHOWN_END)}`;
}

/** Opens the address to which one can pay somebody without anybody else seeing it. */
export function SilentPaymentBadge({ sp }: { sp?: string | undefined }) {
  const t = useMessages();
  if (!sp) return null;
  const title = t("Silent Payment");
  return (
    <CodeButton
      title={title}
      code={sp}
      header={
        <strong className="silent-payment-title">
          <EyeOff aria-hidden />
          {title}
        </strong>
      }
      chip={<CopyChip text={sp} shownText={shortenPaymentAddress(sp)} className="silent-payment-address" />}
    />
  );
}
