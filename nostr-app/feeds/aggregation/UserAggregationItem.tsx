/*
 * Draws one person's row in an aggregated feed, with a pin button and a note count that doubles as
 * the viewed switch. Viewed times live in userAggregationService and pins in a context, so the row
 * keeps neither itself: clicks go to those owners, and the row follows what they report.
 */
import { Star } from "lucide-react";
import { useCallback, useState, useSyncExternalStore } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { ClickableCard } from "../../notes/inline/ClickableCard.tsx";
import { FormattedTimestamp } from "../../notes/inline/FormattedTimestamp.tsx";
import { TrustScoreBadge } from "../../notes/people/TrustScoreBadge.tsx";
import { usePinnedUsers } from "../../providers/contexts/PinnedUsersContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { supportsHover } from "../../services/util/device.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { type UserAggregation, userAggregationService } from "./userAggregationService.ts";
import "./UserAggregationItem.css";

/**
 * A count of 99 is shown as it is and 100 as "99+"; the button's label still tells the full
 * number.
 */
const MAX_COUNT = 99;

interface UserAggregationItemProps {
  feedId: string;
  aggregation: UserAggregation;
  onClick: () => void;
  /** Came in with the latest notes. */
  isNew: boolean;
}

/** Somebody who has posted in a feed, when and how much. */
export function UserAggregationItem({ feedId, aggregation, onClick, isNew }: UserAggregationItemProps) {
  const { pubkey, count, lastEventTime } = aggregation;
  const t = useMessages();
  // Asked once when the row mounts, so the avatar and name components don't change type, and
  // remount, during its life.
  const [hasHover] = useState(supportsHover);
  // Compares times instead of storing a flag: a row viewed at 100 with its last note at 100 counts
  // as viewed, and a note at 101 makes it unviewed again.
  const isViewed = useLastViewedTime(feedId, pubkey) >= lastEventTime;
  const [Avatar, Name] = hasHover ? [UserAvatar, Username] : [SimpleUserAvatar, SimpleUsername];

  // Sets no state here; the row changes once getLastViewedTime returns another value.
  function handleCount() {
    if (isViewed) userAggregationService.markAsUnviewed(feedId, pubkey);
    else userAggregationService.markAsViewed(feedId, pubkey);
  }
  return (
    <ClickableCard
      className="aggregation"
      data-viewed={isViewed || undefined}
      data-new={isNew || undefined}
      onClick={onClick}
    >
      <Avatar userId={pubkey} />
      <div className="aggregation-who">
        <div className="aggregation-name">
          <Name userId={pubkey} />
          <TrustScoreBadge pubkey={pubkey} />
        </div>
        <time className="aggregation-time">
          <FormattedTimestamp timestamp={lastEventTime} />
        </time>
      </div>
      <PinButton pubkey={pubkey} />
      <Button
        variant={isViewed ? "secondary" : "default"}
        size="icon"
        className="aggregation-count"
        aria-pressed={isViewed}
        aria-label={`${count} ${t("notes")}`}
        onClick={handleCount}
      >
        {count > MAX_COUNT ? `${MAX_COUNT}+` : count}
      </Button>
    </ClickableCard>
  );
}

function useLastViewedTime(feedId: string, pubkey: string): number {
  // Kept stable because useSyncExternalStore subscribes anew whenever it is given another
  // function.
  const listen = useCallback(
    (listener: () => void) => userAggregationService.subscribeViewedTimeChange(feedId, pubkey, listener),
    [feedId, pubkey],
  );
  // The snapshot is a number, so a notification that leaves it equal causes no new drawing.
  return useSyncExternalStore(listen, () => userAggregationService.getLastViewedTime(feedId, pubkey));
}

function PinButton({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { isPinned, togglePin } = usePinnedUsers();
  const [isChanging, setIsChanging] = useState(false);
  const isOn = isPinned(pubkey);
  const label = t(isOn ? "Unfollow Special" : "Special Follow");

  // The button is disabled while the change is under way, so a second click can't toggle the pin
  // back in between.
  async function handleClick() {
    setIsChanging(true);
    await togglePin(pubkey);
    setIsChanging(false);
  }
  return (
    <Button
      variant="ghost"
      size="icon"
      className="aggregation-pin"
      title={label}
      aria-label={label}
      aria-pressed={isOn}
      disabled={isChanging}
      onClick={handleClick}
    >
      {isChanging ? <Spinner /> : <Star aria-hidden />}
    </Button>
  );
}
