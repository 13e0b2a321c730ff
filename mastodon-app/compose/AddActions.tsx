import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import { useEffect, useRef, useState } from "preact/hooks";
import { t } from "../core/i18n/t.ts";
import { Icon } from "../core/kit/icons/Icon.tsx";
import { ViewportMenu } from "../core/kit/menus/ViewportMenu.tsx";
import { useResizeObserver } from "../core/kit/view/useResizeObserver.ts";

/** A row narrower than this shows too little to be worth its place. */
const NARROWEST_PX = 168;
const MENU_PX = 44;

export interface AddAction {
  key: string;
  icon: string;
  label: string;
  /** Shown in place of the icon in the row */
  word?: string;
  disabled: boolean;
  /** Begins a group */
  isApart?: boolean;
  run: () => void;
}

/** What can be added to a post: side by side, and in a menu as far as there is no room. */
export function AddActions({ actions }: { actions: AddAction[] }) {
  const place = useRef<HTMLSpanElement>(null);
  const row = useRef<HTMLDivElement>(null);
  const { width = Infinity } = useResizeObserver({ ref: place });
  const [isOverflowing, setOverflowing] = useState(false);
  const isNarrow = width - (isOverflowing ? MENU_PX : 0) < NARROWEST_PX;

  // Whether the row had room without the menu; with it the row is shorter, and would never find its way back.
  useEffect(
    () => setOverflowing((row.current?.scrollWidth ?? 0) > Math.ceil(width)),
    [width, actions.length],
  );

  return (
    <span ref={place} class="add-actions">
      {(isNarrow || isOverflowing) && (
        <ViewportMenu
          align="start"
          direction="top"
          menuButton={
            <button type="button" class="icon-btn add-button">
              <Icon icon="plus" size="l" alt={t("Add")} />
            </button>
          }
        >
          {actions.map(({ key, icon, label, disabled, isApart, run }) => [
            isApart && <MenuDivider key={`${key}-divider`} />,
            <MenuItem key={key} disabled={disabled} onClick={run}>
              <Icon icon={icon} size="l" />
              <span>{label}</span>
            </MenuItem>,
          ])}
        </ViewportMenu>
      )}
      <div ref={row} class={`add-row ${isNarrow ? "is-narrow" : ""}`}>
        {actions.map(({ key, icon, label, word, disabled, isApart, run }) => (
          <button
            key={key}
            type="button"
            class={`icon-btn ${isApart ? "is-apart" : ""}`}
            disabled={disabled}
            title={label}
            aria-label={label}
            onClick={run}
          >
            {word ? <b class="icon-word">{word}</b> : <Icon icon={icon} size="l" />}
          </button>
        ))}
      </div>
    </span>
  );
}
