import { lazyScreen } from "../../core/kit/lazyScreen.tsx";
import { AnchoredMenu, type AnchoredMenuProps } from "../../core/kit/menus/AnchoredMenu.tsx";

const NotificationsPopover = lazyScreen(
  async () => (await import("./NotificationsPopover.tsx")).NotificationsPopover,
);

/** The newest notifications, below the button that leads to all of them. */
export const NotificationsMenu = (props: AnchoredMenuProps) => (
  <AnchoredMenu
    {...props}
    align="center"
    overflow="auto"
    viewScroll="close"
    boundingBoxPadding="8 8 8 8"
    menuClassName="notifications-menu"
  >
    <NotificationsPopover onClose={props.onClose} />
  </AnchoredMenu>
);
