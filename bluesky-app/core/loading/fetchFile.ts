import { waitForNetwork, withTimeout } from "../utils/waiting/waiting.ts";

/** A line can fall silent without an end; the slowest that goes on brings a file sooner. */
const PATIENCE_MS = 120_000;

/** One of the client's own files, however often the network goes meanwhile; `null` when the server doesn't give it. */
export async function fetchFile(address: string): Promise<ArrayBuffer | null> {
  const fetching = withTimeout(async (signal) => {
    const answer = await fetch(address, { signal });
    const file = await answer.arrayBuffer();
    return answer.ok ? file : null;
  }, PATIENCE_MS);
  try {
    return await fetching;
  } catch {
    await waitForNetwork();
    return fetchFile(address);
  }
}
