/*
 * Lists the feeds to choose from and switches to the one pressed. Community mode offers just the
 * relays and sets from the constants; otherwise the personal feeds come first, then the reader's
 * own sets and favourite relays. A choice goes to `switchFeed` of the feed context, and `close` is
 * called right after it without waiting for the feed.
 */
import { Pencil, Star, Users } from "lucide-react";
import type { ReactNode } from "react";
import { useFavoriteRelays } from "../../providers/contexts/FavoriteRelaysContext.ts";
import { useFeed } from "../../providers/contexts/FeedContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { usePinnedUsers } from "../../providers/contexts/PinnedUsersContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { COMMUNITY_RELAY_SETS, COMMUNITY_RELAYS, IS_COMMUNITY_MODE } from "../../services/constants/urls.ts";
import { toRelaySettings } from "../../services/links.ts";
import type { RelaySet } from "../../services/relays/relaySet.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { SectionHeader } from "../../ui/SectionHeader.tsx";
import { RelaySetCard } from "./RelaySetCard.tsx";
import "./FeedSwitcherMenu.css";

interface FeedSwitcherMenuProps {
  /** Called after a choice. */
  close: () => void;
}

/** The feeds that the home screen can show. */
export function FeedSwitcherMenu({ close }: FeedSwitcherMenuProps) {
  // Personal feeds and the link for editing are left out here, as this list comes from constants
  // and not from the reader's settings.
  if (IS_COMMUNITY_MODE) {
    return (
      <div className="feed-menu">
        <RelayChoice relaySets={COMMUNITY_RELAY_SETS} relays={COMMUNITY_RELAYS} close={close} />
      </div>
    );
  }
  return (
    <div className="feed-menu">
      <PersonalFeeds close={close} />
      <RelayFeeds close={close} />
    </div>
  );
}

/**
 * Both feeds need an account, and "Special Follow" also needs at least one pinned user. Until then
 * the options stay visible but disabled.
 */
function PersonalFeeds({ close }: FeedSwitcherMenuProps) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { feedInfo, switchFeed } = useFeed();
  const { pinnedPubkeySet } = usePinnedUsers();

  function choose(feedType: "following" | "pinned") {
    // The result isn't awaited, so the menu closes at once even if the switch takes a while.
    void switchFeed(feedType, { pubkey });
    close();
  }
  return (
    <>
      <SectionHeader title={t("Personal Feeds")} />
      <FeedOption
        isActive={feedInfo?.feedType === "following"}
        disabled={!pubkey}
        onClick={() => choose("following")}
      >
        <Users aria-hidden />
        {t("Following")}
      </FeedOption>
      <FeedOption
        isActive={feedInfo?.feedType === "pinned"}
        disabled={!pubkey || pinnedPubkeySet.size === 0}
        onClick={() => choose("pinned")}
      >
        <Star aria-hidden />
        {t("Special Follow")}
      </FeedOption>
    </>
  );
}

function RelayFeeds({ close }: FeedSwitcherMenuProps) {
  const t = useMessages();
  const { relaySets, favoriteRelays } = useFavoriteRelays();
  // A set without relays would be a feed with no source, so it isn't offered.
  const filledSets = relaySets.filter(({ relayUrls }) => relayUrls.length > 0);
  // With neither filled sets nor favourites the whole section goes, including its heading and the
  // link for editing.
  if (filledSets.length === 0 && favoriteRelays.length === 0) return null;
  const editLink = (
    <SecondaryPageLink to={toRelaySettings()} className="feed-menu-edit">
      <Pencil aria-hidden />
      {t("edit")}
    </SecondaryPageLink>
  );
  return (
    <>
      <SectionHeader title={t("Relay Feeds")} action={editLink} />
      <RelayChoice relaySets={filledSets} relays={favoriteRelays} close={close} />
    </>
  );
}

interface RelayChoiceProps extends FeedSwitcherMenuProps {
  relaySets: readonly RelaySet[];
  relays: readonly string[];
}

/**
 * Serves both the community list and the reader's own, and so takes its sets and relays as props
 * instead of reading them from a context.
 */
function RelayChoice({ relaySets, relays, close }: RelayChoiceProps) {
  const { feedInfo, switchFeed } = useFeed();
  // Type and id must both match, since sets are known by their id and single relays by their url.
  const isShown = (feedType: "relay" | "relays", id: string) =>
    feedInfo?.feedType === feedType && feedInfo.id === id;

  // Called only when the card reports true. Pressing the set that is already shown reports false,
  // so nothing is switched and the menu stays open. A single relay differs: pressing it again
  // switches and closes as before.
  function chooseSet(id: string) {
    void switchFeed("relays", { activeRelaySetId: id });
    close();
  }
  function chooseRelay(relay: string) {
    void switchFeed("relay", { relay });
    close();
  }
  return (
    <>
      {relaySets.map((set) => (
        <RelaySetCard
          key={set.id}
          relaySet={set}
          select={isShown("relays", set.id)}
          onSelectChange={(isChosen) => isChosen && chooseSet(set.id)}
        />
      ))}
      {relays.map((url) => (
        <FeedOption key={url} isActive={isShown("relay", url)} onClick={() => chooseRelay(url)}>
          <RelayIcon url={url} />
          <span className="feed-option-name">{simplifyUrl(url)}</span>
        </FeedOption>
      ))}
    </>
  );
}

interface FeedOptionProps {
  children: ReactNode;
  isActive: boolean;
  disabled?: boolean;
  onClick: () => void;
}

/**
 * `aria-current` is left out unless the option is active. A disabled button gets no clicks, so
 * `onClick` needn't check again whether the feed is available.
 */
export const FeedOption = ({ children, isActive, disabled = false, onClick }: FeedOptionProps) => (
  <button
    type="button"
    className="feed-option"
    aria-current={isActive || undefined}
    disabled={disabled}
    onClick={onClick}
  >
    {children}
  </button>
);
