import { getErrorMessages } from "../services/util/getErrorMessages.ts";
import { toast } from "./toast.ts";

interface ProgressTexts {
  loading: string;
  success: string;
  /** Gets the reasons as one text. */
  getFailure: (error: string) => string;
}

/** One toast that goes with a step from beginning to end. Fails when the step does. */
export async function showProgress<T>(step: Promise<T>, texts: ProgressTexts): Promise<T> {
  const id = toast.loading(texts.loading);
  try {
    const result = await step;
    toast.success(texts.success, { id });
    return result;
  } catch (error) {
    toast.error(texts.getFailure(getErrorMessages(error).join("; ")), { id });
    throw error;
  }
}
