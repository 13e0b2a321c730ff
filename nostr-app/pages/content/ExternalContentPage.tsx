import { type Ref, useState } from "react";
import { NoteStats } from "../../notes/statsBar/NoteStats.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { usePageUrl } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { NotFoundPage } from "../NotFoundPage.tsx";
import { ExternalContentInteractions } from "../note/interactions/NoteInteractions.tsx";
import { ExternalContentView } from "./ExternalContentView.tsx";
import "./ExternalContentPage.css";

interface ExternalContentPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** What people of this network say about something outside it: a web page, a book, a film. */
export function ExternalContentPage(props: ExternalContentPageProps) {
  const t = useMessages();
  const url = usePageUrl();
  const [id] = useState(() => url.searchParams.get("id"));
  if (!id) return <NotFoundPage {...props} />;
  return (
    <SecondaryPageLayout {...props} title={t("External Content")} displayScrollToTopButton>
      <div className="external-content">
        <ExternalContentView content={id} mustLoadMedia />
        <NoteStats stuff={id} fetchIfNotExisting displayTopZapsAndLikes />
      </div>
      <ExternalContentInteractions externalContent={id} />
    </SecondaryPageLayout>
  );
}
