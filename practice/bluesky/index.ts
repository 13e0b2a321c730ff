import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { ServiceSettings } from "../../bluesky-app/settings.ts";
import { settings as publicSettings } from "../../bluesky-app/settings.ts";
import type { PracticeNetwork, PracticeOptions } from "../network.ts";
import { requireFreePorts } from "../ports.ts";
import { installGate } from "../shared/gate.ts";
import { findUsableFolder, startDatabase } from "./database.ts";
import { acceptLargeImages } from "./imageLimits.ts";
import { startOnLoopback } from "./loopback.ts";
import { choosePorts, getServicesDid } from "./ports.ts";
import { type PracticeAccount, type SeededNetwork, seedNetwork } from "./seed.ts";
import { type ReferenceServers, startReferenceServers } from "./servers.ts";
import { startServices } from "./services.ts";
import { ignoreStrayErrors } from "./strayErrors.ts";

const NETWORK_HANDLE = "commons.test";
/** Lives on a newer server, as it were. */
const LARGE_IMAGES_HANDLE = "pavel.test";
const DEFAULT_FOLDER = join(import.meta.dirname, "../../.practice/bluesky");

export interface BlueskyNetwork extends PracticeNetwork {
  settings: ServiceSettings;
  accounts: PracticeAccount[];
  urls: {
    dataServer: string;
    appView: string;
    /** Chat, video, pictures and all other services beside the reference servers. */
    services: string;
  };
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

/** Changes whenever the seed does, or how it is stored, so that an older network is filled anew. */
async function createSeedVersion(): Promise<string> {
  const paths = ["servers.ts", "seed.ts"].map((name) => join(import.meta.dirname, name));
  for (const name of ["seed", "../shared", "../sqlite"]) {
    const folder = join(import.meta.dirname, name);
    const entries = await readdir(folder, { withFileTypes: true });
    const names = entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
    paths.push(...names.sort().map((each) => join(folder, each)));
  }
  const hash = createHash("sha1");
  for (const path of paths) hash.update(await readFile(path));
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
export async function startPractice(options: PracticeOptions): Promise<BlueskyNetwork> {
  // The reference servers use what their packages call outdated; nobody here can act on it.
  process.noDeprecation = true;
  ignoreStrayErrors();
  const ports = choosePorts(options.portBase);
  await requireFreePorts({ ...ports });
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
  if (servers.dataServer.server.server) {
    const withLargeImages = seeded.accounts.filter(({ handle }) => handle === LARGE_IMAGES_HANDLE);
    acceptLargeImages(
      servers.dataServer.server.server,
      withLargeImages.map(({ did }) => did),
    );
    installGate(servers.dataServer.server.server);
  }
  if (servers.appView.server) installGate(servers.appView.server);
  return {
    settings: createSettings(servers, seeded.accounts),
    accounts: seeded.accounts,
    urls: {
      dataServer: servers.dataServer.url,
      appView: `http://localhost:${ports.appView}`,
      services: `http://localhost:${ports.services}`,
    },
    async stop() {
      await services.stop();
      await servers.stop();
      await database.stop();
    },
  };
}
