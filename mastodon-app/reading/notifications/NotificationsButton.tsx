import { useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { lazyScreen } from "../../core/kit/lazyScreen.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { AnchoredMenu } from "../../core/kit/menus/AnchoredMenu.tsx";
import { states } from "../../core/state/states.ts";

const NotificationsPopover = lazyScreen(
  async () => (await import("./NotificationsPopover.tsx")).NotificationsPopover,
);

const hasRoom = () => matchMedia("(min-width: calc(40em))").matches;

/** Leads to the notifications; on a desk the newest of them open below it. */
export function NotificationsButton() {
  const { notificationsShowNew } = useSnapshot(states);
  const [isOpen, setIsOpen] = useState(false);
  const anchor = useRef<HTMLAnchorElement>(null);
  const close = () => setIsOpen(false);

  function handleClick(event: MouseEvent) {
    event.stopPropagation();
    if (!hasRoom() || event.metaKey || event.ctrlKey || event.shiftKey) return;
    event.preventDefault();
    setIsOpen(!isOpen);
  }

  return (
    <>
      <Link
        ref={anchor}
        to="/notifications"
        class={["icon-btn", notificationsShowNew && "new", isOpen && "open"].filter(Boolean).join(" ")}
        aria-haspopup="true"
        aria-expanded={isOpen}
        onClick={handleClick}
      >
        <Icon icon="notification" size="l" alt={t("Notifications")} />
      </Link>
      <AnchoredMenu
        anchorRef={anchor}
        isOpen={isOpen}
        onClose={close}
        align="center"
        overflow="auto"
        viewScroll="close"
        boundingBoxPadding="8 8 8 8"
        menuClassName="notifications-menu"
      >
        <NotificationsPopover onClose={close} />
      </AnchoredMenu>
    </>
  );
}
