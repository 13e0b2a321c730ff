import { isMissing } from "./isMissing.ts";

/** Removes something that may be gone already: an earlier try has done it when only its answer was lost. */
export async function removeOnce(work: PromiseLike<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
}
