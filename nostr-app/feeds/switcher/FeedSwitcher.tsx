/*
 * Draws the button that names the current feed, with an icon for its kind and an arrow if another
 * feed can be chosen. Feed and relay sets come from contexts, and `getFeedName` turns them into a
 * label. The button opens nothing by itself: whoever renders it passes the handlers and ARIA
 * attributes.
 */
import { ChevronDown, Folder, Server, Star, Users } from "lucide-react";
import type { ComponentProps } from "react";
import { useFavoriteRelays } from "../../providers/contexts/FavoriteRelaysContext.ts";
import { useFeed } from "../../providers/contexts/FeedContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { FeedInfo } from "../../services/settings/feedInfo.ts";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { canChooseFeed, getFeedName } from "./feedSource.ts";
import "./FeedSwitcher.css";

/**
 * A feed of a single relay without an id falls through to the server icon, as does having no feed
 * yet.
 */
function FeedIcon({ feedInfo }: { feedInfo: FeedInfo | null }) {
  if (feedInfo?.feedType === "relay" && feedInfo.id) return <RelayIcon url={feedInfo.id} />;
  if (feedInfo?.feedType === "following") return <Users aria-hidden />;
  if (feedInfo?.feedType === "pinned") return <Star aria-hidden />;
  return feedInfo?.feedType === "relays" ? <Folder aria-hidden /> : <Server aria-hidden />;
}

interface FeedSwitcherProps extends ComponentProps<"button"> {
  /** For the title of a small screen. */
  compact?: boolean;
}

/** Names the feed of the home screen, and opens the choice of another one. */
export function FeedSwitcher({ className, compact = false, ...props }: FeedSwitcherProps) {
  const t = useMessages();
  const { feedInfo, relayUrls } = useFeed();
  const { relaySets } = useFavoriteRelays();
  // Gives either a `key`, which is translated, or a `name`, which is shown as it is.
  const feed = getFeedName({ feedInfo, relayUrls, relaySets });
  // The data attributes become `undefined` instead of false, which leaves them out of the page.
  // The remaining props are spread last, so that a trigger around the button can attach its own
  // handlers.
  return (
    <button
      type="button"
      className={joinClasses("feed-switcher", className)}
      data-compact={compact || undefined}
      data-fixed={!canChooseFeed || undefined}
      {...props}
    >
      <FeedIcon feedInfo={feedInfo} />
      <span className="feed-switcher-name" dir="auto">
        {"key" in feed ? t(feed.key) : feed.name}
      </span>
      {canChooseFeed && <ChevronDown className="feed-switcher-arrow" aria-hidden />}
    </button>
  );
}
