import { html } from "lit-html";
import { linkToListFromUri } from "../core/navigation.ts";
import { showToast, type ToastOptions } from "../core/page/toasts.ts";
import { HeldByListError } from "../dataLayer/mutations/heldByList.ts";
import { explainWayOut } from "../network/api.ts";

const EXPLANATION_DURATION_MS = 8000;

interface WriteTexts {
  /** None says nothing: what the user sees has changed already. */
  success?: string;
  successOptions?: ToastOptions;
  failure: string;
}

/** What the user can do something about. */
function explain(error: unknown): unknown {
  if (error instanceof HeldByListError) {
    const { list } = error;
    const name = list
      ? html`the moderation list <a href=${linkToListFromUri(list.uri)}>${list.name}</a>`
      : "a moderation list";
    return html`It's on ${name}: unmute or unblock that first.`;
  }
  return explainWayOut(error);
}

/** Tells that a write has failed, and why where that helps. */
export function showFailedWrite(failure: string, error: unknown): void {
  console.error(failure, error);
  const reason = explain(error);
  if (!reason) showToast(failure, { style: "error" });
  else
    showToast(html`<span>${failure}. ${reason}</span>`, { style: "error", timeout: EXPLANATION_DURATION_MS });
}

/** Runs one write and tells the user how it went. Never fails: the answer says whether it was written. */
export async function runWrite(write: () => Promise<unknown>, texts: WriteTexts): Promise<boolean> {
  try {
    await write();
  } catch (error) {
    showFailedWrite(texts.failure, error);
    return false;
  }
  if (texts.success) showToast(texts.success, texts.successOptions);
  return true;
}
