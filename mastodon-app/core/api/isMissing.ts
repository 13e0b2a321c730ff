import { MastoHttpError } from "masto";

/** Whether a server has said that it has no such thing, or none that the user may see. */
export const isMissing = (error: unknown): boolean =>
  error instanceof MastoHttpError && (error.statusCode === 404 || error.statusCode === 410);
