import { simplifyUrl } from "./urlTests.ts";

/** What every upload that the user has stopped fails with; no other server is tried then. */
export const UPLOAD_ABORTED_MESSAGE = "Upload aborted";

/** No server has answered. */
export class NoUploadAnswerError extends Error {
  override name = "NoUploadAnswerError";
  constructor() {
    super("Network error");
  }
}

/** Answers of media servers that can't be asked beforehand. The upload goes on. */
export const NO_PREFLIGHT_STATUSES: readonly number[] = [404, 405, 501];

export const UPLOAD_ERROR_MESSAGES: Readonly<Record<number, string>> = {
  400: "Bad request",
  401: "Unauthorized",
  402: "Payment required",
  403: "Forbidden",
  413: "File is too large",
  415: "Unsupported file type",
  429: "Too many requests",
};

const MAX_REASON_LENGTH = 300;

/** Says which server refused a file, and why: in its own words when it gives any. */
export function describeRejectedUpload(serverUrl: string, status: number, serverReason = ""): string {
  const general = status >= 500 ? "Server error" : status >= 400 ? "Upload rejected" : "";
  const reason = serverReason.trim().slice(0, MAX_REASON_LENGTH) || UPLOAD_ERROR_MESSAGES[status] || general;
  return `${simplifyUrl(serverUrl)} (${status})${reason && `: ${reason}`}`;
}
