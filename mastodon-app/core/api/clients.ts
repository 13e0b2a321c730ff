import type { mastodon } from "masto";
import { settings } from "../../settings.ts";
import {
  type AccountRecord,
  getAccount,
  getAccountByAccessToken,
  getAccounts,
  getCurrentAccount,
  isCurrentAccount,
  keepPageAccount,
} from "../storage/accounts.ts";
import { attempt } from "../util/attempt.ts";
import { serverURL } from "../util/serverURL.ts";
import { confirmRefusal, getPageToken, isRefused } from "./pageLogin.ts";
import { createRestClient } from "./restClient.ts";
import type { Streaming } from "./streaming.ts";

type StreamingClient = mastodon.streaming.Client;

/** How the page talks to one server, for one account or as a visitor. */
export class ApiClient {
  readonly masto: mastodon.rest.Client;
  /** The server's name. */
  readonly instance: string;
  /** The token that the client began with; absent for visitors. */
  readonly accessToken: string | undefined;
  #stream: Streaming | undefined;
  #onStreamingReady: ((streaming: StreamingClient) => void) | undefined;

  constructor(instance: string, accessToken?: string) {
    this.instance = instance;
    this.accessToken = accessToken;
    this.masto = createRestClient(serverURL(instance), {
      getToken: this.#getToken,
      onRefused: (token) => confirmRefusal(token, instance),
    });
  }

  /** Whether the server is known to stream. */
  get canStream(): boolean {
    return this.#stream !== undefined;
  }

  /** Absent until `initInstance` has found a streaming server. Whoever reads it opens the stream. */
  get streaming(): StreamingClient | undefined {
    return this.#stream?.client;
  }

  /**
   * Hands over the streaming client once there is one, to the newest callback only. Gives a function that takes it
   * back.
   */
  onStreamingReady(callback: (streaming: StreamingClient) => void): () => void {
    this.#onStreamingReady = callback;
    return () => {
      if (this.#onStreamingReady === callback) this.#onStreamingReady = undefined;
    };
  }

  async startStreaming(url: string): Promise<void> {
    const { Streaming } = await import("./streaming.ts");
    this.#stream ??= new Streaming(url, this.#getToken);
    const stream = this.#stream;
    const callback = this.#onStreamingReady;
    this.#onStreamingReady = undefined;
    if (callback) attempt(() => callback(stream.client));
  }

  /** Another account whose login has ended costs nobody what visitors can read. */
  readonly #getToken = () => {
    if (this === currentClient) return getPageToken();
    return isRefused(this.accessToken) ? undefined : this.accessToken;
  };
}

declare global {
  var __ACCOUNT_APIS__: typeof accountApis | undefined;
  var __API__:
    | { currentAccountApi?: ApiClient; apis: typeof apis; accountApis: typeof accountApis }
    | undefined;
}

/** The client made last for a server. */
const apis = new Map<string, ApiClient>();
/** By server and token. */
const accountApis = new Map<string, Map<string, ApiClient>>();
/** The client of the page's account, once that has spoken. */
let currentClient: ApiClient | undefined;

globalThis.__ACCOUNT_APIS__ = accountApis;
globalThis.__API__ = { apis, accountApis };

export interface ClientTarget {
  instance?: string;
  accessToken?: string;
}

export function initClient({ instance, accessToken }: ClientTarget = {}): ApiClient {
  const domain = /^https?:\/\//.test(instance ?? "") ? toDomain(instance) : instance;
  const client = new ApiClient(domain || settings.MIRELO_VISITOR_INSTANCE, accessToken);
  apis.set(client.instance, client);
  const accounts = accountApis.get(client.instance) ?? new Map<string, ApiClient>();
  accountApis.set(client.instance, accounts);
  if (accessToken) accounts.set(accessToken, client);
  return client;
}

export interface ApiTarget extends ClientTarget {
  accountID?: string;
  account?: AccountRecord;
}

export interface Api {
  masto: mastodon.rest.Client;
  streaming: StreamingClient | undefined;
  client: ApiClient;
  /** Whether requests are sent for an account. */
  authenticated: boolean;
  instance: string;
}

/**
 * The way to a server: of the current account without a target, else of the account that fits it best, else as a
 * visitor. Everything that is asked of a server goes through here.
 */
export function clientApi(target: ApiTarget = {}): Api {
  const client = chooseClient(target);
  const { masto, instance, accessToken } = client;
  return {
    masto,
    instance,
    client,
    authenticated: Boolean(accessToken),
    get streaming() {
      return client.streaming;
    },
  };
}

function chooseClient({ accessToken, accountID, account, ...target }: ApiTarget): ApiClient {
  const instance = target.instance?.trim().toLowerCase();
  if (accessToken) return instance ? getClient(instance, accessToken) : findClient(accessToken);
  const current = getCurrentClient();
  if (account ?? accountID) {
    const record = account ?? getAccount(accountID, instance);
    if (!record) throw new Error(`Account ${accountID} not found`);
    return current && isCurrentAccount(record.info.id, record.instanceURL)
      ? current
      : getAccountClient(record);
  }
  if (current && (!instance || instance === current.instance)) return current;
  if (!instance) return getClient(getCurrentAccount()?.instanceURL ?? settings.MIRELO_VISITOR_INSTANCE);
  const known = getAccounts().find(
    (one) => one.instanceURL === instance && one.accessToken && !isRefused(one.accessToken),
  );
  return getClient(instance, known?.accessToken);
}

function getCurrentClient(): ApiClient | undefined {
  if (currentClient) return currentClient;
  const account = getCurrentAccount();
  if (!account?.accessToken) return undefined;
  keepPageAccount();
  currentClient = getAccountClient(account);
  return currentClient;
}

function getAccountClient({ instanceURL, accessToken }: AccountRecord): ApiClient {
  return getClient(instanceURL.trim().toLowerCase(), accessToken);
}

function getClient(instance: string, accessToken?: string): ApiClient {
  const known = accessToken ? accountApis.get(instance)?.get(accessToken) : apis.get(instance);
  // What was made last for a server may belong to an account that has left since.
  return known && known.accessToken === accessToken ? known : initClient({ instance, accessToken });
}

function findClient(accessToken: string): ApiClient {
  for (const clients of accountApis.values()) {
    const client = clients.get(accessToken);
    if (client) return client;
  }
  const account = getAccountByAccessToken(accessToken);
  if (!account) throw new Error("Access token not found");
  return getAccountClient(account);
}

/** A server's name out of its address. */
function toDomain(address = ""): string {
  return address
    .replace(/^https?:\/\//, "")
    .replace(/\/+$/, "")
    .toLowerCase();
}
