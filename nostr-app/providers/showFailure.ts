import { getErrorMessages } from "../services/util/getErrorMessages.ts";
import { toast } from "./toast.ts";

const DURATION_MS = 10_000;

/** Says what could not be done, and why: a toast for each reason. */
export function showFailure(whatFailed: string, error: unknown, unknownReason?: string): void {
  for (const message of getErrorMessages(error, unknownReason)) {
    toast.error(`${whatFailed}: ${message}`, { duration: DURATION_MS });
  }
}
