import { t } from "../../core/i18n/t.ts";

/** Why a search can miss posts that are there: few or none don't mean that nobody has written any. */
export const SearchGaps = () => (
  <>
    {t(
      "Some posts may be missing: your server only searches the posts of people who allow it, and those that you have interacted with.",
    )}
  </>
);
