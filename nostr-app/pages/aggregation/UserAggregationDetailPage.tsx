import { type Ref, useEffect, useState } from "react";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { userAggregationService } from "../../feeds/aggregation/userAggregationService.ts";
import { NoteRow } from "../../feeds/list/NoteRow.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isValidPubkey, userIdToPubkey } from "../../services/events/userIds.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { ProfileView } from "../profile/ProfileView.tsx";
import "./UserAggregationDetailPage.css";

interface UserAggregationDetailPageProps {
  ref: Ref<PageHandle>;
  index: number;
  feedId: string;
  npub: string;
}

const NOBODY: string[] = [];

/** All that somebody has posted in a feed since yesterday. */
export function UserAggregationDetailPage({ feedId, npub, ...props }: UserAggregationDetailPageProps) {
  const t = useMessages();
  const pubkey = userIdToPubkey(npub);
  const events = useAggregation(feedId, pubkey);
  if (!isValidPubkey(pubkey)) {
    return (
      <SecondaryPageLayout {...props} title={t("User Posts")}>
        <p className="aggregation-end">{t("Invalid user")}</p>
      </SecondaryPageLayout>
    );
  }
  return (
    <SecondaryPageLayout {...props} title={<SimpleUsername userId={pubkey} />} displayScrollToTopButton>
      {events.length > 0 ? (
        <>
          {events.map((event) => (
            <NoteRow key={event.id} event={event} reposters={NOBODY} filterMutedNotes={false} />
          ))}
          <p className="aggregation-end">{t("no more notes")}</p>
        </>
      ) : (
        // Only the feed knows them, and it may have gone: after a reload, or in another tab.
        <ProfileView id={pubkey} />
      )}
    </SecondaryPageLayout>
  );
}

/** What was found stays when the feed has gone. */
function useAggregation(feedId: string, pubkey: string) {
  const [events, setEvents] = useState(() => userAggregationService.getAggregation(feedId, pubkey));
  useEffect(() => {
    const lookAgain = () => setEvents(userAggregationService.getAggregation(feedId, pubkey));
    return userAggregationService.subscribeAggregationChange(feedId, pubkey, lookAgain);
  }, [feedId, pubkey]);
  return events;
}
