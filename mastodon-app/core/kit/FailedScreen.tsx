import type { ComponentChildren } from "preact";
import { t } from "../i18n/t.ts";
import { Icon } from "./icons/Icon.tsx";
import { Link } from "./links/Link.tsx";
import { TryAgain } from "./TryAgain.tsx";

/** Stands where a page or a column could not be shown. */
export function FailedScreen({ onRetry, children }: { onRetry: () => void; children?: ComponentChildren }) {
  return (
    <div class="state deck-container" role="alert" tabIndex={-1}>
      <Icon icon="alert" size="xl" />
      <p>{t("Error")}</p>
      <TryAgain onRetry={onRetry} />
      {children}
    </div>
  );
}

/** The same for a whole page, which may have no menu. */
export const FailedPage = ({ onRetry }: { onRetry: () => void }) => (
  <FailedScreen onRetry={onRetry}>
    <Link to="/" class="text-link">
      {t("Go home")}
    </Link>
  </FailedScreen>
);
