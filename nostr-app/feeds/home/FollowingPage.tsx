/*
 * Puts the following feed into the frame of a primary page, with its icon, its translated title
 * and a button to scroll to the top. The `ref` goes on to the layout, which provides the page's
 * handle.
 */
import { Users } from "lucide-react";
import type { Ref } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { FollowingFeed } from "./FollowingFeed.tsx";

export function FollowingPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const t = useMessages();
  return (
    <PrimaryPageLayout
      ref={ref}
      pageName="following"
      icon={<Users aria-hidden />}
      title={t("Following")}
      displayScrollToTopButton
    >
      <FollowingFeed />
    </PrimaryPageLayout>
  );
}
