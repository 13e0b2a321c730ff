import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { client as bluesky } from "../bluesky-app/client.config.ts";
import { client as mastodon } from "../mastodon-app/client.config.ts";
import { client as nostr } from "../nostr-app/client.config.ts";
import type { ClientDescription } from "./clientDescription.ts";

export const clients: readonly ClientDescription[] = [bluesky, mastodon, nostr];

export const getFolder = ({ name }: ClientDescription): string =>
  resolve(import.meta.dirname, "..", `${name}-app`);

/** Whether the client has a page to open; until then only its practice network can be started. */
export const hasPage = (client: ClientDescription): boolean =>
  existsSync(join(getFolder(client), "index.html"));

/** What Vitest calls a client's tests of one kind; those of the first client have the short names. */
export const getProjectName = ({ name }: ClientDescription, kind: "browser" | "flow"): string =>
  name === "bluesky" ? kind : `${name} ${kind}`;

export function getClient(name: string): ClientDescription {
  const client = clients.find((each) => each.name === name);
  if (client) return client;
  throw new Error(`No client "${name}"; there are ${clients.map((each) => each.name).join(", ")}.`);
}

/** The clients that the command line names, or all. A wrong name ends the process with a word. */
export function readChosenClients(): readonly ClientDescription[] {
  const names = process.argv.slice(2);
  try {
    return names.length > 0 ? names.map(getClient) : clients;
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exit(2);
  }
}
