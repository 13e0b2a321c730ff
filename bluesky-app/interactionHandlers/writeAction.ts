import { showToast, type ToastOptions } from "../core/page/toasts.ts";
import { SignedOutError } from "../network/api.ts";

interface WriteTexts {
  /** None says nothing: what the user sees has changed already. */
  success?: string;
  successOptions?: ToastOptions;
  failure: string;
}

/** Runs one write and tells the user how it went. Never fails: the answer says whether it was written. */
export async function runWrite(write: () => Promise<unknown>, texts: WriteTexts): Promise<boolean> {
  try {
    await write();
  } catch (error) {
    console.error(texts.failure, error);
    showToast(error instanceof SignedOutError ? error.message : texts.failure, { style: "error" });
    return false;
  }
  if (texts.success) showToast(texts.success, texts.successOptions);
  return true;
}
