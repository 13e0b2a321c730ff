/*
 * Shows who has donated lately: the first ones as cards with time and comment, the rest as small
 * chips that link to a profile. The list comes from the lightning service through a lookup keyed
 * by `refreshKey`, and its order is kept as delivered. While a new lookup runs, the former list
 * stays on view, so the section does not vanish after a donation.
 */
import { Zap } from "lucide-react";
import { SimpleUserAvatar } from "../../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../../accounts/people/SimpleUsername.tsx";
import { UserAvatar } from "../../../accounts/people/UserAvatar.tsx";
import { Username } from "../../../accounts/people/Username.tsx";
import { Content } from "../../../notes/content/Content.tsx";
import { SatsAmount } from "../../../notes/inline/SatsAmount.tsx";
import { Timestamp } from "../../../notes/inline/Timestamp.tsx";
import { Nip05 } from "../../../notes/people/Nip05.tsx";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { RecentSupporter } from "../../../services/lightning/supporters.ts";
import { toProfile } from "../../../services/links.ts";
import { lightningService } from "../../../services/singletons.ts";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";
import "./RecentSupporters.css";

/**
 * With 13 supporters, ten get a card and three a chip.
 */
const TOP_SUPPORTER_COUNT = 10;

/** Who has given lately. Another `refreshKey` asks anew. */
export function RecentSupporters({ refreshKey = 0 }: { refreshKey?: number }) {
  const t = useMessages();
  // The key decides when to ask: the same number keeps the answer, another one starts a new
  // lookup. The last function tells the lookup whether an answer names anybody.
  const { value, latest } = useLookup(
    refreshKey,
    () => lightningService.fetchRecentSupporters(),
    (found) => found.length > 0,
  );
  // Those known before stay until the relays have answered.
  const supporters = value ?? latest?.value ?? [];
  // Covers both loading for the first time and an empty answer: no heading appears without names
  // below it.
  if (supporters.length === 0) return null;
  // Empty for ten or fewer supporters, and then the container for chips is left out as well.
  const others = supporters.slice(TOP_SUPPORTER_COUNT);
  return (
    <section className="supporters">
      <h3>{t("Recent Supporters")}</h3>
      {supporters.slice(0, TOP_SUPPORTER_COUNT).map((supporter, rank) => (
        <SupporterCard key={supporter.pubkey} supporter={supporter} rank={rank} />
      ))}
      {others.length > 0 && (
        <div className="supporter-chips">
          {others.map((supporter) => (
            <SupporterChip key={supporter.pubkey} supporter={supporter} />
          ))}
        </div>
      )}
    </section>
  );
}

/**
 * Shared by cards and chips, so that amounts look alike in both. The icon is hidden from screen
 * readers.
 */
function Amount({ sats }: { sats: number }) {
  return (
    <span className="supporter-amount">
      <Zap aria-hidden />
      <SatsAmount sats={sats} />
    </span>
  );
}

interface SupporterProps {
  supporter: RecentSupporter;
}

/**
 * `rank` counts from 0 and is the place in the delivered list; nothing is sorted here.
 */
function SupporterCard({ supporter, rank }: SupporterProps & { rank: number }) {
  // Decides only how the time is written: short on small screens.
  const { isSmallScreen } = useScreenSize();
  const { pubkey, amount, comment, createdAt } = supporter;
  // For other ranks the attribute becomes undefined and is left out. A plain false would be
  // written as data-first="false", and a style that asks for the mere attribute would match every
  // card.
  return (
    <article className="supporter" data-first={rank === 0 || undefined}>
      <div className="supporter-head">
        <UserAvatar userId={pubkey} />
        <div className="supporter-who">
          <Username userId={pubkey} className="supporter-name" />
          <small>
            <Nip05 pubkey={pubkey} append="·" />
            <Timestamp timestamp={createdAt} short={isSmallScreen} />
          </small>
        </div>
        <Amount sats={amount} />
      </div>
      {comment && <Content content={comment} className="supporter-comment" />}
    </article>
  );
}

/**
 * The whole chip is one link to the profile, which is why it uses the simple avatar and name. Time
 * and comment are not shown here.
 */
const SupporterChip = ({ supporter: { pubkey, amount } }: SupporterProps) => (
  <SecondaryPageLink to={toProfile(pubkey)} className="supporter-chip">
    <SimpleUserAvatar userId={pubkey} size="small" />
    <SimpleUsername userId={pubkey} className="supporter-chip-name" />
    <Amount sats={amount} />
  </SecondaryPageLink>
);
