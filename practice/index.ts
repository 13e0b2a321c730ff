import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { ServiceSettings } from "../bluesky-app/settings.ts";
import { settings as publicSettings } from "../bluesky-app/settings.ts";
import { startDatabase } from "./bluesky/database.ts";
import { installGate } from "./bluesky/gate.ts";
import { choosePorts, type Ports, requireFreePorts } from "./bluesky/ports.ts";
import { type PracticeAccount, seedNetwork } from "./bluesky/seed.ts";
import { type ReferenceServers, startReferenceServers } from "./bluesky/servers.ts";

export type { PracticeAccount } from "./bluesky/seed.ts";
export { PracticeControl } from "./control.ts";

/** Changes whenever the seed does, so that an older network is filled anew. */
const SEED_VERSION = "1";
const DEFAULT_FOLDER = join(dirname(fileURLToPath(import.meta.url)), "..", ".practice", "bluesky");

export interface PracticeNetwork {
  /** What the client is built with to talk to this network. */
  settings: ServiceSettings;
  accounts: PracticeAccount[];
  dataServerUrl: string;
  appViewUrl: string;
  /** Waits until everything written so far shows in the app view. */
  processAll(): Promise<void>;
  stop(): Promise<void>;
}

function createSettings(ports: Ports, servers: ReferenceServers): ServiceSettings {
  const appView = `http://localhost:${ports.appView}`;
  const services = `http://localhost:${ports.services}`;
  return {
    ...publicSettings,
    // Over plain HTTP no authorization server can be asked: the client signs in by password, as in the host app.
    hostAppHostName: "localhost",
    defaultHandleDomain: "test",
    labelerDid: servers.identities.labelerDid,
    appViewDid: servers.identities.appViewDid,
    alternativeAppViewDid: servers.identities.appViewDid,
    chatDid: `did:web:localhost%3A${ports.services}`,
    videoServiceDid: `did:web:localhost%3A${ports.services}`,
    publicAppViewUrl: appView,
    plcDirectoryUrl: servers.directoryUrl,
    linkCardUrl: services,
    ogCardUrl: services,
    cdnUrl: appView,
    networkCdnUrl: appView,
    constellationUrl: services,
    slingshotUrl: services,
    videoServiceUrl: services,
    gifServiceUrl: services,
    tenorGifProxyUrl: services,
    klipyGifProxyHostName: `localhost:${ports.services}`,
  };
}

async function readAccounts(path: string): Promise<PracticeAccount[] | null> {
  try {
    const stored: { seed: string; accounts: PracticeAccount[] } = JSON.parse(await readFile(path, "utf8"));
    return stored.seed === SEED_VERSION ? stored.accounts : null;
  } catch {
    return null;
  }
}

/** Starts the practice network for the Bluesky client, filled with people and posts. */
export async function startPractice({
  folder = DEFAULT_FOLDER,
}: {
  folder?: string;
} = {}): Promise<PracticeNetwork> {
  const ports = choosePorts();
  await requireFreePorts(ports);
  const accountsPath = join(folder, "accounts.json");
  let accounts = await readAccounts(accountsPath);
  // A network that was never filled to the end is started anew.
  if (!accounts) await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  const database = await startDatabase(folder, ports.database);
  const servers = await startReferenceServers(folder, database.url, ports);
  if (!accounts) {
    accounts = await seedNetwork(servers);
    await writeFile(accountsPath, JSON.stringify({ seed: SEED_VERSION, accounts }, null, 2));
  }
  if (servers.dataServer.server.server) installGate(servers.dataServer.server.server);
  if (servers.appView.server) installGate(servers.appView.server);
  return {
    settings: createSettings(ports, servers),
    accounts,
    dataServerUrl: servers.dataServer.url,
    appViewUrl: `http://localhost:${ports.appView}`,
    processAll: servers.processAll,
    async stop() {
      await servers.stop();
      await database.stop();
    },
  };
}
