/*
 * The id is turned into a public key, and two lookups then run side by side: the profile gives the
 * title, the followings give the body. Until the profile arrives the title is the plain
 * "Following", so neither waits for the other.
 */
import type { Ref } from "react";
import { useFetchFollowings } from "../../providers/hooks/useFetchFollowings.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isValidPubkey, userIdToPubkey } from "../../services/events/userIds.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { PeopleSkeleton } from "./PeopleSkeleton.tsx";
import { PubkeyList } from "./PubkeyList.tsx";

interface FollowingListPageProps {
  ref: Ref<PageHandle>;
  index: number;
  /** A public key, npub or nprofile. */
  id: string;
}

/** The people whom somebody follows. */
export function FollowingListPage({ id, ...props }: FollowingListPageProps) {
  const t = useMessages();
  // The result is checked before use: without a valid key the followings lookup gets undefined,
  // and the skeleton is skipped too, so a malformed id does not leave the page waiting for people
  // who cannot come.
  const pubkey = userIdToPubkey(id);
  const { profile } = useFetchProfile(id);
  const { followings, isFetching, isSilent } = useFetchFollowings(isValidPubkey(pubkey) ? pubkey : undefined);
  const title = profile ? t("username's following", { username: profile.username }) : t("Following");
  return (
    <SecondaryPageLayout {...props} title={title} displayScrollToTopButton>
      {isFetching && isValidPubkey(pubkey) ? (
        <PeopleSkeleton />
      ) : isSilent ? (
        <p className="list-end">{t("Try again later or check your connection")}</p>
      ) : (
        <PubkeyList pubkeys={followings} />
      )}
    </SecondaryPageLayout>
  );
}
