import { reloadPage } from "./leavePage.ts";
import { skipQuestion } from "./pageHold.ts";
import { listUnsent } from "./unsentStore.ts";

/**
 * "Back" can bring a page again as it was left, and Chromium shows pages that it has drawn before. Such a page is loaded
 * anew when it tells no longer what is true:
 * - The tab has signed out since, or goes on as somebody else: what the page shows is for nobody there.
 * - A later page has sent what was being written here, or has gone on with it: nobody sends it twice.
 * What is unsent on it is kept, or was given up.
 */
export function renewWhenOutdated(isForThisTab: () => boolean): void {
  let written = listUnsent();
  const renewIfOutdated = () => {
    if (isForThisTab()) {
      if (!written || listUnsent() === written) return;
    } else document.body.hidden = true;
    skipQuestion();
    void reloadPage();
  };
  document.addEventListener("prerenderingchange", renewIfOutdated);
  window.addEventListener("pagehide", () => {
    written = listUnsent();
  });
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted) renewIfOutdated();
  });
}
