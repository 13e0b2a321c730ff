import type { ComponentChildren } from "preact";
import { memo } from "preact/compat";
import { useErrorBoundary, useRef } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../i18n/t.ts";
import { FailedScreen } from "../../kit/FailedScreen.tsx";
import { isRTL } from "../../kit/isRTL.ts";
import { useKeys } from "../../kit/useKeys.ts";
import { useTitle } from "../../kit/useTitle.ts";
import { SharesFrames, useDrawnCount } from "../../kit/view/useDrawnCount.ts";
import { getScreen } from "../../start/screens.ts";
import { states } from "../../state/states.ts";
import { type ColumnInfo, listColumns } from "./listColumns.ts";
import "./Columns.css";

const Column = memo(
  function Column({ column: { screen, fields } }: { column: ColumnInfo }) {
    const [error, retry] = useErrorBoundary((thrown) => console.error("[columns]", thrown));
    const Screen = getScreen(screen);
    if (error) return <FailedScreen onRetry={retry} />;
    return Screen ? <Screen {...fields} columnMode /> : null;
  },
  (before, after) => before.column.key === after.column.key,
);

const isHeader = (target: Element) => target.closest(".deck-head") && !target.closest("a, button");

/** Every shortcut that is a list of posts, side by side. The children take the desk's place where there is none. */
export function Columns({ children }: { children?: ComponentChildren }) {
  useTitle(t("Home"), "/");
  const { shortcuts } = useSnapshot(states);
  const columns = listColumns(shortcuts);
  const drawnCount = useDrawnCount(columns.length, 1);
  const ref = useRef<HTMLDivElement>(null);

  const getColumns = () => [...(ref.current?.children ?? [])].filter((each) => each instanceof HTMLElement);

  function focusColumn(position: number) {
    const column = getColumns()[position];
    column?.focus({ preventScroll: true });
    column?.scrollIntoView({ block: "nearest", inline: "nearest", behavior: "instant" });
  }

  function move(step: 1 | -1) {
    const focused = getColumns().findIndex((column) => column.matches(":focus-within"));
    const direction = isRTL() ? -step : step;
    if (focused < 0) focusColumn(direction > 0 ? 1 : 0);
    else focusColumn(focused + direction);
  }

  const numbers = Array.from({ length: 9 }, (_, position): [string, () => void] => [
    String(position + 1),
    () => focusColumn(position),
  ]);
  useKeys(Object.fromEntries(numbers));
  useKeys({ "[": () => move(-1), "]": () => move(1) }, { isModifierFree: true });

  function handleFocus({ target }: FocusEvent) {
    for (const column of getColumns()) {
      column.classList.toggle("focus", target instanceof Node && column.contains(target));
    }
  }

  function handleContextMenu(event: MouseEvent) {
    if (!(event.target instanceof Element) || !isHeader(event.target)) return;
    event.preventDefault();
    states.showShortcutsSettings = true;
  }

  if (columns.length === 0) return <>{children}</>;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu lies in the navigation too
    <div id="columns" ref={ref} onFocusCapture={handleFocus} onContextMenu={handleContextMenu}>
      {columns.slice(0, drawnCount).map((column) => (
        <SharesFrames.Provider key={column.key} value>
          <Column column={column} />
        </SharesFrames.Provider>
      ))}
    </div>
  );
}
