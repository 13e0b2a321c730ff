import { useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { states } from "../../core/state/states.ts";
import { type AccountRecord, getAccounts, saveAccounts } from "../../core/storage/accounts.ts";
import { getCandidateKey, listCandidates } from "./accountsFile.ts";
import "./backup.css";

const SELECT_ALL_FROM = 4;

interface ImportAccountsSelectionProps {
  accounts: readonly AccountRecord[];
  onClose: () => void;
}

/** Which accounts of a file join those on this device. */
export function ImportAccountsSelection({ accounts, onClose }: ImportAccountsSelectionProps) {
  const [candidates] = useState(() => listCandidates(accounts, getAccounts()));
  const fresh = candidates.filter(({ isKnown }) => !isKnown);
  const [selected, setSelected] = useState<ReadonlySet<string>>(
    () => new Set(fresh.map(({ account }) => getCandidateKey(account))),
  );
  const [isImporting, setImporting] = useState(false);
  const chosen = fresh.filter(({ account }) => selected.has(getCandidateKey(account)));
  const selectedCount = chosen.length;
  const areAllSelected = selectedCount === fresh.length;

  function toggle(key: string) {
    const next = new Set(selected);
    if (!next.delete(key)) next.add(key);
    setSelected(next);
  }

  async function handleImport() {
    setImporting(true);
    try {
      // Another tab may have brought some of them meanwhile.
      await saveAccounts((stored) => {
        const known = new Set(stored.map(getCandidateKey));
        const added = chosen.map(({ account }) => account).filter((one) => !known.has(getCandidateKey(one)));
        return [...stored, ...added];
      });
      // A full storage takes nothing, and says nothing.
      const kept = new Set(getAccounts().map(getCandidateKey));
      if (!chosen.every(({ account }) => kept.has(getCandidateKey(account)))) throw new Error("Not stored");
      onClose();
      states.showImportExportAccounts = false;
      states.showAccounts = true;
    } catch {
      setImporting(false);
      showToastNotice(t("Import failed"));
    }
  }

  return (
    <Sheet id="import-accounts-container" title={t("Select accounts to import")} onClose={onClose}>
      {fresh.length >= SELECT_ALL_FROM && (
        <label class="import-account">
          <input
            type="checkbox"
            checked={areAllSelected}
            disabled={isImporting}
            onChange={() =>
              setSelected(
                areAllSelected ? new Set() : new Set(fresh.map(({ account }) => getCandidateKey(account))),
              )
            }
          />
          <b>{t("Select all")}</b>
        </label>
      )}
      <ul class="import-accounts">
        {candidates.map(({ account, isKnown }, index) => {
          const { info, instanceURL } = account;
          const key = getCandidateKey(account);
          const acct = info.acct.includes("@") ? info.acct : `${info.acct}@${instanceURL}`;
          return (
            <li key={`${key} ${index}`}>
              <label class="import-account">
                <input
                  type="checkbox"
                  checked={!isKnown && selected.has(key)}
                  disabled={isKnown || isImporting}
                  onChange={() => toggle(key)}
                />
                <Avatar url={info.avatarStatic} size="xxl" />
                <span class="import-account-name">
                  <NameText account={{ ...info, acct }} showAcct onClick={() => {}} />
                </span>
                {isKnown && <span class="tag">{t("Existing")}</span>}
              </label>
            </li>
          );
        })}
      </ul>
      <footer class="import-actions">
        <button type="button" class="btn plain" disabled={isImporting} onClick={onClose}>
          {t("Cancel")}
        </button>
        <Loader hidden={!isImporting} />
        <button
          type="button"
          class="btn primary"
          disabled={selectedCount === 0 || isImporting}
          onClick={() => void handleImport()}
        >
          {t("{selectedCount, plural, one {Import # account} other {Import # accounts}}", { selectedCount })}
        </button>
      </footer>
    </Sheet>
  );
}
