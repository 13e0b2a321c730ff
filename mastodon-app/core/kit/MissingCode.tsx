import { useEffect, useState } from "preact/hooks";
import { t } from "../i18n/t.ts";
import { reloadForCode, watchMissingCode } from "../util/missingCode.ts";
import "./MissingCode.css";

/**
 * Shown while buttons, menus or keys are missing because their code could not be fetched. It never reloads by itself:
 * somebody may be writing.
 */
export function MissingCode() {
  const [isMissing, setMissing] = useState(false);
  useEffect(() => watchMissingCode(() => setMissing(true)), []);
  return isMissing ? (
    <div class="missing-code" role="alert">
      {t("Error")}
      <button type="button" class="btn" onClick={() => void reloadForCode()}>
        {t("Try again")}
      </button>
    </div>
  ) : null;
}
