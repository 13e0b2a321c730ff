/*
 * Holds the choice to hide indirect notifications for all that the page draws. The choice starts
 * from local storage, goes down through the context to the toggle and the rows, and comes back
 * through updateHideIndirect.
 */
import { Bell } from "lucide-react";
import { type Ref, useMemo, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { localStorageService } from "../../services/settings/localStorageService.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { HideIndirectNotificationsContext } from "./HideIndirectNotificationsContext.ts";
import { HideIndirectToggle } from "./HideIndirectToggle.tsx";
import { NotificationList } from "./list/NotificationList.tsx";

/** What others did that concerns the user. */
export function NotificationListPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const t = useMessages();
  // The getter is passed, not called, so that React reads the storage for the first render only.
  const [hideIndirect, setHideIndirect] = useState(localStorageService.getHideIndirectNotifications);
  // Stays the same object until the choice changes, so other renders of the page don't redraw the
  // readers of the context.
  const indirect = useMemo(
    () => ({
      hideIndirect,
      updateHideIndirect: (isHidden: boolean) => {
        setHideIndirect(isHidden);
        // The count of new notifications reads the stored value and not this context, so both have
        // to change together.
        localStorageService.setHideIndirectNotifications(isHidden);
      },
    }),
    [hideIndirect],
  );
  return (
    <HideIndirectNotificationsContext value={indirect}>
      <PrimaryPageLayout
        ref={ref}
        pageName="notifications"
        title={t("Notifications")}
        icon={<Bell aria-hidden />}
        controls={<HideIndirectToggle />}
        hideTitlebarBottomBorder
        displayScrollToTopButton
      >
        <NotificationList />
      </PrimaryPageLayout>
    </HideIndirectNotificationsContext>
  );
}
