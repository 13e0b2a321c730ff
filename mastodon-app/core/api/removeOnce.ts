import { MastoHttpError } from "masto";

/** Removes something that may be gone already: an earlier try has done it when only its answer was lost. */
export async function removeOnce(work: PromiseLike<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    if (!(error instanceof MastoHttpError && error.statusCode === 404)) throw error;
  }
}
