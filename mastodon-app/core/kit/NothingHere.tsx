import { t } from "../i18n/t.ts";
import { Link } from "./links/Link.tsx";
import { useTitle } from "./useTitle.ts";

/** Stands at addresses that no page has. */
export function NothingHere() {
  // The window would go on under the name of the page before.
  useTitle(null, "*");
  return (
    <div class="state deck-container" tabIndex={-1}>
      <h1>{t("Nothing to see here.")}</h1>
      <Link to="/" class="btn plain">
        {t("Go home")}
      </Link>
    </div>
  );
}
