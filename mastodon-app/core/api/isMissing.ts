import { MastoHttpError } from "masto";

/** Whether a server has said that it has no such thing, or none that the user may see. */
export const isMissing = (error: unknown): boolean =>
  error instanceof MastoHttpError && (error.statusCode === 404 || error.statusCode === 410);

/** Gives null where a server doesn't know what it is asked for. Older ones lack whole lists. */
export async function nullIfMissing<Found>(work: PromiseLike<Found>): Promise<Found | null> {
  try {
    return await work;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
