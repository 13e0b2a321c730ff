import { t } from "../i18n/t.ts";
import { Link } from "./links/Link.tsx";

/** Stands at addresses that no page has. */
export const NothingHere = () => (
  <div class="state deck-container" tabIndex={-1}>
    <h1>{t("Nothing to see here.")}</h1>
    <Link to="/" class="btn plain">
      {t("Go home")}
    </Link>
  </div>
);
