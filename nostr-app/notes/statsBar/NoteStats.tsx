import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { useStuff } from "../stats/useStuffStats.ts";
import { TopZaps } from "../zaps/TopZaps.tsx";
import { ZapButton } from "../zaps/ZapButton.tsx";
import { BookmarkButton } from "./BookmarkButton.tsx";
import { LikeButton } from "./LikeButton.tsx";
import { ReplyButton } from "./ReplyButton.tsx";
import { RepostButton } from "./RepostButton.tsx";
import { SeenOnButton } from "./SeenOnButton.tsx";
import { TopReactions } from "./TopReactions.tsx";
import "./NoteStats.css";

interface NoteStatsProps {
  /** A note, or the id of something outside the network. */
  stuff: Stuff;
  className?: string;
  classNames?: { topList?: string; topListContent?: string; buttonBar?: string };
  /** Asks relays for everything that was done with it. */
  fetchIfNotExisting?: boolean;
  displayTopZapsAndLikes?: boolean;
}

/** Asks relays for all that people have done with it; true until they have answered. */
function useStatsFetch(stuff: Stuff, isWanted: boolean): boolean {
  const { pubkey } = useNostr();
  const { stuffKey } = useStuff(stuff);
  // Another copy of the same note asks nothing new.
  const { isFetching } = useLookup(
    isWanted ? `${pubkey} ${stuffKey}` : undefined,
    () => stuffStatsService.fetchStuffStats(stuff, pubkey),
    ({ updatedAt }) => updatedAt !== undefined,
  );
  return isFetching;
}

/** The bar under a note: what people have done with it, and what the reader can do. */
export function NoteStats({
  stuff,
  className,
  classNames = {},
  fetchIfNotExisting = false,
  displayTopZapsAndLikes = false,
}: NoteStatsProps) {
  const { isSmallScreen } = useScreenSize();
  const isFetching = useStatsFetch(stuff, fetchIfNotExisting);
  const topListClasses = {
    scrollAreaClassName: classNames.topList,
    contentClassName: classNames.topListContent,
  };
  return (
    <div className={joinClasses("note-stats", className)}>
      {displayTopZapsAndLikes && (
        <>
          <TopZaps stuff={stuff} {...topListClasses} />
          <TopReactions stuff={stuff} {...topListClasses} />
        </>
      )}
      <div
        className={joinClasses("note-stats-bar", classNames.buttonBar)}
        data-loading={isFetching || undefined}
      >
        <ReplyButton stuff={stuff} />
        <RepostButton stuff={stuff} />
        <LikeButton stuff={stuff} />
        <ZapButton stuff={stuff} />
        {!isSmallScreen && <span className="note-stats-gap" />}
        {!isSmallScreen && <BookmarkButton stuff={stuff} />}
        <SeenOnButton stuff={stuff} />
      </div>
    </div>
  );
}
