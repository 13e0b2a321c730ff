/*
 * Shows the shortcut items as a menu behind a floating button. The caller owns both the menu's ref
 * and the key handlers: a key pressed in the open menu is looked up among these handlers, while
 * the ref lets the button's own events close the menu. An item with the id "lists" becomes a
 * submenu, and its lists are asked for when the menu opens. The other items become links, numbered
 * by their place from 1.
 */
import type { MenuInstance } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import type { RefObject } from "preact";
import { useState } from "preact/hooks";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { DirectionalSubMenu } from "../../kit/menus/DirectionalSubMenu.tsx";
import { MenuLink } from "../../kit/menus/MenuLink.tsx";
import { ViewportMenu } from "../../kit/menus/ViewportMenu.tsx";
import { getLists } from "../../state/lists.ts";
import { states } from "../../state/states.ts";
import { ListsMenuItems } from "./ListsMenuItems.tsx";
import { ShortcutTitle } from "./ShortcutTitle.tsx";
import { type ShortcutItem, ShortcutPicture } from "./useShortcutItems.tsx";

interface FloatMenuProps {
  items: ShortcutItem[];
  /** What the page's keys do: the open menu keeps them from it. */
  keys: Record<string, () => void>;
  menu: RefObject<MenuInstance>;
}

/** The shortcuts behind a button that floats over the page. */
export function FloatMenu({ items, keys, menu }: FloatMenuProps) {
  const [lists, setLists] = useState<mastodon.v1.List[]>([]);
  const hasLists = items.some(({ id }) => id === "lists");

  function closeWhenHidden({ currentTarget }: { currentTarget: HTMLElement }) {
    // Styles can take the pointer events from the button while its menu is open. The start of a
    // transition is when this is looked up, so that the menu does not stay open over a button that
    // cannot be pressed.
    if (getComputedStyle(currentTarget).pointerEvents === "none") menu.current?.closeMenu();
  }

  function handleContextMenu(event: MouseEvent) {
    // Without this the browser's own context menu would open as well.
    event.preventDefault();
    states.showShortcutsSettings = true;
  }

  function handleKey({ key, metaKey, ctrlKey, altKey }: KeyboardEvent) {
    // Combinations with Meta, Ctrl or Alt are left to the browser. The own-property check keeps
    // inherited names of the object from counting as keys.
    if (!metaKey && !ctrlKey && !altKey && Object.hasOwn(keys, key)) keys[key]?.();
  }

  return (
    <div id="shortcuts" data-behind-sheets>
      <ViewportMenu
        instanceRef={menu}
        overflow="auto"
        viewScroll="close"
        menuClassName="glass-menu shortcuts-menu"
        gap={8}
        containerProps={{ onKeyDown: handleKey }}
        onMenuChange={({ open }) => {
          // Asked again at each opening. Until the first answer the submenu has just the link to
          // all lists; later the former lists stay until the new ones come.
          if (open && hasLists) void getLists().then(setLists);
        }}
        menuButton={
          <button
            type="button"
            id="shortcuts-button"
            onContextMenu={handleContextMenu}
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
              overflow="auto"
              label={
                <>
                  <Icon icon={item.icon} size="l" />
                  <ShortcutTitle title={item.title} />
                </>
              }
            >
              <ListsMenuItems lists={lists} />
            </DirectionalSubMenu>
          ) : (
            <MenuLink key={item.key} to={item.path}>
              <ShortcutPicture item={item} size="l" />
              <span class="menu-grow">
                <ShortcutTitle title={item.title} />
                {item.subtitle && <small>{item.subtitle}</small>}
              </span>
              <kbd class="menu-shortcut">{position + 1}</kbd>
            </MenuLink>
          ),
        )}
      </ViewportMenu>
    </div>
  );
}
