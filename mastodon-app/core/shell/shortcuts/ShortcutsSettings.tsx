/*
 * The sheet where shortcuts are listed, ordered, added and edited, and where their view mode is
 * chosen. It renders from a snapshot, while changes are written to the live state, which brings a
 * new snapshot and a new render. The stored list can have gaps and unreadable entries, so the list
 * works on rows that remember their stored index. The form and the import sheet open in a modal
 * above, and one nested value tells which of them it is.
 */
import { useAutoAnimate } from "@formkit/auto-animate/preact";
import { useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { RichText } from "../../i18n/RichText.tsx";
import { type Message, msg, t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { ModalSheet } from "../../kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../kit/sheets/Sheet.tsx";
import { type Shortcut, states } from "../../state/states.ts";
import { replaceShortcut } from "./replaceShortcut.ts";
import { ShortcutForm } from "./ShortcutForm.tsx";
import { ShortcutsImportExport } from "./ShortcutsImportExport.tsx";
import { ShortcutTitle } from "./ShortcutTitle.tsx";
import { describeShortcut, readShortcut, SHORTCUTS_LIMIT } from "./shortcutTypes.ts";
import "./ShortcutsSettings.css";

/**
 * The first text of each pair is the value stored in the settings, and the pairs are shown in this
 * order.
 */
const MODES: [mode: string, label: Message][] = [
  ["float-button", msg("Floating button")],
  ["tab-menu-bar", msg("Tab/Menu bar")],
  ["multi-column", msg("Multi-column")],
];

/** A small page with the shortcuts where the mode has them. */
function ModePicture({ mode }: { mode: string }) {
  // Paths in the 80 by 58 view box below. The floating button, for example, is a square of 12 by
  // 12 that starts at 10, 40.
  const marks: Record<string, string> = {
    "float-button": "M10 40h12v12H10z",
    "tab-menu-bar": "M0 46h80v12H0z",
    "multi-column": "M6 8h20v44H6zM30 8h20v44H30zM54 8h20v44H54z",
  };
  return (
    <svg width="80" height="58" viewBox="0 0 80 58" aria-hidden="true">
      <rect width="80" height="58" rx="6" fill="var(--well)" />
      {mode !== "multi-column" && (
        <path d="M16 10h48M16 18h40M16 26h44M16 34h30" stroke="var(--edge)" stroke-width="3" />
      )}
      <path d={marks[mode]} fill="var(--accent)" />
    </svg>
  );
}

function ModeChoice() {
  const { settings } = useSnapshot(states);
  // With no stored mode the floating button is marked, which is also what Shortcuts shows when the
  // mode is neither tabs nor columns.
  const chosen = settings.shortcutsViewMode ?? "float-button";
  return (
    <div class="shortcuts-view-mode">
      {MODES.map(([mode, label]) => (
        <label key={mode}>
          <input
            type="radio"
            name="shortcuts-view-mode"
            value={mode}
            checked={chosen === mode}
            onChange={() => {
              states.settings.shortcutsViewMode = mode;
            }}
          />
          <ModePicture mode={mode} />
          <span>{t(label)}</span>
        </label>
      ))}
    </div>
  );
}

interface Row {
  /** The place in the stored list, which can have gaps */
  index: number;
  shortcut: Shortcut;
}

/**
 * Drops gaps and unreadable entries but keeps the stored places: [A, null, B] gives rows with the
 * indexes 0 and 2.
 */
function listRows(shortcuts: readonly (Shortcut | null)[]): Row[] {
  return shortcuts.flatMap((shortcut, index) =>
    shortcut && readShortcut(shortcut) ? [{ index, shortcut }] : [],
  );
}

/**
 * Takes stored indexes, not row positions. In [A, null, B], moving B up swaps 2 with 0 and gives
 * [B, null, A]; the gap stays where it was. A place without an entry is filled with null, never
 * undefined.
 */
function swap(a: number, b: number): void {
  const changed = [...states.shortcuts];
  [changed[a], changed[b]] = [changed[b] ?? null, changed[a] ?? null];
  states.shortcuts = changed;
}

/** A row that changes its place drops the focus. The next step is pressed at the same button, at the end of the list beside it. */
function keepFocus(button: HTMLButtonElement): void {
  // Waits until the change has been rendered. Only then does the button's disabled state tell
  // whether the row has reached an end of the list.
  setTimeout(() => {
    const next = button.disabled ? button.parentElement?.querySelector<HTMLElement>(":enabled") : button;
    next?.focus();
  });
}

interface ListProps {
  rows: Row[];
  mode: string | null;
  onEdit: (shortcut: Shortcut) => void;
}

function ShortcutList({ rows, mode, onEdit }: ListProps) {
  // The rows are keyed by the shortcut's content, not by position, so a moved row keeps its
  // element. The animation and keepFocus, which holds on to the pressed button, both depend on
  // that.
  const [list] = useAutoAnimate<HTMLOListElement>();
  return (
    <ol ref={list} class="shortcuts-list">
      {rows.map((row, position) => {
        const read = readShortcut(row.shortcut);
        // The rows given by listRows have passed this test already; here it narrows the type.
        if (!read) return null;
        const { icon, title, subtitle, excludeViewMode } = describeShortcut(read, position);
        // Neighbours among the visible rows, so one press steps over gaps. At either end there is
        // none, which disables that button.
        const [before, after] = [rows[position - 1], rows[position + 1]];
        return (
          <li key={JSON.stringify(row.shortcut)}>
            <Icon icon={icon} />
            <span class="shortcut-text">
              <ShortcutTitle title={title} />
              {subtitle && (
                <>
                  {" "}
                  <small class="insignificant">{subtitle}</small>
                </>
              )}
              {mode && excludeViewMode?.includes(mode) && (
                <span class="tag">{t("Not available in current view mode")}</span>
              )}
            </span>
            <span class="shortcut-actions">
              <button
                type="button"
                class="icon-btn"
                disabled={!before}
                onClick={({ currentTarget }) => {
                  // Both indexes are places in the stored list, as swap needs them.
                  if (before) swap(row.index, before.index);
                  keepFocus(currentTarget);
                }}
              >
                <Icon icon="arrow-up" alt={t("Move up")} />
              </button>
              <button
                type="button"
                class="icon-btn"
                disabled={!after}
                onClick={({ currentTarget }) => {
                  if (after) swap(row.index, after.index);
                  keepFocus(currentTarget);
                }}
              >
                <Icon icon="arrow-down" alt={t("Move down")} />
              </button>
              <button type="button" class="icon-btn" onClick={() => onEdit(row.shortcut)}>
                <Icon icon="pencil" alt={t("Edit")} />
              </button>
            </span>
          </li>
        );
      })}
    </ol>
  );
}

function EmptyHint({ isColumns }: { isColumns: boolean }) {
  const add = () => {
    // Sets the whole list instead of appending. The hint is shown only while there are no readable
    // rows, so no visible shortcut is replaced.
    states.shortcuts = [{ type: "following" }, { type: "notifications" }];
  };
  return (
    <div class="state">
      <p>
        {isColumns
          ? t("No columns yet. Tap on the Add column button.")
          : t("No shortcuts yet. Tap on the Add shortcut button.")}
      </p>
      <p class="insignificant">
        <RichText
          text="Not sure what to add?<0/>Try adding <1>Home / Following and Notifications</1> first."
          components={[<br key="0" />, <button key="1" type="button" class="text-link" onClick={add} />]}
        />
      </p>
    </div>
  );
}

/**
 * An object opens the form: with a shortcut to edit it, with null to add a new one. Plain null
 * means that nothing is open.
 */
type Nested = { form: Shortcut | null } | "import" | null;

/** Where the shortcuts are chosen and put in order, and the way they show. */
export function ShortcutsSettings({ onClose }: { onClose?: () => void }) {
  const { settings, shortcuts } = useSnapshot(states);
  const [nested, setNested] = useState<Nested>(null);
  // Can be unset. ModeChoice then marks its own default, and no row is tagged as unavailable.
  const mode = settings.shortcutsViewMode;
  const isColumns = mode === "multi-column";
  const rows = listRows(shortcuts);
  // Gaps and unreadable entries do not count towards the limit, as only rows are counted.
  const isFull = rows.length >= SHORTCUTS_LIMIT;
  const closeNested = () => setNested(null);

  function save(result: Shortcut) {
    // The typeof of null is "object" too, hence the optional access. The result is null for a new
    // shortcut, which goes to the end of the live list; otherwise the edited one is replaced.
    const edited = typeof nested === "object" ? nested?.form : null;
    if (edited) replaceShortcut(edited, result);
    else states.shortcuts = [...states.shortcuts, result];
  }

  const title = (
    <>
      <Icon icon="shortcut" /> {t("Shortcuts")} <sup class="beta">{t("beta")}</sup>
    </>
  );
  return (
    <Sheet id="shortcuts-settings-container" title={title} onClose={onClose}>
      <p>{t("Specify a list of shortcuts that'll appear as:")}</p>
      <ModeChoice />
      {rows.length > 0 ? (
        <ShortcutList rows={rows} mode={mode} onEdit={(form) => setNested({ form })} />
      ) : (
        <EmptyHint isColumns={isColumns} />
      )}
      {rows.length === 1 && mode !== "float-button" && (
        <p class="insignificant">
          <Icon icon="info" /> {t("Add more than one shortcut/column to make this work.")}
        </p>
      )}
      {isFull && (
        <p class="insignificant">
          {isColumns
            ? t("Max {SHORTCUTS_LIMIT} columns", { SHORTCUTS_LIMIT })
            : t("Max {SHORTCUTS_LIMIT} shortcuts", { SHORTCUTS_LIMIT })}
        </p>
      )}
      <p class="shortcuts-buttons">
        <button type="button" class="btn" onClick={() => setNested("import")}>
          {t("Import/export")}
        </button>
        <button type="button" class="btn primary" disabled={isFull} onClick={() => setNested({ form: null })}>
          <Icon icon="plus" /> {isColumns ? t("Add column…") : t("Add shortcut…")}
        </button>
      </p>
      {nested && (
        <ModalSheet onClose={closeNested}>
          {nested === "import" ? (
            <ShortcutsImportExport shortcuts={shortcuts} onClose={closeNested} />
          ) : (
            <ShortcutForm
              shortcut={nested.form ?? undefined}
              onSubmit={({ result }) => save(result)}
              onClose={closeNested}
            />
          )}
        </ModalSheet>
      )}
    </Sheet>
  );
}
