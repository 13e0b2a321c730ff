import type { mastodon } from "masto";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { t } from "../../i18n/t.ts";
import { Link } from "../../kit/links/Link.tsx";
import { useLocation } from "../../kit/links/router.tsx";
import { AnchoredMenu } from "../../kit/menus/AnchoredMenu.tsx";
import { useLongPress } from "../../kit/useLongPress.ts";
import { getLists } from "../../state/lists.ts";
import { states } from "../../state/states.ts";
import { opensElsewhere } from "../../util/opensElsewhere.ts";
import { ListsMenuItems } from "./ListsMenuItems.tsx";
import { ShortcutTitle } from "./ShortcutTitle.tsx";
import { type ShortcutItem, ShortcutPicture } from "./useShortcutItems.tsx";

const FIRST_SCROLL_MS = 100;

/** Shows the page of the active tab from its top, with the posts that wait above. */
function returnToTop(id: string): void {
  // The user's profile is a page like anybody's.
  const page = document.getElementById(`${id === "profile" ? "account-statuses" : id}-page`);
  page?.scrollTo({ top: 0, behavior: "smooth" });
  page?.querySelector<HTMLButtonElement>("button.updates-button")?.click();
}

function Tab({ item }: { item: ShortcutItem }) {
  const { id, path, title, subtitle } = item;
  const { pathname } = useLocation();
  const ref = useRef<HTMLAnchorElement>(null);
  const [lists, setLists] = useState<mastodon.v1.List[]>([]);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const hasMore = id === "profile" || id === "lists";

  function openMore() {
    if (id === "profile") states.showAccounts = true;
    if (id !== "lists") return;
    setMenuOpen(true);
    void getLists().then(setLists);
  }

  function handleContextMenu(event: MouseEvent) {
    if (!hasMore) return;
    event.preventDefault();
    event.stopPropagation();
    openMore();
  }

  function handleClick(event: MouseEvent) {
    if (opensElsewhere(event)) return;
    const isActive = ref.current?.classList.contains("is-active");
    if (isActive) event.preventDefault();
    // The same page with other posts would stay where it is.
    if (isActive || path.startsWith(`${pathname}?`)) returnToTop(id);
  }

  const longPress = useLongPress(openMore);
  return (
    <li>
      <Link
        ref={ref}
        to={path}
        class={subtitle ? "has-subtitle" : undefined}
        onClick={handleClick}
        onContextMenu={handleContextMenu}
        {...(hasMore && longPress)}
      >
        <ShortcutPicture item={item} size="xl" />
        <span class="clip" dir="auto">
          <ShortcutTitle title={title} />
          {subtitle && (
            <small class="clip" dir="ltr">
              {subtitle}
            </small>
          )}
        </span>
      </Link>
      {id === "lists" && (
        <AnchoredMenu
          isOpen={isMenuOpen}
          anchorRef={ref}
          onClose={() => setMenuOpen(false)}
          overflow="auto"
          viewScroll="close"
          gap={4}
        >
          <ListsMenuItems lists={lists} />
        </AnchoredMenu>
      )}
    </li>
  );
}

/** Makes room for the bar, on the page and under toasts. */
function useBarClass(): void {
  useLayoutEffect(() => {
    const { classList } = document.documentElement;
    classList.add("has-tab-bar");
    return () => classList.remove("has-tab-bar");
  }, []);
}

/** The shortcuts as tabs, along the edge of the page. */
export function TabBar({ items }: { items: ShortcutItem[] }) {
  const ref = useRef<HTMLElement>(null);
  useBarClass();

  useEffect(() => {
    const timer = setTimeout(() => {
      ref.current
        ?.querySelector(".is-active")
        ?.scrollIntoView({ behavior: "smooth", block: "nearest", inline: "center" });
    }, FIRST_SCROLL_MS);
    return () => clearTimeout(timer);
  }, []);

  function handleContextMenu(event: MouseEvent) {
    event.preventDefault();
    states.showShortcutsSettings = true;
  }

  return (
    <div id="shortcuts" data-behind-sheets>
      <nav ref={ref} class="tab-bar" aria-label={t("Shortcuts")} onContextMenu={handleContextMenu}>
        <ul>
          {items.map((item) => (
            <Tab key={item.key} item={item} />
          ))}
        </ul>
      </nav>
    </div>
  );
}
