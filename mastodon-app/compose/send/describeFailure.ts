import { getReason } from "../../core/api/getReason.ts";
import { t } from "../../core/i18n/t.ts";

export const describeFailure = (error: unknown): string =>
  getReason(error) ?? t("Your server gave no answer. What you wrote is still here: try again in a moment.");
