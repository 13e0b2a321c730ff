/*
 * Frames the view of one relay in two ways, as a primary page and as a secondary page. The primary
 * one always counts as reached by a link; the secondary one counts so only if it is the start
 * page. The view checks the address itself, so the primary page needs no check of its own.
 */
import { Server } from "lucide-react";
import type { Ref } from "react";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl, simplifyUrl } from "../../services/util/urlTests.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { useIsStartPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { NotFoundPage } from "../NotFoundPage.tsx";
import { RelayView } from "./RelayView.tsx";

interface PrimaryRelayPageProps {
  ref?: Ref<PageHandle> | undefined;
  /**
   * Without a URL the title stays empty and the view shows that nothing was found.
   */
  url?: string;
}

/** The relay that the client was opened with. */
export const PrimaryRelayPage = ({ ref, url = "" }: PrimaryRelayPageProps) => (
  <PrimaryPageLayout
    ref={ref}
    pageName="relay"
    icon={<Server aria-hidden />}
    title={url && simplifyUrl(normalizeUrl(url))}
    displayScrollToTopButton
  >
    <RelayView url={url} isByLink />
  </PrimaryPageLayout>
);

interface RelayPageProps {
  ref: Ref<PageHandle>;
  index: number;
  url: string;
}

/** A relay that something on another page led to. */
export function RelayPage({ url, ...props }: RelayPageProps) {
  // Called before the early return below, since hooks must run in the same order on every drawing.
  const isByLink = useIsStartPage();
  // Only the check uses the normalized form here. The view gets the address as it came and
  // normalizes it itself.
  if (!isWebsocketUrl(normalizeUrl(url))) return <NotFoundPage {...props} />;
  return (
    <SecondaryPageLayout {...props} title={simplifyUrl(url)} displayScrollToTopButton>
      <RelayView url={url} isByLink={isByLink} />
    </SecondaryPageLayout>
  );
}
