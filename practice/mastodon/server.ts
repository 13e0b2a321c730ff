import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { installGate } from "../shared/gate.ts";
import { Answer, type Call, createRouter, IDLE_LINE_MS, readCall, send } from "../shared/http.ts";
import { accountRoutes } from "./api/accounts.ts";
import { announcementRoutes } from "./api/announcements.ts";
import { annualReportRoutes } from "./api/annualReports.ts";
import { ApiError, type ApiRoutes, readInput } from "./api/ask.ts";
import { collectionRoutes } from "./api/collections.ts";
import { conversationRoutes } from "./api/conversations.ts";
import { filterRoutes } from "./api/filters.ts";
import { instanceRoutes } from "./api/instance.ts";
import { listRoutes } from "./api/lists.ts";
import { notificationRoutes } from "./api/notifications.ts";
import { getLogins, oauthRoutes } from "./api/oauth.ts";
import { otherRoutes } from "./api/others.ts";
import { pageRoutes } from "./api/pages.ts";
import { profileRoutes } from "./api/profile.ts";
import { publishDue, scheduledRoutes } from "./api/scheduled.ts";
import { searchRoutes } from "./api/search.ts";
import { statusRoutes } from "./api/statuses.ts";
import { timelineRoutes } from "./api/timelines.ts";
import { trendRoutes } from "./api/trends.ts";
import { getFile } from "./media.ts";
import { answerServices } from "./services.ts";
import { startStreaming } from "./streaming.ts";
import type { Server, World } from "./world.ts";

const ROUTES: ApiRoutes = {
  ...accountRoutes,
  ...profileRoutes,
  ...timelineRoutes,
  ...listRoutes,
  ...searchRoutes,
  ...trendRoutes,
  ...conversationRoutes,
  ...announcementRoutes,
  ...statusRoutes,
  ...scheduledRoutes,
  ...notificationRoutes,
  ...collectionRoutes,
  ...filterRoutes,
  ...instanceRoutes,
  ...oauthRoutes,
  ...otherRoutes,
  ...annualReportRoutes,
  ...pageRoutes,
};

const findRoute = createRouter(
  Object.fromEntries(
    Object.entries(ROUTES).map(([key, handle]) => [key, ({ params }: Call) => ({ handle, params })]),
  ),
);

/** What the older server has never heard of, by method and path. */
const NEWER =
  /^\w+ \/api\/(v2\/(filters|instance|notifications)|v1\/(announcements|annual_reports|collections|conversations\/|endorsements|followed_tags|notifications\/requests|profile|tags|timelines\/link|trends))|^GET \/api\/v1\/(accounts|statuses)$|\/(collections|email_subscriptions|endorsements|history|in_collections|interaction_policy|quotes|remove_from_followers|translate)$/;

const RATE_LIMIT = 300;
const RATE_WINDOW_MS = 300_000;

async function answer(world: World, server: Server, request: IncomingMessage): Promise<unknown> {
  const call = readCall(request, server.kind.name);
  if (call.method === "OPTIONS") return new Answer(204);
  if (call.path.startsWith("/media/")) {
    const file = await getFile(call.path.slice("/media/".length));
    if (!file) return new Answer(404);
    return new Answer(200, file.bytes, { "content-type": file.type, "cache-control": "max-age=86400" });
  }
  const token = /^Bearer (.+)$/.exec(String(call.headers.authorization ?? ""))?.[1] ?? null;
  const login = token ? getLogins(world).tokens.get(token) : undefined;
  if (token && login?.server !== server.kind.name && call.path.startsWith("/api/")) {
    throw new ApiError(401, "The access token is invalid");
  }
  if (server.kind.isOlder && NEWER.test(`${call.method} ${call.path}`)) throw new ApiError(404, "Not Found");
  const isLacking =
    // This software learned to edit posts later.
    (!server.kind.canEdit && call.method === "PUT" && /^\/api\/v1\/statuses\/\w+$/.test(call.path)) ||
    (!server.kind.canSchedule && call.path.startsWith("/api/v1/scheduled_statuses")) ||
    (!server.kind.canPush && call.path.startsWith("/api/v1/push/"));
  if (isLacking) return new Answer(404, "404 page not found", { "content-type": "text/plain" });
  publishDue(world);
  const input = await readInput(call);
  const viewer = login?.actor ?? null;
  const route = findRoute(call);
  if (route) {
    const { handle, params } = route;
    return handle({ call, world, server, viewer, token, scopes: login?.scopes ?? [], params, input });
  }
  if (/^\/(api|oauth|nodeinfo|\.well-known)\//.test(call.path)) throw new ApiError(404, "Not Found");
  return Answer.page(server.kind.title, `<p>${server.kind.description}</p>`);
}

function explain(error: unknown): Answer {
  if (error instanceof ApiError) {
    return new Answer(error.status, {
      error: error.message,
      ...(error.description && { error_description: error.description }),
    });
  }
  console.error("[practice]", error);
  return new Answer(500, { error: "The practice server has met a fault" });
}

/**
 * Counts the requests of every five minutes as servers do, but never refuses one by itself: many tests share an account.
 * What a refusal looks like, a test brings about by a rule.
 */
function createLimits(): (result: unknown, request: IncomingMessage) => Answer {
  const counts = new Map<string, number>();
  return (result, { headers }) => {
    const given = result instanceof Answer ? result : new Answer(200, Object(result ?? {}));
    const period = Math.floor(Date.now() / RATE_WINDOW_MS);
    const key = `${period} ${headers.host} ${headers.authorization ?? ""}`;
    const count = (counts.get(key) ?? 0) + 1;
    counts.set(key, count);
    return new Answer(given.status, given.body, {
      "x-ratelimit-limit": String(RATE_LIMIT),
      "x-ratelimit-remaining": String(Math.max(1, RATE_LIMIT - count)),
      "x-ratelimit-reset": new Date((period + 1) * RATE_WINDOW_MS).toISOString(),
      ...given.headers,
    });
  };
}

/** All three servers, and the services beside them, behind one port; the host's name tells them apart. */
export async function startServers(world: World, port: number): Promise<{ stop(): Promise<void> }> {
  const addLimits = createLimits();
  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const name = (request.headers.host ?? "").replace(/\.?localhost(:\d+)?$/, "");
    const server = world.servers.find(({ kind }) => kind.name === name);
    if (server) {
      send(response, addLimits(await answer(world, server, request).catch(explain), request));
    } else {
      send(response, await answerServices(readCall(request, name)));
    }
  }
  const http = createServer((request, response) => {
    handle(request, response).catch((error: unknown) => send(response, explain(error)));
  });
  http.keepAliveTimeout = IDLE_LINE_MS;
  const streaming = startStreaming(world, http);
  installGate(http);
  await new Promise<void>((ready, fail) => http.once("error", fail).listen(port, ready));
  return {
    async stop() {
      streaming.stop();
      http.closeAllConnections();
      await new Promise((done) => http.close(done));
    },
  };
}
