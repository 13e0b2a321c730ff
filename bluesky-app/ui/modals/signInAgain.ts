import { linkToLogin } from "../../core/navigation.ts";
import { leaveTo } from "../../core/pageLife/leavePage.ts";
import { isOneWindow, skipQuestion } from "../../core/utils.ts";
import { SignedOutError } from "../../network/api.ts";
import { confirmModal } from "./confirmModal.ts";

async function ask(): Promise<void> {
  const isWanted = await confirmModal("What you have written is kept. Sign in again to go on with it.", {
    title: "You have been signed out",
    confirmButtonText: "Sign in",
  });
  if (!isWanted) return;
  skipQuestion();
  await leaveTo(linkToLogin());
}

/**
 * For something written that could not go out. Where there are no tabs, the way to the sign-in leads through the page that
 * holds it. Gives whether this is why it failed, and the user has been told.
 */
export function offerSignIn(error: unknown): boolean {
  const isOffered = error instanceof SignedOutError && isOneWindow();
  if (isOffered) void ask();
  return isOffered;
}
