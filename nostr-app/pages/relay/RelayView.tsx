/*
 * Shows a relay's description, a search field if the relay supports search, and a feed of its
 * notes. The outer component normalizes and checks the address, and the inner one holds the state
 * for one valid relay. Typed text becomes the search after a pause, and the search becomes part of
 * the feed's request.
 */
import { useEffect, useMemo, useState } from "react";
import { RelayInfo } from "../../feeds/relays/info/RelayInfo.tsx";
import { NormalFeed } from "../../feeds/tabs/NormalFeed.tsx";
import { useFetchRelayInfo } from "../../providers/hooks/useFetchRelayInfo.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useRelaysInView } from "../../providers/hooks/useRelaysInView.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl } from "../../services/util/urlTests.ts";
import { SearchInput } from "../../ui/controls/SearchInput.tsx";
import { NotFound } from "../../ui/NotFound.tsx";
import "./RelayView.css";

const SEARCH_DELAY_MS = 1000;
const SEARCH_NIP = 50;

interface RelayViewProps {
  url?: string | undefined;
  /** A link from outside has led here. */
  isByLink?: boolean;
}

/** One relay: what it is, what people think of it, and its notes. */
export function RelayView({ url = "", isByLink = false }: RelayViewProps) {
  const relayUrl = url && normalizeUrl(url);
  // The key starts the inner component afresh for another address, so text typed for one relay
  // isn't sent to the next.
  return isWebsocketUrl(relayUrl) ? (
    <Relay key={relayUrl} url={relayUrl} isByLink={isByLink} />
  ) : (
    <NotFound />
  );
}

function Relay({ url, isByLink }: { url: string; isByLink: boolean }) {
  const t = useMessages();
  const { relayInfo } = useFetchRelayInfo(url);
  const [text, setText] = useState("");
  const [search, setSearch] = useState("");
  // Serves as the key of the feed: each admission raises it, which throws the old feed away and
  // builds a new one.
  const [admissionCount, setAdmissionCount] = useState(0);

  useRelaysInView([url], isByLink);
  // Every change of the text cancels the timer before it. The search follows only after a second
  // without typing, so quick typing of five letters leads to one search.
  useEffect(() => {
    const timer = setTimeout(() => setSearch(text), SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [text]);

  // Without a search the filter is empty instead of holding an empty search. Typing alone doesn't
  // make a new request, as only `search` and not `text` is watched.
  const subRequests = useMemo(() => [{ urls: [url], filter: search ? { search } : {} }], [url, search]);
  return (
    <>
      <RelayInfo url={url} onAdmission={() => setAdmissionCount((count) => count + 1)} />
      {relayInfo?.supported_nips.includes(SEARCH_NIP) && (
        <SearchInput className="relay-search" value={text} onChange={setText} placeholder={t("Search")} />
      )}
      {/* Begins anew with the notes that only members get. */}
      <NormalFeed
        key={admissionCount}
        feedId={`relay-${url}`}
        subRequests={subRequests}
        showRelayCloseReason
      />
    </>
  );
}
