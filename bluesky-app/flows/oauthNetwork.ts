import { mkdtemp, rm } from "node:fs/promises";
import { type IncomingMessage, request, type Server, type ServerResponse } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { mockResolvers, TestPds } from "@atproto/dev-env";
import { type Browser, chromium, type Page } from "playwright-core";
import { findChromium } from "../../tools/chromium.ts";
import { serveSite } from "../../tools/serve.ts";
import { buildSite } from "../build/buildSite.ts";
import type { ServiceSettings } from "../settings.ts";
import { createSelfSignedCertificate, type SelfSignedCertificate } from "./selfSignedCertificate.ts";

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

interface OauthAccount {
  did: string;
  handle: string;
  password: string;
  /** From a sign-in by password, for requests without a proof. */
  accessJwt: string;
}

export interface OauthNetwork {
  account: OauthAccount;
  browser: Browser;
  /** The next request to such an address arrives at the data server, and its line closes before the answer. */
  loseAnswerTo(path: string): void;
  stop(): Promise<void>;
}

function portOf(server: Server): number {
  return (server.address() as AddressInfo).port;
}

interface ProxyOptions {
  certificate: SelfSignedCertificate;
  /** The server that answers for an address. */
  choosePort: (host: string, path: string) => number | undefined;
  /** Whether this request's answer gets lost. */
  losesAnswer: (path: string) => boolean;
  /** Takes the place of a timeline that the server has given. */
  timeline: string | undefined;
}

/** Answers every HTTPS address of the browser. */
function startProxy({ certificate, choosePort, losesAnswer, timeline }: ProxyOptions): Promise<Server> {
  const forward = (incoming: IncomingMessage, response: ServerResponse) => {
    const { headers, method, url = "/" } = incoming;
    const port = choosePort(headers.host ?? "", url);
    if (!port) {
      response.writeHead(502).end();
      return;
    }
    const outgoing = request({ host: "localhost", port, method, path: url, headers }, (answer) => {
      if (method === "POST" && answer.statusCode === 200 && losesAnswer(url)) {
        response.destroy();
        return;
      }
      const isTimeline = method === "GET" && answer.statusCode === 200 && url.includes("feed.getTimeline");
      if (isTimeline && timeline !== undefined) {
        const { "content-length": _, "content-encoding": __, ...kept } = answer.headers;
        answer.resume().on("end", () => response.writeHead(200, kept).end(timeline));
        return;
      }
      response.writeHead(answer.statusCode ?? 502, answer.headers);
      answer.pipe(response);
    });
    outgoing.on("error", () => response.destroy());
    incoming.pipe(outgoing);
  };
  const server = createServer(certificate, forward);
  return new Promise((resolve) => server.listen(0, "127.0.0.1", () => resolve(server)));
}

/**
 * The client under a public name, beside a data server with an authorization server of its own. The directory and
 * the app view are those of the practice network. Nothing leaves this machine.
 */
export async function startOauthNetwork(
  settings: ServiceSettings,
  { timeline }: { timeline?: string } = {},
): Promise<OauthNetwork> {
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
    // A busy machine may take its time.
    proxyHeadersTimeout: 60_000,
  });
  mockResolvers(dataServer.ctx.idResolver, dataServer);
  const account = { handle: "olga.test", password: "practice" };
  const { data } = await dataServer.getClient().createAccount({ ...account, email: "olga@practice.test" });

  const appViewPort = Number(new URL(settings.publicAppViewUrl).port);
  const choosePort = (host: string, path: string) => {
    if (host === APP_HOST) return portOf(site);
    if (host === DATA_SERVER_HOST) return dataServer.port;
    if (host !== PUBLIC_HOST) return undefined;
    return path.includes("identity.resolveHandle") ? dataServer.port : appViewPort;
  };
  const certificate = createSelfSignedCertificate(APP_HOST);
  let lostPath: string | null = null;
  const losesAnswer = (path: string) => {
    const isLost = lostPath !== null && path.includes(lostPath);
    if (isLost) lostPath = null;
    return isLost;
  };
  const proxy = await startProxy({ certificate, choosePort, losesAnswer, timeline });
  const browser = await chromium.launch({
    executablePath: await findChromium(),
    args: [
      `--host-resolver-rules=MAP *:443 127.0.0.1:${portOf(proxy)}`,
      `--ignore-certificate-errors-spki-list=${certificate.publicKeyHash}`,
    ],
  });

  return {
    account: { ...account, did: data.did, accessJwt: data.accessJwt },
    browser,
    loseAnswerTo(path) {
      lostPath = path;
    },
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

/** From the client's sign-in page on. */
export async function goToAuthorizationServer(
  page: Page,
  { handle }: Pick<OauthAccount, "handle">,
): Promise<void> {
  await page.getByLabel("Username or email").fill(handle);
  await page.getByRole("button", { name: "Next" }).click();
  await page.waitForURL(`${DATA_SERVER_URL}/oauth/authorize**`);
}

export async function signIn(page: Page, account: Pick<OauthAccount, "handle" | "password">): Promise<void> {
  await goToAuthorizationServer(page, account);
  await page.locator("input[type=password]").fill(account.password);
  await page.getByRole("button", { name: "Sign in" }).click();
  await page.getByRole("button", { name: "Authorize" }).click();
}
