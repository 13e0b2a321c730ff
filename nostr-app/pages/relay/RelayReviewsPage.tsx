/*
 * Lists the reviews of one relay, found by the relay's address in their "d" tag. The address is
 * normalized once, and that form serves for the check, for the filter and as one of the relays to
 * ask. An address that isn't a websocket URL leads to the page for things not found.
 */
import { type Ref, useMemo } from "react";
import { NoteList } from "../../feeds/list/NoteList.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl, simplifyUrl } from "../../services/util/urlTests.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { NotFoundPage } from "../NotFoundPage.tsx";

/**
 * Stands outside the component so that the list gets the same array on every drawing.
 */
const REVIEW_KINDS = [AdditionalKind.RELAY_REVIEW];

interface RelayReviewsPageProps {
  ref: Ref<PageHandle>;
  index: number;
  url: string;
}

/** All that people have written about one relay. */
export function RelayReviewsPage({ url, ...props }: RelayReviewsPageProps) {
  const t = useMessages();
  const relayUrl = normalizeUrl(url);
  // Asks the reviewed relay as well as the default ones. The memo keeps the array the same until
  // the address changes, and it runs before the early return because it is a hook.
  const subRequests = useMemo(
    () => [{ urls: [relayUrl, ...getDefaultRelayUrls()], filter: { "#d": [relayUrl] } }],
    [relayUrl],
  );
  if (!isWebsocketUrl(relayUrl)) return <NotFoundPage {...props} />;
  return (
    <SecondaryPageLayout
      {...props}
      title={t("Reviews for {{relay}}", { relay: simplifyUrl(url) })}
      displayScrollToTopButton
    >
      <NoteList subRequests={subRequests} showKinds={REVIEW_KINDS} hideSpam />
    </SecondaryPageLayout>
  );
}
