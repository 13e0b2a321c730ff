/*
 * Both pages frame the same BookmarkList and differ only in the layout: the primary one carries a
 * page name and an icon, the secondary one gets ref and index from the spread props. The list is
 * given no props by either, so it must find its own data, and a change to it shows in both places.
 */
import { Bookmark } from "lucide-react";
import type { Ref } from "react";
import { BookmarkList } from "../../notes/cards/BookmarkList.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";

/** What the user has kept for later, from the sidebar. */
export function PrimaryBookmarkPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const t = useMessages();
  return (
    <PrimaryPageLayout
      ref={ref}
      pageName="bookmark"
      icon={<Bookmark aria-hidden />}
      title={t("Bookmarks")}
      displayScrollToTopButton
    >
      <BookmarkList />
    </PrimaryPageLayout>
  );
}

interface BookmarkPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** The same above another page. */
export function BookmarkPage(props: BookmarkPageProps) {
  const t = useMessages();
  return (
    <SecondaryPageLayout {...props} title={t("Bookmarks")} displayScrollToTopButton>
      <BookmarkList />
    </SecondaryPageLayout>
  );
}
