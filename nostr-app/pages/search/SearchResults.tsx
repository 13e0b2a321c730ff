import { useMemo } from "react";
import { NoteList } from "../../feeds/list/NoteList.tsx";
import { NormalFeed } from "../../feeds/tabs/NormalFeed.tsx";
import { useRelaysInView } from "../../providers/hooks/useRelaysInView.ts";
import { DEFAULT_SHOW_KINDS } from "../../services/constants/kinds.ts";
import { TRENDING_RELAY_URLS } from "../../services/constants/urls.ts";
import { ProfileView } from "../profile/ProfileView.tsx";
import { RelayView } from "../relay/RelayView.tsx";
import { createNoteRequest, type NoteRequest } from "./noteRequest.ts";
import { ProfileSearchResults } from "./ProfileSearchResults.tsx";
import { RecommendedUsers } from "./RecommendedUsers.tsx";
import type { SearchQuery } from "./searchSuggestions.ts";

interface SearchResultsProps {
  searchParams: SearchQuery | null;
  /** A link from outside has brought the search. */
  isByLink?: boolean;
}

/** What was found; without a search, something to discover. */
export function SearchResults({ searchParams, isByLink = false }: SearchResultsProps) {
  const request = useMemo(() => searchParams && createNoteRequest(searchParams), [searchParams]);
  useRelaysInView(searchParams?.request?.urls ?? [], isByLink);
  if (!searchParams) return <DiscoverView />;
  const { type, search } = searchParams;
  if (type === "profile") return <ProfileView key={search} id={search} />;
  if (type === "profiles") return <ProfileSearchResults search={search} />;
  if (type === "relay") return <RelayView url={search} isByLink={isByLink} />;
  return request ? <NoteResults {...request} /> : <DiscoverView />;
}

function NoteResults({ feedId, subRequest }: NoteRequest) {
  const subRequests = useMemo(() => [subRequest], [subRequest]);
  return <NormalFeed feedId={feedId} subRequests={subRequests} showRelayCloseReason />;
}

const SHOW_KINDS = [...DEFAULT_SHOW_KINDS];
const TRENDING = [{ urls: [...TRENDING_RELAY_URLS], filter: {} }];

/** People and notes for somebody who looks for nothing in particular. */
export const DiscoverView = () => (
  <>
    <RecommendedUsers />
    <NoteList subRequests={TRENDING} showKinds={SHOW_KINDS} showRelayCloseReason />
  </>
);
