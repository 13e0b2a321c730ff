import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { installGate } from "../bluesky/gate.ts";
import { Answer, createRouter, readCall, send } from "../shared/http.ts";
import { accountRoutes } from "./api/accounts.ts";
import { announcementRoutes } from "./api/announcements.ts";
import { ApiError, type ApiRoutes, type Ask, readInput } from "./api/ask.ts";
import { collectionRoutes } from "./api/collections.ts";
import { conversationRoutes } from "./api/conversations.ts";
import { filterRoutes } from "./api/filters.ts";
import { instanceRoutes } from "./api/instance.ts";
import { listRoutes } from "./api/lists.ts";
import { notificationRoutes } from "./api/notifications.ts";
import { getLogins, oauthRoutes } from "./api/oauth.ts";
import { otherRoutes } from "./api/others.ts";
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
};

/** What the older server has never heard of. */
const NEWER =
  /^\/api\/(v2\/(filters|instance|notifications)|v1\/(collections|annual_reports|notifications\/requests|trends|tags|followed_tags))|\/(quotes|interaction_policy|collections|in_collections|history)$/;

const RATE_LIMIT = 300;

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
  if (server.kind.isOlder && NEWER.test(call.path)) throw new ApiError(404, "Not Found");
  publishDue(world);
  const input = await readInput(call);
  const viewer = login?.actor ?? null;
  const routes = Object.fromEntries(
    Object.entries(ROUTES).map(([key, handle]) => [
      key,
      ({ params }: { params: Record<string, string> }) =>
        handle({
          call,
          world,
          server,
          viewer,
          token,
          scopes: login?.scopes ?? [],
          params,
          input,
        } satisfies Ask),
    ]),
  );
  const result = createRouter(routes)(call);
  if (result !== undefined) return result;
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

function addLimits(result: unknown): Answer {
  const given = result instanceof Answer ? result : new Answer(200, Object(result ?? {}));
  const headers = {
    "x-ratelimit-limit": String(RATE_LIMIT),
    "x-ratelimit-remaining": String(RATE_LIMIT - 1),
    "x-ratelimit-reset": new Date(Date.now() + 300_000).toISOString(),
    ...given.headers,
  };
  return new Answer(given.status, given.body, headers);
}

/** All three servers, and the services beside them, behind one port; the host's name tells them apart. */
export async function startServers(world: World, port: number): Promise<{ stop(): Promise<void> }> {
  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const name = (request.headers.host ?? "").replace(/\.?localhost(:\d+)?$/, "");
    const server = world.servers.find(({ kind }) => kind.name === name);
    if (server) {
      send(response, addLimits(await answer(world, server, request).catch(explain)));
    } else {
      send(response, await answerServices(readCall(request, name)));
    }
  }
  const http = createServer((request, response) => {
    handle(request, response).catch((error: unknown) => send(response, explain(error)));
  });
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
