import { speaksForTab } from "../storage/accounts.ts";

const skipQuestion = (event: Event) => event.stopImmediatePropagation();

/**
 * Back can bring a page again that somebody had left before they logged in, out or changed the account, as it was. It is loaded
 * anew: what it shows is nothing for the next visitor, and what is done there would be done as somebody else. What was being
 * written lies among the drafts of its account, so the browser needn't ask.
 */
export function leaveFormerAccount(reload = () => location.reload()): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    // A page without a name has not begun yet.
    if (!persisted || globalThis.__ACCOUNT__ === undefined || speaksForTab()) return;
    document.body.hidden = true;
    window.addEventListener("beforeunload", skipQuestion, true);
    reload();
  });
}
