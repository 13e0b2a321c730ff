/*
 * The page address is read into a query, which decides between two pages. A hashtag or a search
 * already carries its relay requests and goes straight to the feed. A domain first has to be
 * resolved to public keys and these to requests, which DomainNotesPage does in two lookups, the
 * second waiting for the first.
 */
import { UsersRound } from "lucide-react";
import { type Ref, useMemo, useState } from "react";
import { NormalFeed } from "../../feeds/tabs/NormalFeed.tsx";
import { getIntlLanguage } from "../../i18n/intlLanguage.ts";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { toProfileList } from "../../services/links.ts";
import { fetchPubkeysFromDomain, getWellKnownNip05Url } from "../../services/nip05.ts";
import { clientService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { usePageUrl, useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { DomainTitle } from "./DomainTitle.tsx";
import { type NoteQuery, readNoteQuery } from "./noteQuery.ts";
import "../../ui/lists/listEnd.css";
import "./lists.css";

interface NoteQueryPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** The notes that an address asks for: of a hashtag, of a search, or of everybody whom a domain names. */
export function NoteQueryPage(props: NoteQueryPageProps) {
  const t = useMessages();
  const url = usePageUrl();
  // Read only at mount, so the requests inside the query keep their identity over later renders,
  // and a later change of the address does not alter a mounted page.
  const [query] = useState(() => readNoteQuery(url.searchParams));
  if (query?.type === "domain") return <DomainNotesPage {...props} domain={query.value} />;
  return (
    <SecondaryPageLayout {...props} title={query && getTitle(query, t)} displayScrollToTopButton>
      {query && <NormalFeed feedId={query.type} subRequests={query.subRequests} disable24hMode />}
    </SecondaryPageLayout>
  );
}

/**
 * The hashtag nostr gives "# nostr"; a search for cats gives the translated word for search, then
 * ": cats".
 */
const getTitle = ({ type, value }: NoteQuery, t: (key: string) => string) =>
  type === "hashtag" ? `# ${value}` : `${t("Search")}: ${value}`;

/**
 * Shared by all renders, so that the feed is not handed a new empty array each time while the
 * lookup has no value.
 */
const NO_REQUESTS: SubRequest[] = [];

function DomainNotesPage({ domain, ...props }: NoteQueryPageProps & { domain: string }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { pubkey } = useNostr();
  const { value: pubkeys } = useLookup(domain, fetchPubkeysFromDomain, (found) => found.length > 0);
  // Undefined while the keys are unknown and also when the domain names nobody, so the feed below
  // is mounted only with at least one key. The memo keeps the question the same object until the
  // keys or the account change.
  const question = useMemo(
    () => (pubkeys && pubkeys.length > 0 ? { pubkeys, pubkey } : undefined),
    [pubkeys, pubkey],
  );
  const { value: subRequests = NO_REQUESTS } = useLookup(question, (asked) =>
    clientService.generateSubRequestsForPubkeys(asked.pubkeys, asked.pubkey ?? undefined),
  );

  // Compared with zero instead of using the length itself, because React would draw a bare 0 in
  // the controls, whereas false and undefined draw nothing.
  const count = pubkeys && pubkeys.length > 0 && (
    <Button
      variant="ghost"
      className="domain-count"
      aria-label={t("n users", { count: pubkeys.length })}
      onClick={() => push(toProfileList({ domain }))}
    >
      {pubkeys.length.toLocaleString(getIntlLanguage())}
      <UsersRound aria-hidden />
    </Button>
  );
  return (
    <SecondaryPageLayout
      {...props}
      title={<DomainTitle domain={domain} />}
      controls={count}
      displayScrollToTopButton
    >
      {pubkeys === undefined && <NoteCardSkeleton />}
      {pubkeys?.length === 0 && (
        <p className="list-end">{t("No pubkeys found from {url}", { url: getWellKnownNip05Url(domain) })}</p>
      )}
      {question && <NormalFeed feedId={`domain-${domain}`} subRequests={subRequests} />}
    </SecondaryPageLayout>
  );
}
