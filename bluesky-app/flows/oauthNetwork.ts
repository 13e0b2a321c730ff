import { mkdtemp, rm } from "node:fs/promises";
import { type IncomingMessage, request, type Server, type ServerResponse } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { mockResolvers, TestPds } from "@atproto/dev-env";
import { type Browser, chromium } from "playwright-core";
import { findChromium } from "../../tools/chromium.ts";
import { serveSite } from "../../tools/serve.ts";
import { buildSite } from "../build/buildSite.ts";
import { getNetwork } from "./network.ts";
import { createSelfSignedCertificate } from "./selfSignedCertificate.ts";

/*
 * Authorization servers accept clients at public HTTPS addresses only. These names never exist outside a home
 * network, and no two of them are the same site to a browser.
 */
const APP_HOST = "app.home.arpa";
const DATA_SERVER_HOST = "pds.home.arpa";
/** Reads without an account, and the handles of both data servers. */
const PUBLIC_HOST = "public.home.arpa";

export const APP_URL = `https://${APP_HOST}`;
export const DATA_SERVER_URL = `https://${DATA_SERVER_HOST}`;

export interface OauthNetwork {
  account: { did: string; handle: string; password: string };
  browser: Browser;
  stop(): Promise<void>;
}

function portOf(server: Server): number {
  return (server.address() as AddressInfo).port;
}

/** Answers every HTTPS address of the browser, each from the server that `choosePort` names. */
function startProxy(choosePort: (host: string, path: string) => number | undefined): Promise<Server> {
  const forward = (incoming: IncomingMessage, response: ServerResponse) => {
    const { headers, method, url = "/" } = incoming;
    const port = choosePort(headers.host ?? "", url);
    if (!port) {
      response.writeHead(502).end();
      return;
    }
    const outgoing = request({ host: "localhost", port, method, path: url, headers }, (answer) => {
      response.writeHead(answer.statusCode ?? 502, answer.headers);
      answer.pipe(response);
    });
    outgoing.on("error", () => response.destroy());
    incoming.pipe(outgoing);
  };
  const server = createServer(createSelfSignedCertificate(APP_HOST), forward);
  return new Promise((resolve) => server.listen(0, "127.0.0.1", () => resolve(server)));
}

/**
 * The client under a public name, beside a data server with an authorization server of its own. The directory and
 * the app view are those of the practice network. Nothing leaves this machine.
 */
export async function startOauthNetwork(): Promise<OauthNetwork> {
  const { settings } = getNetwork();
  const { files } = await buildSite({
    settings: { ...settings, hostAppHostName: "none.home.arpa", publicAppViewUrl: `https://${PUBLIC_HOST}` },
    hostName: APP_HOST,
  });
  const site = await serveSite({ port: 0, getFiles: () => files });

  // The authorization server fetches the client's description from its public address.
  const platformFetch = globalThis.fetch;
  globalThis.fetch = (input, options) => {
    const { hostname, pathname } = new URL(input instanceof Request ? input.url : input);
    return hostname === APP_HOST
      ? platformFetch(`http://localhost:${portOf(site)}${pathname}`)
      : platformFetch(input, options);
  };

  const folder = await mkdtemp(join(tmpdir(), "oauth-flow-"));
  const dataServer = await TestPds.create({
    hostname: DATA_SERVER_HOST,
    dataDirectory: folder,
    blobstoreDiskLocation: join(folder, "blobs"),
    didPlcUrl: settings.plcDirectoryUrl,
    bskyAppViewUrl: settings.publicAppViewUrl,
    bskyAppViewDid: settings.appViewDid,
    serviceHandleDomains: [".test"],
  });
  mockResolvers(dataServer.ctx.idResolver, dataServer);
  const account = { handle: "olga.test", password: "practice" };
  const { data } = await dataServer.getClient().createAccount({ ...account, email: "olga@practice.test" });

  const appViewPort = Number(new URL(settings.publicAppViewUrl).port);
  const proxy = await startProxy((host, path) => {
    if (host === APP_HOST) return portOf(site);
    if (host === DATA_SERVER_HOST) return dataServer.port;
    if (host !== PUBLIC_HOST) return undefined;
    return path.includes("identity.resolveHandle") ? dataServer.port : appViewPort;
  });
  const browser = await chromium.launch({
    executablePath: await findChromium(),
    args: [`--host-resolver-rules=MAP *:443 127.0.0.1:${portOf(proxy)}`],
  });

  return {
    account: { ...account, did: data.did },
    browser,
    async stop() {
      await browser.close();
      proxy.close();
      site.close();
      await dataServer.close();
      globalThis.fetch = platformFetch;
      await rm(folder, { recursive: true, force: true });
    },
  };
}
