/*
 * A sheet that turns the shortcuts into a text code and back. The import part takes a code from
 * typing, the QR scanner or the server, and each way ends in the same parse step; a preview is
 * shown before the stored list is appended to or replaced. The export part writes the code from
 * the current shortcuts and offers it for copying, sharing, as a QR code or to the server. Both
 * parts share one state, held by the sheet, for cloud progress and errors.
 */
import { useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { MenuConfirm } from "../../kit/menus/MenuConfirm.tsx";
import { Sheet } from "../../kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../kit/toasts/showToastNotice.ts";
import { type Shortcut, states } from "../../state/states.ts";
import {
  appendShortcuts,
  downloadCode,
  isKnownShortcut,
  readCode,
  uploadCode,
  writeCode,
} from "./exchange.ts";
import {
  readShortcut,
  SHORTCUT_TYPE_PARAMS,
  SHORTCUT_TYPE_TITLES,
  SHORTCUTS_LIMIT,
} from "./shortcutTypes.ts";

/**
 * One value for both parts: starting a download or an upload replaces whatever the other had set.
 */
type State = "default" | "error" | "cloud-downloading" | "cloud-uploading";
/**
 * The list can have gaps, stored as null. They have to be filtered out before counting or showing.
 */
type Shortcuts = readonly (Shortcut | null)[];

/**
 * The browser can refuse to write to the clipboard. The refusal is caught and ends in the failed
 * notice, so callers need not handle it.
 */
async function copy(text: string, done: string, failed: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    showToastNotice(done);
  } catch {
    showToastNotice(failed);
  }
}

function ImportedShortcut({ shortcut, isKnown }: { shortcut: Shortcut; isKnown: boolean }) {
  const read = readShortcut(shortcut);
  // A shortcut that cannot be read gets no row in the preview.
  if (!read) return null;
  const { type, fields } = read;
  // The star is hidden rather than left out, so that it keeps its width and the titles stay in
  // line.
  return (
    <li>
      <span style={{ visibility: isKnown ? "visible" : "hidden" }}>*</span> {t(SHORTCUT_TYPE_TITLES[type])}
      {type === "list" && fields.id && " ⚠️"}{" "}
      {SHORTCUT_TYPE_PARAMS[type]?.map(({ name, label, type: input }) => {
        const value = fields[name];
        if (!value) return null;
        // A checkbox shows a mark instead of its text: "on" gives ✅, another non-empty value ❌.
        // Empty values have already been skipped.
        const shown = input === "checkbox" ? (value === "on" ? "✅" : "❌") : value;
        return (
          <small key={name} class="tag">
            {label === "#" || label === "@" ? label : t(label)}: {shown}
          </small>
        );
      })}
    </li>
  );
}

interface ImportPartProps {
  shortcuts: Shortcuts;
  state: State;
  setState: (state: State) => void;
  onDone: () => void;
}

