import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { AtpAgent } from "@atproto/api";
import * as bsky from "@atproto/bsky";
import { Secp256k1Keypair } from "@atproto/crypto";
import { mockNetworkUtilities, TestOzone, TestPds, TestPlc } from "@atproto/dev-env";
import { Client as DirectoryClient } from "@did-plc/lib";
import * as plc from "@did-plc/server";
import { keepCursor } from "./cursor.ts";
import type { Ports } from "./ports.ts";

const ADMIN_PASSWORD = "admin-pass";
const LABELER = { handle: "moderation.test", email: "moderation@practice.test", password: "practice" };

/** What has to stay the same from one start to the next: keys, and the names derived from them. */
interface Identities {
  appViewKey: string;
  appViewDid: string;
  labelerKey: string;
  labelerDid: string;
  rotationKey: string;
  recoveryKey: string;
}

export interface ReferenceServers {
  ports: Ports;
  identities: Identities;
  dataServer: TestPds;
  appView: bsky.BskyAppView;
  appViewDatabase: bsky.Database;
  subscription: bsky.RepoSubscription;
  labeler: TestOzone;
  directoryUrl: string;
  /** Waits until everything written so far shows in the app view. */
  processAll(): Promise<void>;
  stop(): Promise<void>;
}

async function createKey(): Promise<string> {
  const key = await Secp256k1Keypair.create({ exportable: true });
  return Buffer.from(await key.export()).toString("hex");
}
const importKey = (key: string) => Secp256k1Keypair.import(key, { exportable: true });

async function readIdentities(path: string): Promise<Partial<Identities>> {
  try {
    return JSON.parse(await readFile(path, "utf8"));
  } catch {
    return {};
  }
}

/** A process that was ended in the middle of a write leaves its lock behind, and the network has its folder to itself. */
async function removeLocks(folder: string): Promise<void> {
  const paths = await readdir(folder, { recursive: true });
  const locks = paths.filter((path) => path.endsWith(".lock"));
  await Promise.all(locks.map((path) => rm(join(folder, path), { recursive: true, force: true })));
}

function startDataServer(
  folder: string,
  ports: Ports,
  identities: Omit<Identities, "labelerDid">,
  labelerDid: string,
) {
  return TestPds.create({
    port: ports.dataServer,
    dataDirectory: join(folder, "repositories"),
    blobstoreDiskLocation: join(folder, "blobs"),
    plcRotationKeyK256PrivateKeyHex: identities.rotationKey,
    recoveryDidKey: identities.recoveryKey,
    serviceDid: `did:web:localhost%3A${ports.dataServer}`,
    didPlcUrl: `http://localhost:${ports.directory}`,
    bskyAppViewUrl: `http://localhost:${ports.appView}`,
    bskyAppViewDid: identities.appViewDid,
    // It answers by itself for what the app view doesn't know yet of the user's own writes.
    bskyAppViewCdnUrlPattern: `http://localhost:${ports.services}/img/%s/plain/%s/%s`,
    modServiceUrl: `http://localhost:${ports.labeler}`,
    modServiceDid: labelerDid,
    serviceName: "Practice data server",
    rateLimitsEnabled: false,
    // A busy machine may take its time; whoever wants an answer to fail says so to the gate.
    proxyHeadersTimeout: 60_000,
  });
}

async function createAppViewDid(
  directory: DirectoryClient,
  key: Secp256k1Keypair,
  ports: Ports,
): Promise<string> {
  const endpoint = `http://localhost:${ports.appView}`;
  const did = await directory.createDid({
    signingKey: key.did(),
    rotationKeys: [key.did()],
    handle: "appview.test",
    pds: endpoint,
    signer: key,
  });
  await directory.updateData(did, key, (data) => ({
    ...data,
    services: {
      ...data.services,
      bsky_notif: { type: "BskyNotificationService", endpoint },
      bsky_appview: { type: "BskyAppView", endpoint },
    },
  }));
  return did;
}

