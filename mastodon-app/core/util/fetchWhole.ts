import { askUntilBack } from "./leftPage.ts";

const LIMIT_MS = 15_000;

export interface WholeRequest extends RequestInit {
  /** For the whole answer */
  limitMs?: number;
}

/**
 * Asks a server for something that it may be asked for twice: within a time limit, and again when the answer was cut off because
 * its user had left the page, and is back.
 * @param read takes in the whole answer, also that of a refusal
 */
export const fetchWhole = <Content>(
  address: string | URL,
  read: (answer: Response) => Content | Promise<Content>,
  { limitMs = LIMIT_MS, signal, ...init }: WholeRequest = {},
): Promise<Content> =>
  askUntilBack(async () => {
    const limit = AbortSignal.timeout(limitMs);
    const answer = await fetch(address, {
      ...init,
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
    return read(answer);
  });
