/*
 * The rows come from useMutedAtFirst, a list taken once, and not from the live mute list, so
 * unmuting changes a row's buttons but not the rows. The list is keyed by account, so that a
 * switch of accounts mounts it anew.
 */
import type { Ref } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { StepwiseList } from "../../ui/lists/StepwiseList.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { PeopleSkeleton } from "../lists/PeopleSkeleton.tsx";
import { NotFoundPage } from "../NotFoundPage.tsx";
import { MuteListItem } from "./MuteListItem.tsx";
import { useMutedAtFirst } from "./useMutedAtFirst.ts";
import "../../ui/lists/listEnd.css";
import "./mutes.css";

interface MuteListPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

const NOBODY: string[] = [];

/** Whom the user has muted. Who is no longer muted keeps the row, so that a slip of the finger is soon mended. */
export function MuteListPage(props: MuteListPageProps) {
  const t = useMessages();
  const { pubkey, profile, isInitialized, muteListEvent, areOwnRelaysSilent } = useNostr();
  const found = useMutedAtFirst();
  // Before initialization a missing key may only mean that the account is not known yet, so the
  // not-found page waits for isInitialized.
  if (!pubkey && isInitialized) return <NotFoundPage {...props} />;
  const title = profile ? t("username's muted", { username: profile.username }) : t("Muted");
  const isSilent = !muteListEvent && areOwnRelaysSilent;
  // A list that was found wins over silence. Without one, silent relays give an empty list, and
  // anything else stays undefined and keeps the skeleton.
  const pubkeys = found ?? (isSilent ? NOBODY : undefined);
  // Used only when there are no rows: it tells an unreachable list from one that is really empty.
  const nobody = isSilent ? t("Try again later or check your connection") : t("n users", { count: 0 });
  return (
    <SecondaryPageLayout {...props} title={title} displayScrollToTopButton>
      {pubkeys ? (
        <StepwiseList
          key={pubkey}
          items={pubkeys}
          getKey={(muted) => muted}
          row={(muted) => <MuteListItem pubkey={muted} />}
          end={pubkeys.length === 0 && <p className="list-end">{nobody}</p>}
        />
      ) : (
        <PeopleSkeleton />
      )}
    </SecondaryPageLayout>
  );
}