/** The labeler is an ordinary account whose document also names where labels and reports go. */
async function createLabelerAccount(
  dataServer: TestPds,
  directory: DirectoryClient,
  labelKey: Secp256k1Keypair,
  ports: Ports,
): Promise<string> {
  const agent = new AtpAgent({ service: dataServer.url });
  const { data } = await agent.createAccount(LABELER);
  const createdAt = new Date().toISOString();
  const writeOwn = (collection: string, record: Record<string, unknown>) =>
    agent.com.atproto.repo.putRecord({ repo: data.did, collection, rkey: "self", record });
  await writeOwn("app.bsky.actor.profile", { displayName: "Practice Moderation", createdAt });
  // Without it the account is no labeler to the app view, and nobody could send it a report.
  await writeOwn("app.bsky.labeler.service", {
    policies: {
      labelValues: ["!hide", "!warn", "porn", "sexual", "nudity", "graphic-media", "spam"],
      labelValueDefinitions: [
        {
          identifier: "spam",
          severity: "inform",
          blurs: "content",
          defaultSetting: "hide",
          locales: [{ lang: "en", name: "Spam", description: "Unwanted, repeated or unrelated posts." }],
        },
      ],
    },
    createdAt,
  });
  await directory.updateData(data.did, dataServer.ctx.plcRotationKey, (document) => ({
    ...document,
    verificationMethods: { ...document.verificationMethods, atproto_label: labelKey.did() },
    services: {
      ...document.services,
      atproto_labeler: { type: "AtprotoLabeler", endpoint: `http://localhost:${ports.labeler}` },
    },
  }));
  return data.did;
}

async function startAppView(folder: string, databaseUrl: string, ports: Ports, identities: Identities) {
  const schema = "app_view";
  const database = new bsky.Database({ url: databaseUrl, schema, poolSize: 10 });
  const migrations = new bsky.Database({ url: databaseUrl, schema });
  await migrations.migrateToLatestOrThrow();
  await migrations.close();
  const directoryUrl = `http://localhost:${ports.directory}`;
  const data = await bsky.DataPlaneServer.create(database, ports.appViewData, directoryUrl);
  const sync = await bsky.MockBsync.create(database, ports.appViewSync);
  const config = new bsky.ServerConfig({
    version: "practice",
    port: ports.appView,
    didPlcUrl: directoryUrl,
    publicUrl: `http://localhost:${ports.appView}`,
    serverDid: identities.appViewDid,
    alternateAudienceDids: [],
    dataplaneUrls: [`http://localhost:${ports.appViewData}`],
    dataplaneHttpVersion: "1.1",
    bsyncUrl: `http://localhost:${ports.appViewSync}`,
    bsyncHttpVersion: "1.1",
    searchUrl: `http://localhost:${ports.services}`,
    topicsUrl: `http://localhost:${ports.services}`,
    cdnUrl: `http://localhost:${ports.services}/img`,
    videoPlaylistUrlPattern: `http://localhost:${ports.services}/watch/%s/%s/playlist.m3u8`,
    videoThumbnailUrlPattern: `http://localhost:${ports.services}/watch/%s/%s/thumbnail.jpg`,
    modServiceDid: identities.labelerDid,
    labelsFromIssuerDids: [identities.labelerDid],
    bigThreadUris: new Set(),
    maxThreadParents: 50,
    disableSsrfProtection: true,
    searchTagsHide: new Set(),
    threadTagsBumpDown: new Set(),
    threadTagsHide: new Set(),
    visibilityTagHide: "",
    visibilityTagRankPrefix: "",
    debugFieldAllowedDids: new Set(),
    draftsLimit: 500,
    adminPasswords: [ADMIN_PASSWORD],
    etcdHosts: [],
  } as unknown as ConstructorParameters<typeof bsky.ServerConfig>[0]);
  const signingKey = await importKey(identities.appViewKey);
  const server = bsky.BskyAppView.create({ config, signingKey });
  const subscription = new bsky.RepoSubscription({
    service: `ws://localhost:${ports.dataServer}`,
    db: database,
    idResolver: data.idResolver,
  });
  const saveCursor = keepCursor(subscription, join(folder, "cursor"));
  await server.start();
  const stop = async () => {
    await server.destroy();
    await sync.destroy();
    await data.destroy();
    await subscription.destroy();
    saveCursor();
    await database.close();
  };
  return { server, database, data, subscription, stop };
}

