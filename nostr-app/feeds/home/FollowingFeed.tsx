import { Users } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { Contacts } from "nostr-tools/kinds";
import { type ReactNode, useEffect, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { RELAY_LIST_FRESH_FOR_MS } from "../../services/client/lookups/bigRelayEvents.ts";
import type { OpeningFeed } from "../../services/client/openingFeed.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import { isReplyNoteEvent } from "../../services/events/references.ts";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import { clientService, openingFeed } from "../../services/singletons.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { announceFirstNotes } from "../../services/util/firstNotes.ts";
import { listenMinutes } from "../../services/util/minutes.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { usePageActive } from "../../ui/navigation/PageActiveContext.ts";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { useFeedTimeline } from "../list/useFeedTimeline.ts";
import { useNoteRules } from "../list/useNoteRules.ts";
import { useIsMuteListKnown } from "../notifications/service/useIsMuteListKnown.ts";
import { NormalFeed } from "../tabs/NormalFeed.tsx";
import { useKindFilter } from "../tabs/useKindFilter.ts";
import { FeedUnreached } from "./FeedUnreached.tsx";
import { useFeedRequests } from "./useFeedRequests.ts";
import "./Welcome.css";

/** Then the relays are asked anew, whichever answer comes first. */
const OPENING_TIME_LIMIT_MS = 500;

/** Some signers ask their user first before they open the private part of the list. */
const MUTE_LIST_PATIENCE_MS = 1000;

interface Followings {
  followings: string[];
  /** False when a relay that has not answered may have the list. */
  isSure: boolean;
}

/** Fails when no relay says whether there is a list: then nobody knows whom the user follows. */
async function fetchFollowings(pubkey: string): Promise<Followings> {
  const followings = await clientService.fetchFollowings(pubkey);
  if (followings.length > 0) return { followings, isSure: true };
  const { event, isSure } = await clientService.findOwnEvent({ pubkey, kind: Contacts });
  return { followings: getPubkeysFromPTags(event?.tags ?? []), isSure };
}

interface FollowingRequests extends Pick<Followings, "isSure"> {
  subRequests: SubRequest[];
  isFollowingNobody: boolean;
  /** Known before anybody is asked. */
  firstNotes?: NostrEvent[];
}

const toFollowingRequests = (opening: OpeningFeed | undefined): FollowingRequests | undefined =>
  opening && {
    subRequests: opening.subRequests,
    isFollowingNobody: false,
    isSure: true,
    firstNotes: opening.notes,
  };

async function findRequests(pubkey: string, list: NostrEvent | null): Promise<FollowingRequests> {
  // The account mostly has its list before the relays are asked for it. After a switch it may still be the former one's.
  const known = list?.pubkey === pubkey ? getPubkeysFromPTags(list.tags) : [];
  const { followings, isSure } =
    known.length > 0 ? { followings: known, isSure: true } : await fetchFollowings(pubkey);
  const subRequests = await clientService.generateSubRequestsForPubkeys([pubkey, ...followings], pubkey);
  return { subRequests, isFollowingNobody: followings.length === 0, isSure };
}

/** Who moves to other relays is read there from the next refresh on. Returns what ends the looking for moves. */
function followMoves(subRequests: SubRequest[]): () => void {
  const authors = [...new Set(subRequests.flatMap(({ filter }) => filter.authors ?? []))];
  let askedAt = Date.now();
  return listenMinutes(() => {
    // Thousands of lists an hour would cost somebody's data who doesn't look.
    if (document.hidden || Math.abs(Date.now() - askedAt) < RELAY_LIST_FRESH_FOR_MS) return;
    askedAt = Date.now();
    fireAndForget(() => clientService.fetchRelayLists(authors));
  });
}

/** Where to ask for the notes of the people whom the user follows. */
export function useFollowingRequests() {
  const { pubkey, followListEvent } = useNostr();
  const ownList = followListEvent?.pubkey === pubkey ? followListEvent : null;
  const [version, setVersion] = useState({ list: ownList, isRefresh: false });
  const [first] = useState(() => toFollowingRequests(openingFeed.get(pubkey)));
  const { found, isLate, retry } = useFeedRequests<FollowingRequests>({
    owner: pubkey,
    version,
    first,
    async load(owner) {
      const find = () => findRequests(owner, version.list);
      if (version.isRefresh) return find();
      const opening = openingFeed.find(owner).then(toFollowingRequests);
      const first = await withTimeLimit(opening, OPENING_TIME_LIMIT_MS).catch(() => undefined);
      if (first) return first;
      const finding = find();
      return Promise.race([finding, opening.then((late) => late ?? finding)]);
    },
  });
  const subRequests = found?.subRequests;
  useEffect(() => subRequests && followMoves(subRequests), [subRequests]);
  const isActive = usePageActive();
  /** From when the user follows nobody until there are notes to look at, and the page is on view. */
  const [isNewcomer, setIsNewcomer] = useState(false);
  const isBeginning = found?.isFollowingNobody ?? isNewcomer;
  if (isNewcomer !== isBeginning && (isActive || isBeginning)) setIsNewcomer(isBeginning);
  // Whoever is followed later comes in with the next refresh, but all whom a newcomer has found at once.
  const isWaiting = !found || isNewcomer;
  if (isWaiting && ownList && version.list !== ownList) setVersion({ list: ownList, isRefresh: false });
  return { found, isLate, retry, refresh: () => setVersion({ list: null, isRefresh: true }) };
}

/** Whether notes may show: from when it is known whom the user has muted, until another account comes. */
function useMayShowNotes(): boolean {
  const { pubkey } = useNostr();
  const isMuteListKnown = useIsMuteListKnown(MUTE_LIST_PATIENCE_MS);
  const [reader, setReader] = useState<string | null>(null);
  if (isMuteListKnown && reader !== pubkey) setReader(pubkey);
  return isMuteListKnown || reader === pubkey;
}

/** What the people write whom the user follows. */
export function FollowingFeed() {
  const { pubkey } = useNostr();
  const { found, isLate, retry, refresh } = useFollowingRequests();
  const shown = useMayShowNotes() ? found : undefined;
  if (isLate) return <FeedUnreached onRetry={retry} />;
  const feed = (
    <NormalFeed
      feedId={FeedTrustScoreFilterId.FOLLOWING}
      subRequests={shown?.subRequests ?? []}
      firstNotes={shown?.firstNotes}
      isPubkeyFeed
      onRefresh={refresh}
    />
  );
  if (!found?.isFollowingNobody) return feed;
  return (
    <UntilFirstNote key={pubkey} subRequests={found.subRequests} feed={feed}>
      {found.isSure ? <FollowingWelcome /> : <PerhapsNobody onRetry={retry} />}
    </UntilFirstNote>
  );
}

const FIRST_NOTES = { limit: 10 };

interface UntilFirstNoteProps {
  /** They ask for the user's own notes only. */
  subRequests: SubRequest[];
  feed: ReactNode;
  children: ReactNode;
}

/** Shows its children until the user has written something that the feed can show. */
function UntilFirstNote({ subRequests, feed, children }: UntilFirstNoteProps) {
  const { getShowKinds } = useKindFilter();
  const showKinds = getShowKinds(FeedTrustScoreFilterId.FOLLOWING);
  const { isHidden } = useNoteRules({});
  const { state } = useFeedTimeline(
    { subRequests, showKinds, ...FIRST_NOTES, storedFilter: FIRST_NOTES },
    { chooseDirect: (arrivals) => arrivals },
  );
  const isWritten = [...state.events, ...state.storedEvents].some(
    (event) => !isHidden(event) && !isReplyNoteEvent(event),
  );
  return isWritten ? feed : children;
}

/** One of the account's relays is silent and may have its list. Some never come back: there must be a way on. */
function PerhapsNobody({ onRetry }: { onRetry: () => void }) {
  const t = useMessages();
  const { navigate } = usePrimaryPage();
  return (
    <div className="welcome" role="alert">
      <p>{t("Try again later or check your connection")}</p>
      <div className="welcome-actions">
        <Button onClick={onRetry}>{t("Try again")}</Button>
        <Button variant="secondary" onClick={() => navigate("search")}>
          {t("Explore")}
        </Button>
      </div>
    </div>
  );
}

function FollowingWelcome() {
  const t = useMessages();
  const { navigate } = usePrimaryPage();
  useEffect(announceFirstNotes, []);
  return (
    <div className="welcome">
      <Users className="welcome-icon" aria-hidden />
      <h2>{t("Welcome to Corvane!")}</h2>
      <p>
        {t(
          "Your feed is empty because you are not following anyone yet. Start by exploring interesting content and following users you like!",
        )}
      </p>
      <div className="welcome-actions">
        <Button size="lg" onClick={() => navigate("search")}>
          {t("Explore")}
        </Button>
        <Button size="lg" variant="secondary" onClick={() => navigate("search")}>
          {t("Search Users")}
        </Button>
      </div>
    </div>
  );
}
