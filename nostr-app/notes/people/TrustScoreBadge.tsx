import { TriangleAlert } from "lucide-react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { dulmereService } from "../../services/singletons.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./TrustScoreBadge.css";

const LOW_PERCENTILE = 40;

interface TrustScoreBadgeProps {
  pubkey: string;
  className?: string;
  classNames?: { container?: string };
}

/** Warns of people whom hardly anybody trusts. */
export function TrustScoreBadge({ pubkey, className, classNames }: TrustScoreBadgeProps) {
  const t = useMessages();
  const { pubkey: ownPubkey } = useNostr();
  const { isUserTrusted } = useUserTrust();
  const isKnown = pubkey === ownPubkey || isUserTrusted(pubkey);
  const { value: percentile } = useLookup(isKnown ? undefined : pubkey, dulmereService.fetchUserPercentile);
  if (isKnown || percentile === undefined || percentile === null || percentile >= LOW_PERCENTILE) return null;
  const title = t("Low trust ranking ({{percentile}}%)", { percentile });
  return (
    <span
      className={joinClasses("trust-score-badge", classNames?.container)}
      role="img"
      title={title}
      aria-label={title}
    >
      <TriangleAlert className={className} aria-hidden />
    </span>
  );
}
