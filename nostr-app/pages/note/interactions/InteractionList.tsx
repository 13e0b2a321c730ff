import type { ReactNode } from "react";
import { UserAvatar } from "../../../accounts/people/UserAvatar.tsx";
import { UserItemSkeleton } from "../../../accounts/people/UserItemSkeleton.tsx";
import { Username } from "../../../accounts/people/Username.tsx";
import { ClickableCard } from "../../../notes/inline/ClickableCard.tsx";
import { Timestamp } from "../../../notes/inline/Timestamp.tsx";
import { Nip05 } from "../../../notes/people/Nip05.tsx";
import type { StuffStats } from "../../../notes/stats/stuffStats.ts";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { StepwiseList } from "../../../ui/lists/StepwiseList.tsx";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import "./InteractionList.css";

const PAGE_SIZE = 20;

interface InteractionListProps<T> {
  /** Where the items come from. */
  stats: StuffStats | undefined;
  /** None until they are known. */
  items: T[] | undefined;
  getKey: (item: T) => string;
  row: (item: T) => ReactNode;
  /** Follows the last one. */
  endText: string;
  /** Stands there when nobody has done anything. */
  emptyText: string;
}

/** What people have done with something, one kind of it. */
export function InteractionList<T>({ stats, items, endText, emptyText, ...props }: InteractionListProps<T>) {
  const t = useMessages();
  // Before a relay has answered nobody knows that there are none.
  const isKnown = stats?.updatedAt !== undefined || items?.length;
  return (
    <div className="interaction-list">
      {items && isKnown ? (
        <StepwiseList
          items={items}
          step={PAGE_SIZE}
          end={<p className="list-end">{items.length > 0 ? endText : emptyText}</p>}
          {...props}
        />
      ) : stats?.isSilent && !isKnown ? (
        <p className="list-end">{t("Try again later or check your connection")}</p>
      ) : (
        <div className="interaction-row">
          <UserItemSkeleton hideFollowButton />
        </div>
      )}
    </div>
  );
}

interface InteractionRowProps {
  /** What was done. */
  sign: ReactNode;
  pubkey: string;
  /** Seconds. */
  timestamp: number;
  /** The address that a press opens. */
  to: string;
  /** What was said with it. */
  children?: ReactNode;
}

/** One thing that somebody has done. */
export function InteractionRow({ sign, pubkey, timestamp, to, children }: InteractionRowProps) {
  const { push } = useSecondaryPage();
  const { isSmallScreen } = useScreenSize();
  return (
    <ClickableCard className="interaction-row" onClick={() => push(to)}>
      <div className="interaction-sign">{sign}</div>
      <UserAvatar userId={pubkey} size="medium" />
      <div className="interaction-text">
        <Username userId={pubkey} className="interaction-name" />
        <div className="interaction-meta">
          <Nip05 pubkey={pubkey} append="·" />
          <Timestamp timestamp={timestamp} short={isSmallScreen} />
        </div>
        {children}
      </div>
    </ClickableCard>
  );
}
