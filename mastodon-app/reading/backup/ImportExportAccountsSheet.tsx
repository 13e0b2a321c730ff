import { useState } from "preact/hooks";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { type AccountRecord, getAccounts } from "../../core/storage/accounts.ts";
import { askUntilBack } from "../../core/util/leftPage.ts";
import { readAccountsFile, writeAccountsFile } from "./accountsFile.ts";
import { downloadFile } from "./downloadFile.ts";
import { ImportAccountsSelection } from "./ImportAccountsSelection.tsx";
import "./backup.css";

export interface ImportExportAccountsSheetProps {
  /** There is nothing to export. */
  exportDisabled?: boolean;
  onClose: () => void;
}

/** Moves the list of accounts from device to device, without the right to speak for them. */
export function ImportExportAccountsSheet({ exportDisabled, onClose }: ImportExportAccountsSheetProps) {
  const [mode, setMode] = useState<"default" | "exporting" | "importing" | "error">("default");
  const [accounts, setAccounts] = useState<readonly AccountRecord[] | null>(null);
  const [isDraggedOver, setDraggedOver] = useState(false);
  const count = getAccounts().length;

  function handleExport() {
    setMode("exporting");
    try {
      downloadFile(writeAccountsFile(getAccounts(), new Date()));
      onClose();
    } catch {
      setMode("error");
      showToastNotice(t("Export failed"));
    }
  }

  async function read(file: File | undefined) {
    if (!file) return;
    setMode("importing");
    try {
      setAccounts(readAccountsFile(await askUntilBack(() => file.text())));
      setMode("default");
    } catch {
      setMode("error");
      showToastNotice(t("Import failed"));
    }
  }

  return (
    <Sheet
      id="import-export-accounts-container"
      title={
        <RichText
          text="Import/Export <0>Accounts</0>"
          components={[<small key="accounts" class="ib insignificant" />]}
        />
      }
      onClose={onClose}
      onDragOver={(event) => {
        event.preventDefault();
        setDraggedOver(true);
      }}
      onDragLeave={() => setDraggedOver(false)}
      onDrop={(event) => {
        event.preventDefault();
        setDraggedOver(false);
        void read(event.dataTransfer?.files[0]);
      }}
    >
      <div class="backup-choices">
        <label class={`btn plain${isDraggedOver ? " drag-over" : ""}`}>
          <Icon icon="arrow-down-circle" size="l" />
          <span>
            {t("Import")}
            <small>{t("Select file…")}</small>
          </span>
          <input
            type="file"
            accept=".json"
            disabled={mode === "importing"}
            onChange={({ currentTarget }) => {
              void read(currentTarget.files?.[0]);
              // The same file can be chosen again.
              currentTarget.value = "";
            }}
          />
        </label>
        {!exportDisabled && (
          <button
            type="button"
            class="btn plain"
            disabled={mode === "exporting" || count === 0}
            onClick={handleExport}
          >
            <Icon icon="arrow-up-circle" size="l" />
            <span>
              {t("Export")}
              <small>{t("{0, plural, one {# account} other {# accounts}}", [count])}</small>
            </span>
          </button>
        )}
      </div>
      <p class="insignificant">
        <small>
          {t(
            "No login information or account access details are stored in the exported files. You will need to log in again for each account after importing.",
          )}
        </small>
      </p>
      {accounts && (
        <ModalSheet onClose={() => setAccounts(null)}>
          <ImportAccountsSelection accounts={accounts} onClose={() => setAccounts(null)} />
        </ModalSheet>
      )}
    </Sheet>
  );
}
