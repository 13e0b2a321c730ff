import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { ServiceSettings } from "../bluesky-app/settings.ts";
import { settings as publicSettings } from "../bluesky-app/settings.ts";
import { findUsableFolder, startDatabase } from "./bluesky/database.ts";
import { installGate } from "./bluesky/gate.ts";
import { startOnLoopback } from "./bluesky/loopback.ts";
import { choosePorts, getServicesDid, requireFreePorts } from "./bluesky/ports.ts";
import { type PracticeAccount, type SeededNetwork, seedNetwork } from "./bluesky/seed.ts";
import { type ReferenceServers, startReferenceServers } from "./bluesky/servers.ts";
import { startServices } from "./bluesky/services.ts";
import { ignoreStrayErrors } from "./bluesky/strayErrors.ts";

export type { PracticeAccount } from "./bluesky/seed.ts";
export { PracticeControl } from "./control.ts";

const NETWORK_HANDLE = "commons.test";
const DEFAULT_FOLDER = join(import.meta.dirname, "..", ".practice", "bluesky");

export interface PracticeNetwork {
  /** What the client is built with to talk to this network. */
  settings: ServiceSettings;
  accounts: PracticeAccount[];
  /** Addresses of the posts that have a name in the seed. */
  posts: Record<string, string>;
  dataServerUrl: string;
  appViewUrl: string;
  /** Waits until everything written so far shows in the app view. */
  processAll(): Promise<void>;
  stop(): Promise<void>;
}

function createSettings(servers: ReferenceServers, accounts: PracticeAccount[]): ServiceSettings {
  const { ports } = servers;
  const networkAccount = accounts.find(({ handle }) => handle === NETWORK_HANDLE);
  const appView = `http://localhost:${ports.appView}`;
  const services = `http://localhost:${ports.services}`;
  return {
    ...publicSettings,
    // Over plain HTTP no authorization server can be asked: the client signs in by password, as in the host app.
    hostAppHostName: "localhost",
    defaultHandleDomain: "test",
    networkAccountDid: networkAccount?.did ?? "",
    networkAccountHandle: NETWORK_HANDLE,
    labelerDid: servers.identities.labelerDid,
    appViewDid: servers.identities.appViewDid,
    alternativeAppViewDid: servers.identities.appViewDid,
    chatDid: getServicesDid(ports),
    videoServiceDid: getServicesDid(ports),
    publicAppViewUrl: appView,
    plcDirectoryUrl: servers.directoryUrl,
    linkCardUrl: services,
    ogCardUrl: services,
    cdnUrl: services,
    networkCdnUrl: services,
    constellationUrl: services,
    slingshotUrl: services,
    videoServiceUrl: services,
    pluginRegistryUrl: `${services}/plugins/registry.json`,
    pluginRawFileUrl: `${services}/plugins/files`,
    gifServiceUrl: services,
    tenorGifProxyUrl: `${services}/tenor`,
    // The client exchanges only the host's name, so that both names must answer on the same port.
    klipyMediaHostName: "klipy.localhost",
    klipyGifProxyHostName: "localhost",
    pushService: { id: "practice", displayName: "Practice push", serviceDid: getServicesDid(ports) },
  };
}

/** Changes whenever the seed does, so that an older network is filled anew. */
async function createSeedVersion(): Promise<string> {
  const folder = join(import.meta.dirname, "bluesky");
  const names = (await readdir(join(folder, "seed"))).sort().map((name) => join("seed", name));
  const hash = createHash("sha1");
  for (const name of ["servers.ts", "seed.ts", ...names]) hash.update(await readFile(join(folder, name)));
  return hash.digest("hex");
}

async function readSeeded(path: string, seedVersion: string): Promise<SeededNetwork | null> {
  try {
    const stored: SeededNetwork & { seed: string } = JSON.parse(await readFile(path, "utf8"));
    return stored.seed === seedVersion ? stored : null;
  } catch {
    return null;
  }
}

/** Starts the practice network for the Bluesky client, filled with people and posts. */
export async function startPractice(options: { folder?: string } = {}): Promise<PracticeNetwork> {
  // The reference servers use what their packages call outdated; nobody here can act on it.
  process.noDeprecation = true;
  ignoreStrayErrors();
  const ports = choosePorts();
  await requireFreePorts(ports);
  const folder = await findUsableFolder(resolve(options.folder ?? DEFAULT_FOLDER));
  const seededPath = join(folder, "seeded.json");
  const seedVersion = await createSeedVersion();
  let seeded = await readSeeded(seededPath, seedVersion);
  // A network that was never filled to the end is started anew.
  if (!seeded) await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  const database = await startDatabase(folder, ports.database);
  const servers = await startOnLoopback(() => startReferenceServers(folder, database.url, ports));
  const services = await startOnLoopback(() => startServices(folder, servers));
  if (!seeded) {
    seeded = await seedNetwork(servers, services.chats);
    await writeFile(seededPath, JSON.stringify({ seed: seedVersion, ...seeded }, null, 2));
  }
  if (servers.dataServer.server.server) installGate(servers.dataServer.server.server);
  if (servers.appView.server) installGate(servers.appView.server);
  return {
    settings: createSettings(servers, seeded.accounts),
    accounts: seeded.accounts,
    posts: seeded.posts,
    dataServerUrl: servers.dataServer.url,
    appViewUrl: `http://localhost:${ports.appView}`,
    processAll: servers.processAll,
    async stop() {
      await services.stop();
      await servers.stop();
      await database.stop();
    },
  };
}
