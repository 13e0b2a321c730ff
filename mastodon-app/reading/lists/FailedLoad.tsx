import { isMissing } from "../../core/api/isMissing.ts";
import { t } from "../../core/i18n/t.ts";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

export interface FailedLoadProps {
  text: string | undefined;
  error: unknown;
  /** What it means that the server knows of none; as a rule the one thing is gone. */
  missingText?: string;
  onRetry: () => void;
}

/** Stands where the one thing that a page is about could not be loaded, or isn't there. */
export const FailedLoad = ({ text, error, missingText, onRetry }: FailedLoadProps) => (
  <div class="state" role="alert">
    <p>{text}</p>
    {isMissing(error) && <p>{missingText ?? t("It doesn't exist, or only some people may see it.")}</p>}
    <TryAgain onRetry={onRetry} />
  </div>
);
