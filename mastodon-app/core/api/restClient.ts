import type { mastodon } from "masto";
import { HttpActionDispatcher } from "masto/adapters/action/dispatcher-http.js";
import { HttpActionDispatcherHookMastodon } from "masto/adapters/action/dispatcher-http-hook-mastodon.js";
import { createActionPaths } from "./actionPaths.ts";
import { type RestAccess, RestHttp, UPLOAD_TIMEOUT_MS } from "./restHttp.ts";

type Action = Parameters<HttpActionDispatcherHookMastodon["dispatch"]>[0];

/** The kit replaces with PUT what servers let one change with PATCH only. */
class ActionHook extends HttpActionDispatcherHookMastodon {
  readonly #http: RestHttp;

  constructor(http: RestHttp) {
    super(http, UPLOAD_TIMEOUT_MS);
    this.#http = http;
  }

  override dispatch(action: Action): false | Promise<unknown> {
    const { type, path, data, meta } = action;
    if (type !== "update" || path !== "/api/v2/notifications/policy") return super.dispatch(action);
    return this.#http.patch(path, data, meta).then((response) => response.data);
  }
}

/** The REST client of one server. Its methods can be kept in variables and called again. */
export function createRestClient(url: string, access: RestAccess): mastodon.rest.Client {
  const http = new RestHttp(url, access);
  return createActionPaths<mastodon.rest.Client>(new HttpActionDispatcher(http, new ActionHook(http)), [
    "api",
  ]);
}
