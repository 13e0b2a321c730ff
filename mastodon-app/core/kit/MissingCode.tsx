import { useSyncExternalStore } from "preact/compat";
import { t } from "../i18n/t.ts";
import { isCodeMissing, reloadForCode, watchMissingCode } from "../util/missingCode.ts";
import "./MissingCode.css";

/**
 * Shown while buttons, menus or keys are missing because their code could not be fetched. It never reloads by itself:
 * somebody may be writing.
 */
export function MissingCode() {
  return useSyncExternalStore(watchMissingCode, isCodeMissing) ? (
    <div class="missing-code" role="alert">
      {t("Error")}
      <button type="button" class="btn" onClick={() => void reloadForCode()}>
        {t("Try again")}
      </button>
    </div>
  ) : null;
}
