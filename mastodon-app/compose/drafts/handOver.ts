import { t } from "../../core/i18n/t.ts";
import { handOver } from "../../core/shell/openComposer.ts";
import type { ComposeRequest } from "../../core/state/sheetRequests.ts";
import type { States } from "../../core/state/states.ts";
import { attempt } from "../../core/util/attempt.ts";
import { wait } from "../../core/util/wait.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";

const GAP_MS = 10;
const CHECK_INTERVAL_MS = 100;
const LONGEST_LOAD_MS = 15_000;

/** Phones and tablets have no windows side by side. */
export const hasWindows = () => {
  const { userAgent } = navigator;
  return !/Android|iPhone|iPad|iPod/.test(userAgent) || userAgent.includes("CrOS");
};

/** All that another composer needs to go on with this one's post. */
export function createHandOver(form: ComposeForm): ComposeRequest {
  const { editStatus, replyToStatus, replyMode } = form.request;
  return { editStatus, replyToStatus, replyMode, draftStatus: form.toDraft(), quoteStatus: form.activeQuote };
}

/** Whether the composer of a new window comes up; nothing does where the window is closed or its page can't be had. */
export async function isTakenOver(opened: Window): Promise<boolean> {
  for (let waited = 0; waited < LONGEST_LOAD_MS && !opened.closed; waited += CHECK_INTERVAL_MS) {
    if (attempt(() => opened.document.querySelector(".composer"))) return true;
    await wait(CHECK_INTERVAL_MS);
  }
  return false;
}

interface Opener {
  window: Window;
  states: States;
}

/** The page that opened this window, while it is open, shows the client and speaks for the same account. */
export function findOpener(): Opener | undefined {
  const opener: Window | null = window.opener;
  return (
    attempt(() => {
      if (!opener || opener.closed || opener.__ACCOUNT__ !== window.__ACCOUNT__) return undefined;
      return opener.__STATES__ && { window: opener, states: opener.__STATES__ };
    }) ?? undefined
  );
}

/**
 * Asks for the way back into the page that opened this window. Gives a function that moves the post there and resolves
 * once its composer is to be drawn; nothing when the post has to stay here.
 */
export function preparePopIn(form: ComposeForm): (() => Promise<void>) | undefined {
  const opener = findOpener();
  if (!opener) {
    alert(t("Looks like you closed the parent window."));
    return undefined;
  }
  const { states } = opener;
  if (states.showCompose) {
    if (states.composerState.publishing) {
      alert(
        t(
          "Looks like you already have a compose field open in the parent window and currently publishing. Please wait for it to be done and try again later.",
        ),
      );
      return undefined;
    }
    const question = t(
      "Looks like you already have a compose field open in the parent window. Popping in this window will discard the changes you made in the parent window. Continue?",
    );
    if (!confirm(question)) return undefined;
  }
  return async () => {
    handOver(createHandOver(form), opener.window);
    if (states.showCompose) {
      states.showCompose = false;
      await wait(GAP_MS);
    }
    states.composerState.minimized = false;
    states.showCompose = true;
  };
}
