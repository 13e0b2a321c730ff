/*
 * Lists the relays of one user, with badges for reading and writing. The page turns the given id
 * into a public key and refuses an invalid one; the list then fetches the relays for that key. The
 * profile is needed only for the title, so the list doesn't wait for it.
 */
import type { Ref } from "react";
import { RelayInfoCardSkeleton } from "../../feeds/relays/info/RelayInfoCard.tsx";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useFetchRelayList } from "../../providers/hooks/useFetchRelayList.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isValidPubkey, userIdToPubkey } from "../../services/events/userIds.ts";
import { Badge } from "../../ui/Badge.tsx";
import { StepwiseList } from "../../ui/lists/StepwiseList.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { NotFoundPage } from "../NotFoundPage.tsx";
import { RelayItem } from "./RelayItem.tsx";
import "../../ui/lists/listEnd.css";
import "./RelayItem.css";

interface UserRelaysPageProps {
  ref: Ref<PageHandle>;
  index: number;
  /** A public key, npub or nprofile. */
  id: string;
}

/** The relays where somebody reads and writes. */
export function UserRelaysPage({ id, ...props }: UserRelaysPageProps) {
  const t = useMessages();
  // Runs even for an id that turns out to be invalid, because a hook can't stand after the early
  // return.
  const { profile } = useFetchProfile(id);
  const pubkey = userIdToPubkey(id);
  if (!isValidPubkey(pubkey)) return <NotFoundPage {...props} />;
  // Until the profile has come, or if it never does, the title is the general one.
  const title = profile ? t("username's used relays", { username: profile.username }) : t("Relays");
  return (
    <SecondaryPageLayout {...props} title={title} displayScrollToTopButton>
      <UserRelayList pubkey={pubkey} />
    </SecondaryPageLayout>
  );
}

/**
 * Being a component of its own, it starts its lookup only after the page has found the key valid.
 */
function UserRelayList({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { relayList, isFetching, isSilent } = useFetchRelayList(pubkey);
  const relays = relayList.originalRelays;
  // Has to come before the check for an empty list, or the reader could be told that there are no
  // relays while they are still being fetched.
  if (isFetching) return <RelayInfoCardSkeleton />;
  if (relays.length === 0) {
    return (
      <p className="list-end">
        {t(isSilent ? "Try again later or check your connection" : "no relays found")}
      </p>
    );
  }
  // Each badge is left out only for the opposite scope: "read" gets Read alone, "write" gets Write
  // alone, and any other scope gets both.
  return (
    <div className="relay-items">
      <StepwiseList
        items={relays}
        getKey={({ url }) => url}
        row={({ url, scope }) => (
          <RelayItem url={url}>
            <div className="relay-scopes">
              {scope !== "write" && <Badge className="relay-scope-read">{t("Read")}</Badge>}
              {scope !== "read" && <Badge className="relay-scope-write">{t("Write")}</Badge>}
            </div>
          </RelayItem>
        )}
      />
    </div>
  );
}
