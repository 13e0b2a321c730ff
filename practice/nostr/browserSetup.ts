import type { TestProject } from "vitest/node";
import { startRelays } from "./relays/relayServer.ts";

/** Relays outside the browser, for tests that run inside it. */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  const relays = await startRelays([]);
  project.provide("relayPort", relays.port);
  return () => relays.stop();
}
