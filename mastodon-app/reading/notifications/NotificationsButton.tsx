/*
 * A link to the notifications page doubles as the switch for a menu below it. On narrow screens,
 * or when opensElsewhere claims the click, the link does its normal work; otherwise the click is
 * taken over and toggles isOpen. The menu's code is imported lazily.
 */
import { useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { lazyPart } from "../../core/kit/lazyPart.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { states } from "../../core/state/states.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";

const NotificationsMenu = lazyPart(async () => (await import("./NotificationsMenu.tsx")).NotificationsMenu);

/**
 * Asked at each click rather than while drawing, so a resized window counts from the next press
 * on.
 */
const hasRoom = () => matchMedia("(min-width: calc(40em))").matches;

/** Leads to the notifications; on a desk the newest of them open below it. */
export function NotificationsButton() {
  const { notificationsShowNew } = useSnapshot(states);
  const [isOpen, setIsOpen] = useState(false);
  const hasOpened = useRef(false);
  // Once true it stays true: the menu is first mounted at the first opening and then kept, with
  // isOpen telling it when to hide.
  hasOpened.current ||= isOpen;
  const anchor = useRef<HTMLAnchorElement>(null);
  const close = () => setIsOpen(false);

  function handleClick(event: MouseEvent) {
    event.stopPropagation();
    if (!hasRoom() || opensElsewhere(event)) return;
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
      {hasOpened.current && <NotificationsMenu anchorRef={anchor} isOpen={isOpen} onClose={close} />}
    </>
  );
}
