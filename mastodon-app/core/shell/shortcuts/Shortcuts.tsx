import { ControlledMenu, type MenuInstance } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { memo } from "preact/compat";
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useNavigate } from "react-router-dom";
import { useSnapshot } from "valtio";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { Link } from "../../kit/links/Link.tsx";
import { DirectionalSubMenu } from "../../kit/menus/DirectionalSubMenu.tsx";
import { getSafeAreaInsets } from "../../kit/menus/getSafeAreaInsets.ts";
import { MenuLink } from "../../kit/menus/MenuLink.tsx";
import { ViewportMenu } from "../../kit/menus/ViewportMenu.tsx";
import { Avatar } from "../../kit/people/Avatar.tsx";
import { useKeys } from "../../kit/useKeys.ts";
import { useLongPress } from "../../kit/useLongPress.ts";
import { getLists } from "../../state/lists.ts";
import { states } from "../../state/states.ts";
import { ListsMenuItems } from "./ListsMenuItems.tsx";
import { ShortcutTitle } from "./ShortcutTitle.tsx";
import { describeShortcut, readShortcut, type ShortcutInfo } from "./shortcutTypes.ts";
import { isColumnMode } from "./viewMode.ts";
import "./Shortcuts.css";

type Item = ShortcutInfo & { key: string };

const openSettings = (event: Event) => {
  event.preventDefault();
  states.showShortcutsSettings = true;
};

function useItems(): Item[] {
  const { shortcuts } = useSnapshot(states);
  const text = JSON.stringify(shortcuts);
  return useMemo(
    () =>
      states.shortcuts.flatMap((shortcut, position) => {
        const read = readShortcut(shortcut);
        return read
          ? { ...describeShortcut(read, position), key: `${position} ${JSON.stringify(shortcut)}` }
          : [];
      }),
    [text],
  );
}

function ItemPicture({ item: { icon, avatar }, size }: { item: Item; size: "l" | "xl" }) {
  return avatar ? <Avatar url={avatar} size="l" /> : <Icon icon={icon} size={size} />;
}

/** Shows the page of the active tab from its top, with the posts that wait above. */
function returnToTop(id: string): void {
  const page = document.getElementById(`${id}-page`);
  page?.scrollTo({ top: 0, behavior: "smooth" });
  page?.querySelector<HTMLButtonElement>("button.updates-button")?.click();
}

function Tab({ item }: { item: Item }) {
  const { id, path, title, subtitle } = item;
  const ref = useRef<HTMLAnchorElement>(null);
  const [lists, setLists] = useState<mastodon.v1.List[]>();

  function openMore() {
    if (id === "profile") states.showAccounts = true;
    if (id === "lists") void getLists().then(setLists);
  }
  const longPress = useLongPress(openMore);

  function handleContextMenu(event: MouseEvent) {
    if (id !== "profile" && id !== "lists") return;
    event.preventDefault();
    event.stopPropagation();
    openMore();
  }

  function handleClick(event: MouseEvent) {
    if (!ref.current?.classList.contains("is-active") || event.metaKey || event.ctrlKey) return;
    event.preventDefault();
    returnToTop(id);
  }

  return (
    <li>
      <Link
        ref={ref}
        to={path}
        class={subtitle ? "has-subtitle" : undefined}
        onClick={handleClick}
        onContextMenu={handleContextMenu}
        {...longPress}
      >
        <ItemPicture item={item} size="xl" />
        <span class="clip">
          <ShortcutTitle title={title} />
          {subtitle && (
            <>
              <br />
              <small>{subtitle}</small>
            </>
          )}
        </span>
      </Link>
      {lists && (
        <ControlledMenu
          state="open"
          anchorRef={ref}
          onClose={() => setLists(undefined)}
          overflow="auto"
          viewScroll="close"
          gap={4}
          boundingBoxPadding={getSafeAreaInsets()}
          portal
        >
          <ListsMenuItems lists={lists} />
        </ControlledMenu>
      )}
    </li>
  );
}

function TabBar({ items }: { items: Item[] }) {
  const ref = useRef<HTMLElement>(null);

  useEffect(() => {
    const timer = setTimeout(() => {
      ref.current
        ?.querySelector(".is-active")
        ?.scrollIntoView({ behavior: "smooth", block: "nearest", inline: "center" });
    }, 100);
    return () => clearTimeout(timer);
  }, []);

  return (
    <div id="shortcuts" data-behind-sheets>
      <nav ref={ref} class="tab-bar" aria-label={t("Shortcuts")} onContextMenu={openSettings}>
        <ul>
          {items.map((item) => (
            <Tab key={item.key} item={item} />
          ))}
        </ul>
      </nav>
    </div>
  );
}

interface FloatMenuProps {
  items: Item[];
  menu: { current: MenuInstance | null };
}

function FloatMenu({ items, menu }: FloatMenuProps) {
  const [lists, setLists] = useState<mastodon.v1.List[]>([]);
  const hasLists = items.some(({ id }) => id === "lists");

  function closeWhenHidden({ currentTarget }: { currentTarget: HTMLElement }) {
    if (getComputedStyle(currentTarget).pointerEvents === "none") menu.current?.closeMenu();
  }

  return (
    <div id="shortcuts" data-behind-sheets>
      <ViewportMenu
        instanceRef={menu}
        overflow="auto"
        viewScroll="close"
        menuClassName="glass-menu shortcuts-menu"
        gap={8}
        onMenuChange={({ open }) => {
          if (open && hasLists) void getLists().then(setLists);
        }}
        menuButton={
          <button
            type="button"
            id="shortcuts-button"
            class="plain"
            onContextMenu={openSettings}
            onTransitionStart={closeWhenHidden}
          >
            <Icon icon="shortcut" size="xl" alt={t("Shortcuts")} />
          </button>
        }
      >
        {items.map((item, position) =>
          item.id === "lists" ? (
            <DirectionalSubMenu
              key={item.key}
              label={
                <>
                  <Icon icon={item.icon} size="l" />
                  <span class="menu-grow">
                    <ShortcutTitle title={item.title} />
                  </span>
                  <Icon icon="chevron-right" />
                </>
              }
            >
              <ListsMenuItems lists={lists} />
            </DirectionalSubMenu>
          ) : (
            <MenuLink key={item.key} to={item.path}>
              <ItemPicture item={item} size="l" />
              <span class="menu-grow">
                <ShortcutTitle title={item.title} />
                {item.subtitle && (
                  <>
                    {" "}
                    <small class="insignificant">{item.subtitle}</small>
                  </>
                )}
              </span>
              <kbd class="menu-shortcut">{position + 1}</kbd>
            </MenuLink>
          ),
        )}
      </ViewportMenu>
    </div>
  );
}

/** The user's own ways through the client: tabs, or a button with a menu. On a desk of columns it is absent. */
export const Shortcuts = memo(function Shortcuts() {
  const { settings } = useSnapshot(states);
  const items = useItems();
  const navigate = useNavigate();
  const menu = useRef<MenuInstance>(null);
  const isShown = items.length > 0 && !isColumnMode(settings);

  const numbers = isShown
    ? items.slice(0, 9).map(({ path }, position): [string, () => void] => [
        String(position + 1),
        () => {
          menu.current?.closeMenu();
          navigate(path);
        },
      ])
    : [];
  useKeys(Object.fromEntries(numbers));

  if (!isShown) return null;
  return settings.shortcutsViewMode === "tab-menu-bar" ? (
    <TabBar items={items} />
  ) : (
    <FloatMenu items={items} menu={menu} />
  );
});
