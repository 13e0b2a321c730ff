import type { ComponentChildren } from "preact";
import { t } from "../i18n/t.ts";
import { Icon } from "./icons/Icon.tsx";
import { TryAgain } from "./TryAgain.tsx";

/** Stands where a page or a column could not be shown. */
export function FailedScreen({ onRetry, children }: { onRetry: () => void; children?: ComponentChildren }) {
  return (
    <div class="state deck-container" role="alert" tabIndex={-1}>
      <Icon icon="alert" size="xl" />
      <p>{t("Unable to load posts.")}</p>
      <TryAgain onRetry={onRetry} />
      {children}
    </div>
  );
}
