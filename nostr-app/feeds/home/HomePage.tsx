/*
 * Shows the notes of the home feed within a primary page. `useHomeRequests` says where to ask; as
 * long as it gives nothing, a skeleton stands in for the list. An empty array of requests is not
 * nothing and does draw the list. The kinds are read from the settings at each render.
 */
import type { Ref } from "react";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { localStorageService } from "../../services/settings/localStorageService.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { NoteList } from "../list/NoteList.tsx";
import { useHomeRequests } from "./useHomeRequests.ts";

/** What the people and relays of the chosen feed write. */
export function HomePage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const t = useMessages();
  const subRequests = useHomeRequests();
  return (
    <PrimaryPageLayout ref={ref} pageName="home" title={t("Home")} displayScrollToTopButton>
      {subRequests ? (
        <NoteList subRequests={subRequests} showKinds={localStorageService.getShowKinds()} />
      ) : (
        <NoteCardSkeleton />
      )}
    </PrimaryPageLayout>
  );
}
