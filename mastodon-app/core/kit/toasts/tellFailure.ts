import { describeError } from "../../api/describeError.ts";
import { t } from "../../i18n/t.ts";
import { showToastNotice } from "./showToastNotice.ts";

/** Says why nothing has come of a press, where the page itself has no place for it. */
export const tellFailure = (error: unknown): void =>
  void showToastNotice(t("Error: {e}", { e: describeError(error) }));
