import { buildQueryString } from "../core/utils/lists.ts";
import { formatLabelers } from "../network/api/labelersHeader.ts";
import { parseJwt } from "../network/auth/jwt.ts";
import {
  getAuthorizationHeader,
  getServiceEndpoint,
  readStoredTokens,
} from "../network/auth/passwordTokens.ts";
import { getRequestKey } from "../network/earlyAnswers.ts";
import { getCurrentDid, keepCurrentDid } from "../network/oauth/accounts.ts";
import type { SessionResponse } from "../network/oauth/answers.ts";
import { DPoPKeyStore } from "../network/oauth/dpopKeys.ts";
import { DPoPRequests } from "../network/oauth/dpopRequests.ts";
import { readSessionRecord } from "../network/oauth/sessionRecord.ts";

/** What the client's own modules know, for a script that comes before them. */
export interface EarlyFacts {
  hostAppHostName: string;
  appViewServiceDid: string;
  labelerDid: string;
  pageSize: number;
  /** How the client's store names the timeline. */
  timelineUri: string;
}

/** Shorter than that, a token may end on the way. */
const MIN_TOKEN_LIFE_MS = 60_000;
const LABELERS_KEY = "early-labelers";

function readJson(key: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(localStorage.getItem(key) ?? "{}"));
  } catch {
    return {};
  }
}

/** The account's labelers as its last start found them; null for somebody else. */
function readKnownLabelers(account: unknown): string[] | null {
  const { did, labelers } = readJson(LABELERS_KEY);
  return did === account && Array.isArray(labelers) ? labelers : null;
}

function readLabelerDids(answer: unknown): string[] {
  const { preferences }: { preferences?: unknown } = Object(answer);
  const records: { $type?: string; labelers?: { did: string }[] }[] = Array.isArray(preferences)
    ? preferences
    : [];
  const record = records.find(({ $type }) => $type === "app.bsky.actor.defs#labelersPref");
  return record?.labelers?.map(({ did }) => did) ?? [];
}

interface EarlySession {
  did: unknown;
  serviceEndpoint: string;
  authorization: string;
  send(url: string, options: RequestInit): Promise<SessionResponse>;
}

const isLasting = (endsAtMs: number) => endsAtMs > Date.now() + MIN_TOKEN_LIFE_MS;

function readPasswordSession(): EarlySession | null {
  const tokens = readStoredTokens();
  const { sub, aud, exp } = (tokens && parseJwt(tokens.accessJwt)) ?? {};
  if (!tokens || typeof aud !== "string" || !isLasting(Number(exp) * 1000)) return null;
  return {
    did: sub,
    serviceEndpoint: getServiceEndpoint(aud),
    authorization: getAuthorizationHeader(tokens.accessJwt),
    send: (url, options) => fetch(url, options),
  };
}

async function readOauthSession(): Promise<EarlySession | null> {
  keepCurrentDid();
  const record = readSessionRecord(getCurrentDid() ?? "");
  if (!record || !isLasting(record.expiresAt)) return null;
  const keypair = await new DPoPKeyStore().get();
  if (!keypair) return null;
  globalThis.earlyNonces = new Map();
  const requests = new DPoPRequests(keypair);
  return {
    did: record.did,
    serviceEndpoint: record.serviceEndpoint.replace(/\/$/, ""),
    authorization: `DPoP ${record.accessToken}`,
    send: (url, options) => requests.fetch(url, options),
  };
}

/** Reads what has come at once: when the client's code is there, the browser has enough to do. */
async function receive(request: Promise<SessionResponse>): Promise<SessionResponse> {
  const response = await request;
  return response.ok ? Object.assign(response, { data: await response.json() }) : response;
}

/**
 * Asks for what the first posts need while the client's code is still on its way. The client finds the answers by their
 * request; one that it doesn't want costs nothing else.
 */
export async function sendEarlyRequests(facts: EarlyFacts): Promise<void> {
  const { protocol, hostname, pathname, search } = window.location;
  // An address with a wish may change who is signed in, or whom the client asks.
  if (search) return;
  const isInsideHostApp = protocol === "bluesky:" || hostname === facts.hostAppHostName;
  const session = isInsideHostApp ? readPasswordSession() : await readOauthSession().catch(() => null);
  if (!session) return;

  const answers = new Map<string, Promise<SessionResponse>>();
  globalThis.earlyAnswers = answers;
  const { appViewServiceDid = facts.appViewServiceDid } = readJson("appview-config");
  const ask = (nsid: string, query: object | null, more: Record<string, string>) => {
    const url = `${session.serviceEndpoint}/xrpc/${nsid}${query ? `?${buildQueryString(query)}` : ""}`;
    const headers = new Headers({
      "Content-Type": "application/json",
      Authorization: session.authorization,
      ...more,
    });
    const answer = receive(session.send(url, { headers }));
    answers.set(getRequestKey(url, headers), answer);
    return answer;
  };

  const proxy = { "atproto-proxy": String(appViewServiceDid) };
  const { selectedFeedUri } = readJson(`session-state:${session.did}`);
  const isTimeline = pathname === "/" && (selectedFeedUri ?? facts.timelineUri) === facts.timelineUri;
  const askForPosts = (dids: string[]) => {
    const asked = [ask("app.bsky.labeler.getServices", { dids, detailed: true }, proxy)];
    const labelers = formatLabelers(dids, facts.labelerDid);
    const query = { limit: facts.pageSize, cursor: "" };
    if (isTimeline)
      asked.push(ask("app.bsky.feed.getTimeline", query, { ...proxy, "atproto-accept-labelers": labelers }));
    // The client asks again, and says what is wrong.
    for (const answer of asked) answer.catch(() => {});
  };

  try {
    const asked = ask("app.bsky.actor.getPreferences", null, {});
    // With the code in the browser's cache the line is all that the posts wait for.
    const known = readKnownLabelers(session.did);
    if (known) askForPosts(known);
    const preferences = await asked;
    if (!preferences.ok) return;
    const labelers = [...readLabelerDids(preferences.data), facts.labelerDid];
    if (String(labelers) === String(known)) return;
    askForPosts(labelers);
    localStorage.setItem(LABELERS_KEY, JSON.stringify({ did: session.did, labelers }));
  } catch {
    // The client asks again, and says what is wrong.
  }
}
