import { getReason } from "../../core/api/getReason.ts";
import { t } from "../../core/i18n/t.ts";

export const describeFailure = (error: unknown): string =>
  getReason(error) ?? t("Your server gave no answer. What you wrote is still here: try again in a moment.");

/** For an edit that has taken in what another device has written. */
export const tellBothVersions = () =>
  alert(
    t("This post was also changed elsewhere. Here are both versions: keep what you want and send it again."),
  );
