import { ApiError } from "../../network/api.ts";

/** Whether this is how a server answers when asked for a thread whose post it doesn't have. */
export const isPostNotFound = (error: unknown): boolean =>
  error instanceof ApiError && error.status === 400 && error.data?.error === "NotFound";
