/*
 * The parameters s and d of the page address choose what is listed. A text is handed to the
 * profile search, which does its own work; a domain is resolved to public keys here, passing from
 * skeleton to list or to a line that names the address asked.
 */
import { type Ref, useState } from "react";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { fetchPubkeysFromDomain, getWellKnownNip05Url } from "../../services/nip05.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { usePageUrl } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { ProfileSearchResults } from "../search/ProfileSearchResults.tsx";
import { DomainTitle } from "./DomainTitle.tsx";
import { PeopleSkeleton } from "./PeopleSkeleton.tsx";
import { PubkeyList } from "./PubkeyList.tsx";
import "../../ui/lists/listEnd.css";

interface ProfileListPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** The people that an address asks for: those found for a text, or those whom a domain names. */
export function ProfileListPage(props: ProfileListPageProps) {
  const t = useMessages();
  const url = usePageUrl();
  // Taken once at mount, so a mounted page keeps its question even if the address changes.
  const [{ search, domain }] = useState(() => ({
    search: url.searchParams.get("s"),
    domain: url.searchParams.get("d"),
  }));
  // The text wins when both are given, in the title as in the body: s=ann&d=a.example searches for
  // ann. An empty s counts as absent and lets the domain through.
  const title = search ? `${t("Search")}: ${search}` : domain && <DomainTitle domain={domain} />;
  return (
    <SecondaryPageLayout {...props} title={title} displayScrollToTopButton>
      {search ? <ProfileSearchResults search={search} /> : domain && <DomainPubkeyList domain={domain} />}
    </SecondaryPageLayout>
  );
}

function DomainPubkeyList({ domain }: { domain: string }) {
  const t = useMessages();
  const { value: pubkeys } = useLookup(domain, fetchPubkeysFromDomain, (found) => found.length > 0);
  // Undefined means no answer yet, an empty array means an answer without people; only the latter
  // may reach the message at the end.
  if (!pubkeys) return <PeopleSkeleton />;
  if (pubkeys.length > 0) return <PubkeyList pubkeys={pubkeys} />;
  return (
    <p className="list-end">{t("No pubkeys found from {url}", { url: getWellKnownNip05Url(domain) })}</p>
  );
}