function ImportPart({ shortcuts, state, setState, onDone }: ImportPartProps) {
  const { settings } = useSnapshot(states);
  const [text, setText] = useState("");
  // Worked out from the text on each render, so the preview and the buttons always match the
  // input. Without a readable code it is null, which disables both import buttons.
  const imported = text ? readCode(text.trim()) : null;
  // Whether anything is left without the gaps decides if appending is offered, and if replacing is
  // worded as an override.
  const current = shortcuts.filter(Boolean);

  function parse(value: string) {
    setText(value);
    // An empty input is no error, so clearing the field also clears the message.
    setState(value && !readCode(value.trim()) ? "error" : "default");
  }

  function append() {
    // Joins with the live list, not with the snapshot passed as a prop. When nothing is new, the
    // list stays untouched and the sheet stays open; isCut tells that the limit left some out, and
    // only changes the notice.
    const { shortcuts: joined, newCount, isCut } = appendShortcuts(states.shortcuts, imported ?? []);
    if (newCount === 0) {
      showToastNotice(t("No new shortcuts to import"));
      return;
    }
    states.shortcuts = joined;
    showToastNotice(
      isCut
        ? t("Shortcuts imported. Exceeded max {SHORTCUTS_LIMIT}, so the rest are not imported.", {
            SHORTCUTS_LIMIT,
          })
        : t("Shortcuts imported"),
    );
    onDone();
  }

  function replace() {
    // The result of reading is readonly, so the state gets an array of its own.
    states.shortcuts = [...(imported ?? [])];
    showToastNotice(t("Shortcuts imported"));
    onDone();
  }

  function scan() {
    states.showQrScannerModal = {
      // The scanner hands its result back through this callback. Without a text in it, the input
      // stays as it was.
      onClose: (result) => {
        if (result?.text) parse(result.text);
      },
    };
  }

  async function download() {
    setState("cloud-downloading");
    showToastNotice(t("Downloading saved shortcuts from server…"));
    try {
      const code = await downloadCode();
      // This has to come before parse, which may set the error state for an unreadable code. In
      // the other order the reset would wipe that error out.
      setState("default");
      if (code) parse(code);
      else showToastNotice(t("No new shortcuts to import"));
    } catch {
      // Reached when the download fails. A code that arrives but cannot be read is handled by
      // parse and does not come here.
      setState("error");
      showToastNotice(t("Unable to download shortcuts"));
    }
  }

  // Gaps in the imported list do not count: a code with two shortcuts and one null shows 2.
  const count = imported?.filter(Boolean).length ?? 0;
  return (
    <section>
      <h3>
        <Icon icon="arrow-down-circle" /> {t("Import")}
      </h3>
      <p class="shortcuts-exchange">
        <input
          type="text"
          name="import"
          value={text}
          placeholder={t("Paste shortcuts here")}
          aria-label={t("Paste shortcuts here")}
          onInput={({ currentTarget }) => parse(currentTarget.value)}
        />
        {"mediaDevices" in navigator && (
          <button type="button" class="icon-btn" onClick={scan}>
            <Icon icon="scan" alt={t("Scan QR code")} />
          </button>
        )}
        {settings.shortcutSettingsCloudImportExport && (
          <button
            type="button"
            class="icon-btn"
            disabled={state === "cloud-downloading"}
            title={t("Download shortcuts from server")}
            onClick={download}
          >
            <Icon icon="cloud" alt={t("Download shortcuts from server")} />
            <Icon icon="arrow-down" size="s" />
          </button>
        )}
      </p>
      {imported && (
        <div class="shortcuts-preview">
          <p>
            <b>{count}</b> shortcut{count === 1 ? "" : "s"}{" "}
            <small class="insignificant">({text.length} characters)</small>
          </p>
          <ol>
            {imported.map(
              (shortcut, position) =>
                shortcut && (
                  <ImportedShortcut
                    key={String(position)}
                    shortcut={shortcut}
                    isKnown={isKnownShortcut(shortcut, shortcuts)}
                  />
                ),
            )}
          </ol>
          <p class="insignificant">
            <small>
              {t("* Exists in current shortcuts")}
              <br />
              ⚠️ {t("List may not work if it's from a different account.")}
            </small>
          </p>
        </div>
      )}
      {state === "error" && (
        <p role="alert">
          <small>⚠️ {t("Invalid settings format")}</small>
        </p>
      )}
      <p class="shortcuts-buttons">
        {current.length > 0 && (
          <MenuConfirm
            confirmLabel={t("Append to current shortcuts?")}
            menuFooter={
              <div class="footer">
                {t("Only shortcuts that don’t exist in current shortcuts will be appended.")}
              </div>
            }
            onClick={append}
          >
            <button type="button" class="btn" disabled={!imported}>
              {t("Import & append…")}
            </button>
          </MenuConfirm>
        )}
        <MenuConfirm
          confirmLabel={current.length > 0 ? t("Override current shortcuts?") : t("Import shortcuts?")}
          menuItemClassName={current.length > 0 ? "danger" : undefined}
          onClick={replace}
        >
          <button type="button" class="btn" disabled={!imported}>
            {current.length > 0 ? t("or override…") : t("Import…")}
          </button>
        </MenuConfirm>
      </p>
    </section>
  );
}

interface ExportPartProps {
  shortcuts: Shortcuts;
  state: State;
  setState: (state: State) => void;
}

