/*
 * Carries plugins' requests to servers: plain fetches under a grant, and queries made as the
 * account. A query is first looked up among the allowed ones; a private one also needs a session
 * and the plugin's permission. Its parameters are checked next, and only then are labelers loaded
 * and the request sent. Preferences are filtered before the plugin sees them.
 */
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { PLUGIN_SETTINGS_PREF_TYPE } from "../../dataLayer/preferences/records.ts";
import { Api, ApiError } from "../../network/api.ts";
import type { AuthSession } from "../../network/auth.ts";
import type { Permissions } from "../permissions/permissions.ts";
import type { PluginPermissionsManager } from "../permissions/pluginPermissionsManager.ts";
import type { SerializedFetchResponse, XrpcQueryResponse } from "../protocol.ts";
import { isRecord } from "../readers.ts";
import { fetchForPlugin } from "./pluginFetch.ts";
import { getXrpcQueryAccess, sanitizeXrpcParams } from "./xrpcQueries.ts";

const PREFERENCES_QUERY = "app.bsky.actor.getPreferences";

/** Without what other plugins have stored there. */
function withoutForeignSettings(data: unknown, pluginId: string): unknown {
  // Data of any other shape is handed on unchanged.
  if (!isRecord(data) || !Array.isArray(data.preferences)) return data;
  const isForeign = (record: unknown) =>
    isRecord(record) && record.$type === PLUGIN_SETTINGS_PREF_TYPE && record.pluginId !== pluginId;
  // A copy with a filtered list; the response object itself stays as it was.
  return { ...data, preferences: data.preferences.filter((record) => !isForeign(record)) };
}

/** The two ways in which a plugin reaches a server. Its worker has none. */
export class PluginRequests {
  readonly #dataLayer: Pick<DataLayer, "api" | "requests">;
  readonly #session: AuthSession | null;
  readonly #permissionsManager: PluginPermissionsManager;

  constructor(
    dataLayer: Pick<DataLayer, "api" | "requests">,
    session: AuthSession | null,
    permissionsManager: PluginPermissionsManager,
  ) {
    this.#dataLayer = dataLayer;
    this.#session = session;
    this.#permissionsManager = permissionsManager;
  }

  pluginFetch(permissions: Permissions, address: string, init: unknown): Promise<SerializedFetchResponse> {
    return fetchForPlugin(permissions, address, init);
  }

  /** Reads from the network as the account. An error answer of the server is an answer here too. */
  async pluginXrpcRequest(
    plugin: { pluginId: string },
    nsid: string,
    params: unknown,
  ): Promise<XrpcQueryResponse> {
    // Everything up to the parameter check comes before the first await on the network, so a
    // refused query costs no request.
    const access = getXrpcQueryAccess(nsid);
    if (!access) throw new Error(`xrpcQuery: "${nsid}" is not an allowed query`);
    if (access === "private") {
      if (!this.#session) throw new Error("Not signed in");
      // Throws when the grant is missing; that is what ends the query here.
      this.#permissionsManager.requireActionPermission(plugin, "privateData");
    }
    const query = sanitizeXrpcParams(params);
    const { api, requests } = this.#dataLayer;
    // Failing to load them must not fail the query, so it goes on with none.
    const labelers = await requests.requireLabelers().catch(() => []);
    try {
      const { status, data } = await api.request(nsid, {
        query,
        headers: {
          "atproto-accept-labelers": Api.buildAcceptLabelersHeader(labelers),
          "atproto-proxy": api.bskyAppViewServiceDid,
        },
      });
      const answer = nsid === PREFERENCES_QUERY ? withoutForeignSettings(data, plugin.pluginId) : data;
      return { ok: true, status, data: answer };
    } catch (error) {
      // The server did answer, so its status and data are passed on with ok set to false.
      if (error instanceof ApiError) return { ok: false, status: error.status, data: error.data };
      // The cause is left out on purpose of what the plugin sees: the message names only the
      // query.
      throw new Error(`xrpcQuery: request to "${nsid}" failed`);
    }
  }
}
