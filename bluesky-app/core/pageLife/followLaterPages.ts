import { listUnsent } from "../utils.ts";
import { reloadPage, skipQuestion } from "./leavePage.ts";

/**
 * "Back" can bring a page as it was left, with what was being written there. When a later page has sent that since, or has
 * gone on with it, the page is loaded anew: nobody sends it twice.
 */
export function followLaterPages(): void {
  let left = "";
  window.addEventListener("pagehide", () => {
    left = listUnsent();
  });
  window.addEventListener("pageshow", ({ persisted }) => {
    if (!persisted || !left || listUnsent() === left) return;
    skipQuestion();
    void reloadPage();
  });
}