function ExportPart({ shortcuts, state, setState }: ExportPartProps) {
  const { settings } = useSnapshot(states);
  // Follows the current shortcuts on each render. When it is empty, the export buttons are
  // disabled and the details below are not shown.
  const code = writeCode(shortcuts);
  // Not every browser has canShare. Where it is missing the call gives undefined, and the share
  // button is left out.
  const canShare = Boolean(navigator.canShare?.({ text: code }));

  async function upload() {
    setState("cloud-uploading");
    try {
      // The notice about saving is passed as a callback, so uploadCode decides when it appears.
      // The notice that it is done follows only if something was written; the state goes back to
      // default in both cases.
      const isWritten = await uploadCode(code, () => showToastNotice(t("Saving shortcuts to server…")));
      if (isWritten) showToastNotice(t("Shortcuts saved"));
      setState("default");
    } catch {
      setState("error");
      showToastNotice(t("Unable to save shortcuts"));
    }
  }

  async function share() {
    try {
      await navigator.share({ text: code });
    } catch (error) {
      // Closing the browser's share dialog rejects with an AbortError. That is the user's choice,
      // so only other errors are reported.
      if (!(error instanceof DOMException && error.name === "AbortError")) {
        alert(t("Sharing doesn't seem to work."));
      }
    }
  }

  return (
    <section>
      <h3>
        <Icon icon="arrow-up-circle" /> {t("Export")}
      </h3>
      <p>
        <input
          type="text"
          class="block"
          value={code}
          readOnly
          aria-label={t("Export")}
          onClick={({ currentTarget }) => {
            if (!code) return;
            // Selecting the text first leaves it ready to be copied by hand if the clipboard
            // refuses.
            currentTarget.select();
            void copy(code, t("Shortcuts copied"), t("Unable to copy shortcuts"));
          }}
        />
      </p>
      <p class="shortcuts-buttons">
        <button
          type="button"
          class="btn small"
          disabled={!code}
          onClick={() => {
            states.showQrCodeModal = { text: code };
          }}
        >
          <Icon icon="qrcode" /> {t("QR code")}
        </button>
        {settings.shortcutSettingsCloudImportExport && (
          <button
            type="button"
            class="btn small"
            disabled={!code || state === "cloud-uploading"}
            title={t("Sync to server")}
            onClick={upload}
          >
            <Icon icon="cloud" alt={t("Sync to server")} />
            <Icon icon="arrow-up" size="s" />
          </button>
        )}
        <button
          type="button"
          class="btn small"
          disabled={!code}
          onClick={() => copy(code, t("Shortcut settings copied"), t("Unable to copy shortcut settings"))}
        >
          <Icon icon="clipboard" /> {t("Copy")}
        </button>
        {canShare && (
          <button type="button" class="btn small" disabled={!code} onClick={share}>
            <Icon icon="share" /> {t("Share")}
          </button>
        )}
      </p>
      {code && (
        <>
          <p>
            <small class="insignificant">
              {t("{0, plural, one {# character} other {# characters}}", [code.length])}
            </small>
          </p>
          <details>
            <summary>{t("Raw Shortcuts JSON")}</summary>
            <textarea rows={10} readOnly class="block" aria-label={t("Raw Shortcuts JSON")}>
              {JSON.stringify(shortcuts.filter(Boolean), null, 2)}
            </textarea>
          </details>
        </>
      )}
    </section>
  );
}

export interface ShortcutsImportExportProps {
  shortcuts: Shortcuts;
  onClose?: () => void;
}

/** Moves the shortcuts between devices and accounts, as a short text. */
export function ShortcutsImportExport({ shortcuts, onClose }: ShortcutsImportExportProps) {
  const { settings } = useSnapshot(states);
  // Held here rather than in a part, because both parts read and set it.
  const [state, setState] = useState<State>("default");
  const title = (
    <>
      {t("Import/Export")} <small class="insignificant">{t("Shortcuts")}</small>
    </>
  );
  return (
    <Sheet id="import-export-container" title={title} onClose={onClose}>
      <ImportPart shortcuts={shortcuts} state={state} setState={setState} onDone={() => onClose?.()} />
      <ExportPart shortcuts={shortcuts} state={state} setState={setState} />
      {settings.shortcutSettingsCloudImportExport && (
        <footer class="insignificant">
          <small>
            <Icon icon="cloud" /> {t("Import/export settings from/to server (Very experimental)")}
          </small>
        </footer>
      )}
    </Sheet>
  );
}
