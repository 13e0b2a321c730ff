/*
 * Shows a profile's notes in tabs and decides when the requests behind the list may change under
 * the reader. They are built twice, first with a time limit and then without. The second set takes
 * over as soon as it is ready, unless somebody is reading further down; then it waits for a
 * refresh, which calls `takeLatest`. Whether somebody reads is asked through a callback at that
 * very moment, from refs that the note list fills.
 */
import { useMemo, useRef, useState } from "react";
import { NoteList } from "../../feeds/list/NoteList.tsx";
import type { FeedListHandle } from "../../feeds/list/useFeedHandle.ts";
import { FeedTabs, useChosenTab } from "../../feeds/tabs/FeedTabs.tsx";
import { KindFilter } from "../../feeds/tabs/KindFilter.tsx";
import { listShownTabs } from "../../feeds/tabs/listShownTabs.ts";
import { useKindFilter } from "../../feeds/tabs/useKindFilter.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { READING_TIME_LIMIT_MS } from "../../services/client/lookups/bigRelayEvents.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { clientService } from "../../services/singletons.ts";
import { isMobile } from "../../services/util/device.ts";
import { RefreshButton } from "../../ui/navigation/RefreshButton.tsx";
import { getPinnedNoteCodes } from "./pinnedNoteCodes.ts";
import { createProfileRequests } from "./profileRequests.ts";

/**
 * One object for the whole module, because the feed recognises the chosen tab by identity.
 */
const youFeedTab: FeedTab = { id: "you", builtin: "you", label: "YouTabName" };
/**
 * Constants keep the same identity over renders, where a fresh empty array would look like a
 * change to whatever compares it.
 */
const NO_REQUESTS: SubRequest[] = [];
const NO_CODES: string[] = [];

interface ProfileFeedProps {
  pubkey: string;
  /** Only notes with this text. */
  search?: string;
}

/** Somebody's notes under the reader's own tabs, and what the two have written to each other. */
export function ProfileFeed({ pubkey, search = "" }: ProfileFeedProps) {
  const { pubkey: ownPubkey } = useNostr();
  const { feedTabs } = useUserPreferences();
  const { getShowKinds } = useKindFilter();
  const list = useRef<FeedListHandle>(null);
  const isOwn = pubkey === ownPubkey;
  const shownTabs = listShownTabs(feedTabs, true);
  // The extra tab needs two different people: a reader with a key, and a profile that isn't his
  // own.
  const tabs = ownPubkey && !isOwn ? [...shownTabs, youFeedTab] : shownTabs;
  const { tab, chooseTab } = useChosenTab(tabs);

  const isBetweenUs = tab === youFeedTab;
  // A ref, since the count is needed just when late requests arrive and a change to it need not
  // render the feed again.
  const noteCount = useRef(0);
  // Reading means that notes are there and the top is out of view. Without a mounted list the
  // optional call gives undefined, which is not false, so new requests are then taken at once.
  const { subRequests, takeLatest } = useProfileRequests(
    pubkey,
    isBetweenUs ? ownPubkey : null,
    search,
    () => noteCount.current > 0 && list.current?.isTopInView() === false,
  );
  const pinnedNoteCodes = usePinnedNoteCodes(pubkey);
  // Pinned notes would ignore the selection in the tab between two people, in a tab with its own
  // kinds and in a search.
  const hasPinnedNotes = !isBetweenUs && !tab?.kinds && !search;

  const feedId = `profile-${pubkey}`;
  const feedKinds = getShowKinds(feedId);
  // A tab with its own kinds overrides the filter below, so the filter isn't offered there.
  const options = (
    <>
      {!isMobile() && <RefreshButton onClick={() => list.current?.refresh()} />}
      {!tab?.kinds && (
        <KindFilter
          feedId={feedId}
          showKinds={feedKinds}
          onShowKindsChange={() => list.current?.scrollToTop()}
        />
      )}
    </>
  );
  return (
    <>
      <FeedTabs tabs={tabs} tab={tab} onTabChange={chooseTab} options={options} />
      <NoteList
        ref={list}
        subRequests={subRequests}
        showKinds={tab?.kinds ?? feedKinds}
        hideReplies={tab?.hideReplies ?? false}
        filterMutedNotes={false}
        showNewNotesDirectly={isOwn}
        pinnedEventIds={hasPinnedNotes ? pinnedNoteCodes : NO_CODES}
        onFilteredCountChange={(count) => {
          noteCount.current = count;
        }}
        onRefresh={takeLatest}
      />
    </>
  );
}

/** Where to ask; nowhere until that is known. Another list would throw whoever reads back to its top. */
export function useProfileRequests(
  pubkey: string,
  partnerPubkey: string | null,
  search: string,
  isReading: () => boolean,
) {
  // Memoised so that the lookups get a new question only when one of its parts changes. A partner
  // makes the search text drop out.
  const question = useMemo(
    () => ({ pubkey, partnerPubkey: partnerPubkey ?? undefined, search: partnerPubkey ? "" : search }),
    [pubkey, partnerPubkey, search],
  );
  // Hides the finished requests without losing them: they stay in `complete.value` while this is
  // true.
  const [isHeldBack, setIsHeldBack] = useState(false);
  const early = useLookup(question, (asked) => createProfileRequests(asked, READING_TIME_LIMIT_MS));
  // On a slow line the relay list comes later, and names the relays that have the notes.
  const complete = useLookup(question, async (asked, signal) => {
    const requests = await createProfileRequests(asked);
    // Decided before the requests are returned, so they can't replace the list for a moment first.
    // A lookup that was given up must not change the flag for the question that followed it.
    if (!signal.aborted) setIsHeldBack(isReading());
    return requests;
  });
  const latest = isHeldBack ? undefined : complete.value;
  return {
    subRequests: latest ?? early.value ?? NO_REQUESTS,
    // Before the complete requests have come this changes nothing; their arrival sets the flag
    // afresh.
    takeLatest: () => setIsHeldBack(false),
  };
}

function usePinnedNoteCodes(pubkey: string): string[] {
  const { pubkey: ownPubkey, pinListEvent } = useNostr();
  const isOwn = pubkey === ownPubkey;
  // The own pin list is already in the provider, so no key is given to look up, but the hook still
  // has to be called.
  const { value } = useLookup(isOwn ? undefined : pubkey, clientService.fetchPinListEvent);
  const pinList = isOwn ? pinListEvent : (value ?? null);
  return useMemo(() => getPinnedNoteCodes(pinList, pubkey), [pinList, pubkey]);
}