/** Starts the network's own reference servers, or starts them again over what `folder` holds. */
export async function startReferenceServers(
  folder: string,
  databaseUrl: string,
  ports: Ports,
): Promise<ReferenceServers> {
  await mkdir(join(folder, "repositories"), { recursive: true });
  await removeLocks(join(folder, "repositories"));
  await mkdir(join(folder, "blobs"), { recursive: true });
  const identitiesPath = join(folder, "identities.json");
  const known = await readIdentities(identitiesPath);

  const directoryDatabase = plc.Database.postgres({ url: databaseUrl, schema: "directory" });
  await directoryDatabase.migrateToLatestOrThrow();
  const directoryServer = await TestPlc.create({ port: ports.directory, db: directoryDatabase } as Parameters<
    typeof TestPlc.create
  >[0]);
  const directory = new DirectoryClient(directoryServer.url);

  const appViewKey = known.appViewKey ?? (await createKey());
  const labelerKey = known.labelerKey ?? (await createKey());
  const keys = {
    appViewKey,
    labelerKey,
    rotationKey: known.rotationKey ?? (await createKey()),
    recoveryKey: known.recoveryKey ?? (await Secp256k1Keypair.create()).did(),
    appViewDid: known.appViewDid ?? (await createAppViewDid(directory, await importKey(appViewKey), ports)),
  };
  let dataServer = await startDataServer(folder, ports, keys, known.labelerDid ?? "did:example:none");
  let { labelerDid } = known;
  if (!labelerDid) {
    labelerDid = await createLabelerAccount(dataServer, directory, await importKey(labelerKey), ports);
    await dataServer.close();
    dataServer = await startDataServer(folder, ports, keys, labelerDid);
  }
  const identities: Identities = { ...keys, labelerDid };
  // The data server still remembers the document as it was before it named the labeler, and forwards no reports.
  await dataServer.ctx.idResolver.did.resolve(labelerDid, true);

  const appView = await startAppView(folder, databaseUrl, ports, identities);
  mockNetworkUtilities(dataServer, {
    ctx: appView.server.ctx,
    dataplane: appView.data,
  } as unknown as Parameters<typeof mockNetworkUtilities>[1]);
  void appView.subscription.start();
  const labeler = await TestOzone.create({
    port: ports.labeler,
    plcUrl: directoryServer.url,
    signingKey: await importKey(labelerKey),
    serverDid: labelerDid,
    dbPostgresSchema: "labeler",
    dbPostgresUrl: databaseUrl,
    appviewUrl: `http://localhost:${ports.appView}`,
    appviewDid: identities.appViewDid,
    appviewPushEvents: true,
    pdsUrl: dataServer.url,
    pdsDid: dataServer.ctx.cfg.service.did,
    adminDids: [labelerDid],
  } as unknown as Parameters<typeof TestOzone.create>[0]);
  await writeFile(identitiesPath, JSON.stringify(identities, null, 2));
  // Otherwise they report every page that is closed before its pictures have come.
  for (const { app } of [dataServer.server, appView.server]) app.set("env", "test");

  const processAll = async () => {
    await dataServer.processAll();
    await labeler.processAll();
    const last = await dataServer.ctx.sequencer.curr();
    for (let turn = 0; last && turn < 2000; turn++) {
      await appView.subscription.processAll();
      const cursor = await appView.subscription.runner.getCursor();
      if (cursor && cursor >= last) return;
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
  };
  return {
    ports,
    identities,
    dataServer,
    appView: appView.server,
    appViewDatabase: appView.database,
    subscription: appView.subscription,
    labeler,
    directoryUrl: directoryServer.url,
    processAll,
    async stop() {
      await labeler.close();
      // The first time it may still set a timer, which would keep the process for minutes.
      await labeler.daemon.ctx.strikeExpiryProcessor.destroy();
      await appView.stop();
      await dataServer.close();
      await directoryServer.close();
    },
  };
}

/** As the network's moderation does it: the account's own server goes on serving it, and nobody sees what it says. */
export async function suspendAccount({ ports }: ReferenceServers, did: string): Promise<void> {
  const answer = await fetch(`http://localhost:${ports.appView}/xrpc/com.atproto.admin.updateSubjectStatus`, {
    method: "POST",
    headers: {
      "content-type": "application/json",
      authorization: `Basic ${Buffer.from(`admin:${ADMIN_PASSWORD}`).toString("base64")}`,
    },
    body: JSON.stringify({
      subject: { $type: "com.atproto.admin.defs#repoRef", did },
      takedown: { applied: true, ref: "practice" },
    }),
  });
  if (!answer.ok) throw new Error(`The app view did not suspend ${did}: ${await answer.text()}`);
}
