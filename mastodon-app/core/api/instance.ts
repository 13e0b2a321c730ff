import type { mastodon } from "masto";
import { getCurrentAccount } from "../storage/accounts.ts";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";

type Known<Members> = { [Name in keyof Members]?: Partial<Members[Name]> };

/** What a server allows and offers. Which members are there depends on its software and version. */
export type InstanceConfiguration = Known<mastodon.v2.InstanceConfiguration>;

/** What a server says about itself, as received: the second version of the API where it has one, else the first. */
export interface InstanceInfo {
  domain?: string;
  title?: string;
  version?: string;
  description?: string;
  languages?: string[];
  rules?: mastodon.v1.Rule[] | null;
  configuration?: InstanceConfiguration;
  contact?: Partial<mastodon.v2.InstanceContact>;
  /** Versions of the server's APIs: "mastodon" counts up with every release that adds something. */
  apiVersions?: { mastodon?: number | string };
  /** The members below come from older servers. */
  uri?: string;
  urls?: Partial<mastodon.v1.InstanceURLs>;
  maxMediaAttachments?: number;
  maxTootChars?: number;
  pollLimits?: {
    maxOptionChars?: number;
    maxExpiration?: number;
    maxOptions?: number;
    minExpiration?: number;
  };
}

export interface NodeInfo {
  software?: { name?: string; version?: string };
}

/** Once found, what is known about the current server stays as it is while the page is open. */
let currentInstance: InstanceInfo | undefined;
let currentNodeInfo: NodeInfo | undefined;

export function hasInstance(domain: string): boolean {
  return readInstance(domain) !== undefined;
}

export function getCurrentInstance(): InstanceInfo {
  currentInstance ??= readInstance(getCurrentDomain());
  return currentInstance ?? {};
}

export function getCurrentNodeInfo(): NodeInfo {
  const nodeInfo = store.local.getJSON("nodeInfos", isRecord)?.[getCurrentDomain()];
  currentNodeInfo ??= isNodeInfo(nodeInfo) ? nodeInfo : undefined;
  return currentNodeInfo ?? {};
}

/** Gives the limits of older servers the places that they have in newer ones. */
export function normalizeInstanceConfiguration(
  instance: InstanceInfo = {},
): InstanceConfiguration & Required<Pick<InstanceConfiguration, "statuses" | "polls">> {
  const { configuration, maxMediaAttachments, maxTootChars, pollLimits } = instance;
  const { maxOptionChars: maxCharactersPerOption, ...pollDefaults } = pollLimits ?? {};
  return {
    ...configuration,
    statuses: { maxMediaAttachments, maxCharacters: maxTootChars, ...configuration?.statuses },
    polls: { maxCharactersPerOption, ...pollDefaults, ...configuration?.polls },
  };
}

export function getCurrentInstanceConfiguration() {
  return normalizeInstanceConfiguration(getCurrentInstance());
}

export function getAPIVersions(): NonNullable<InstanceInfo["apiVersions"]> {
  return getCurrentInstance().apiVersions ?? {};
}

/** The server's public key for web push. */
export function getVapidKey(instance?: InstanceInfo): string | undefined {
  const { vapid } = normalizeInstanceConfiguration(instance ?? getCurrentInstance());
  const { publicKey, public_key }: { publicKey?: string; public_key?: string } = vapid ?? {};
  return publicKey || public_key || getCurrentAccount()?.vapidKey || undefined;
}

export function isPixelfed(): boolean {
  return /pixelfed/i.test(getCurrentInstance().version ?? "");
}

function getCurrentDomain(): string {
  return getCurrentAccount()?.instanceURL.toLowerCase() ?? "";
}

function readInstance(domain: string): InstanceInfo | undefined {
  const instances = store.local.getJSON("instances", isRecord);
  const instance = instances && Object.hasOwn(instances, domain) ? instances[domain] : undefined;
  return isInstanceInfo(instance) ? instance : undefined;
}

function isInstanceInfo(value: unknown): value is InstanceInfo {
  return isRecord(value);
}

function isNodeInfo(value: unknown): value is NodeInfo {
  return isRecord(value);
}
