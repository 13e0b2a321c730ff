import type { ReactNode } from "react";
import { RelayInfoCard, RelayInfoCardSkeleton } from "../../feeds/relays/info/RelayInfoCard.tsx";
import { ClickableCard } from "../../notes/inline/ClickableCard.tsx";
import { useFetchRelayInfo } from "../../providers/hooks/useFetchRelayInfo.ts";
import { toRelay } from "../../services/links.ts";
import { createRelayInfoRecord } from "../../services/relays/relayDocument.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import "./RelayItem.css";

interface RelayItemProps {
  url: string;
  /** People who have it among their favourites. */
  users?: string[];
  /** Stands below what the relay says about itself. */
  children?: ReactNode;
}

/** A relay in a list. A press opens its page. */
export function RelayItem({ url, users, children }: RelayItemProps) {
  const { push } = useSecondaryPage();
  const { relayInfo, isFetching } = useFetchRelayInfo(url);
  return (
    <ClickableCard
      className="relay-item"
      onClick={(event) => {
        event.stopPropagation();
        push(toRelay(url));
      }}
    >
      {isFetching ? (
        <RelayInfoCardSkeleton />
      ) : (
        // One that keeps silent still has its address.
        <RelayInfoCard relayInfo={relayInfo ?? createRelayInfoRecord(url)} {...(users && { users })} />
      )}
      {children}
    </ClickableCard>
  );
}
