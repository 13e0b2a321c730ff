import { t } from "../i18n/t.ts";
import { reloadForCode } from "../util/missingCode.ts";
import { Loader } from "./Loader.tsx";
import { LongWait } from "./LongWait.tsx";

/**
 * Stands for a part of the client that is on its way. On a line that has died the browser waits for it for minutes, and
 * asks no second time before that: only a reload brings it sooner.
 */
export const CodeLoader = ({ abrupt = false }: { abrupt?: boolean }) => (
  <>
    <Loader abrupt={abrupt} />
    <LongWait>
      <button type="button" class="btn" onClick={() => void reloadForCode()}>
        {t("Try again")}
      </button>
    </LongWait>
  </>
);
