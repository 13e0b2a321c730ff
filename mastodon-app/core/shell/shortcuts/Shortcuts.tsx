/*
 * Decides whether and how the shortcuts show, and binds the number keys to them. The same handlers
 * go to the page and to the floating menu, whose ref is kept here so that a key can close it
 * before navigating.
 */
import type { MenuInstance } from "@szhsin/react-menu";
import { memo } from "preact/compat";
import { useRef } from "preact/hooks";
import { useSnapshot } from "valtio";
import { navigate } from "../../kit/links/router.tsx";
import { useKeys } from "../../kit/useKeys.ts";
import { states } from "../../state/states.ts";
import { FloatMenu } from "./FloatMenu.tsx";
import { SHORTCUTS_LIMIT } from "./shortcutTypes.ts";
import { TabBar } from "./TabBar.tsx";
import { useShortcutItems } from "./useShortcutItems.tsx";
import { isColumnMode } from "./viewMode.ts";
import "./Shortcuts.css";

/** The user's own ways through the client: tabs, or a button with a menu. On a desk of columns it is absent. */
export const Shortcuts = memo(function Shortcuts() {
  const { settings } = useSnapshot(states);
  const items = useShortcutItems();
  const menu = useRef<MenuInstance>(null);
  const isShown = items.length > 0 && !isColumnMode(settings);

  // While nothing is shown, the key map is empty but useKeys is still called, since hooks must run
  // in the same order on each render.
  const reachable = isShown ? items.slice(0, SHORTCUTS_LIMIT) : [];
  const goTo = (path: string) => () => {
    menu.current?.closeMenu();
    navigate(path);
  };
  // The key is the place counted from 1: the first item answers to "1", the third to "3".
  const keys = Object.fromEntries(reachable.map(({ path }, position) => [String(position + 1), goTo(path)]));
  useKeys(keys);

  if (!isShown) return null;
  const isTabBar = settings.shortcutsViewMode === "tab-menu-bar";
  return isTabBar ? <TabBar items={items} /> : <FloatMenu items={items} keys={keys} menu={menu} />;
});
