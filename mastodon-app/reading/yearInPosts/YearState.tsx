/*
 * Turns the state of a year into a loader, an error with a way to retry, or a note. The states are
 * checked one after another and the first that fits is drawn.
 */
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import type { UiState } from "./useYear.ts";

interface YearStateProps {
  uiState: UiState;
  isPartial: boolean;
  /**
   * Like `isPartial`, this counts only once there are results; both can hold, and then both notes
   * are shown.
   */
  isEmpty: boolean;
  onRetry: () => void;
}

/** What there is to say of a year beside its posts */
export function YearState({ uiState, isPartial, isEmpty, onRetry }: YearStateProps) {
  if (uiState === "loading") {
    return (
      <p class="ui-state">
        <Loader />
      </p>
    );
  }
  if (uiState === "error") {
    return (
      <div class="state" role="alert">
        <p>{t("Unable to load posts.")}</p>
        <TryAgain onRetry={onRetry} />
      </div>
    );
  }
  if (uiState === "no-data") return <MissingPosts text="This year isn't kept on this device." />;
  // "default" and "generating" end here and draw nothing.
  if (uiState !== "results") return null;
  return (
    <>
      {isPartial && (
        <MissingPosts text="Not all posts of this year could be loaded. Regenerate it to get the others." />
      )}
      {isEmpty && <p class="state">{t("Nothing to see here yet.")}</p>}
    </>
  );
}

/**
 * Both notes lead to the start page, where a year can be generated or regenerated.
 */
const MissingPosts = ({ text }: { text: string }) => (
  <div class="state">
    <p>{text}</p>
    <Link class="btn" to="/yip">
      Year in Posts
    </Link>
  </div>
);
