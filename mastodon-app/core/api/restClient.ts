import type { mastodon } from "masto";
import { HttpActionDispatcher } from "masto/adapters/action/dispatcher-http.js";
import { HttpActionDispatcherHookMastodon } from "masto/adapters/action/dispatcher-http-hook-mastodon.js";
import { createActionPaths } from "./actionPaths.ts";
import { type RestAccess, RestHttp, UPLOAD_TIMEOUT_MS } from "./restHttp.ts";

/** The REST client of one server. Its methods can be kept in variables and called again. */
export function createRestClient(url: string, access: RestAccess): mastodon.rest.Client {
  const http = new RestHttp(url, access);
  const hook = new HttpActionDispatcherHookMastodon(http, UPLOAD_TIMEOUT_MS);
  return createActionPaths<mastodon.rest.Client>(new HttpActionDispatcher(http, hook), ["api"]);
}
