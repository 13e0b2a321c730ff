/*
 * Registers the host methods through which plugins read posts, profiles, lists, records and
 * backlinks. A call first has its fields checked, then goes on to the data layer, to Slingshot, to
 * Constellation or to PluginRequests. The simple lookups and xrpcQuery draw on one shared quota,
 * counted per plugin id. A missing argument is an error to the plugin, while a lookup that fails
 * or finds the quota used up gives null.
 */
import { untrack } from "../../core/signals.ts";
import { requireArg } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { AuthSession } from "../../network/auth.ts";
import type { Constellation } from "../../network/constellation.ts";
import type { Slingshot } from "../../network/slingshot.ts";
import type { PluginUser } from "../protocol.ts";
import { readText } from "../readers.ts";
import type { PluginBridge } from "../sandbox/pluginBridge.ts";
import { type Fields, readFields, requireText } from "./hostArguments.ts";
import type { PluginRequests } from "./pluginRequests.ts";
import { RequestQuota } from "./requestQuota.ts";

/**
 * The highest limit that still passes: 1000 is accepted, 1001 is not.
 */
const MAX_BACKLINKS = 1000;
/** As the server itself would say it. */
const REFUSAL = {
  ok: false,
  status: 429,
  data: { error: "RateLimitExceeded", message: "Rate Limit Exceeded" },
};

/** Lets plugins read what the screens show: posts and people as the account sees them. */
export class PluginDataProvider {
  readonly #dataLayer: Pick<DataLayer, "declarative" | "derived">;
  readonly #pluginRequests: PluginRequests;
  readonly #slingshot: Slingshot;
  readonly #constellation: Constellation;
  readonly #session: AuthSession | null;
  /**
   * Shared by lookups and queries: 1500 lookups still under way leave xrpcQuery nothing but the
   * refusal until the window ends.
   */
  readonly #quota = new RequestQuota();

  constructor(
    dataLayer: Pick<DataLayer, "declarative" | "derived">,
    pluginRequests: PluginRequests,
    slingshot: Slingshot,
    constellation: Constellation,
    session: AuthSession | null,
  ) {
    this.#dataLayer = dataLayer;
    this.#pluginRequests = pluginRequests;
    this.#slingshot = slingshot;
    this.#constellation = constellation;
    this.#session = session;
  }

  registerHostMethods(bridge: Pick<PluginBridge, "addHostMethod">): void {
    const { declarative } = this.#dataLayer;
    /** A lookup by one text. What can't be found or loaded is null. */
    const addGetter = (method: string, name: string, load: (value: string) => Promise<unknown>) =>
      bridge.addHostMethod(method, async ({ pluginId }, fields) => {
        // Comes before the quota and outside the catch, so a call without its argument rejects
        // even when the quota is used up.
        const value = requireText(method, name, readFields(fields));
        if (this.#quota.isUsedUp(pluginId)) return null;
        // The load has already started when the quota counts it. The catch comes last, so the
        // quota watches the load itself and the plugin sees a failure as null.
        return this.#quota.count(pluginId, load(value)).catch(() => null);
      });
    addGetter("getPost", "uri", (uri) => declarative.ensurePost(uri));
    addGetter("getProfile", "did", (did) => this.#getProfile(did));
    addGetter("getDetailedProfile", "did", (did) => declarative.ensureDetailedProfile(did));
    addGetter("getKnownFollowers", "did", (did) => declarative.ensureKnownFollowers(did));
    addGetter("getPostThread", "uri", (uri) => declarative.ensurePostThread(uri));
    addGetter("getList", "uri", (uri) => declarative.ensureList(uri));
    addGetter("getFeedGenerator", "uri", (uri) => declarative.ensureFeedGenerator(uri));

    bridge.addHostMethod("getCurrentUser", () => this.#getCurrentUser());
    bridge.addHostMethod("getCurrentUserProfile", () =>
      this.#session ? declarative.ensureCurrentUser().catch(() => null) : null,
    );
    bridge.addHostMethod("getRecord", (_plugin, fields) => this.#getRecord(readFields(fields)));
    bridge.addHostMethod("getBacklinks", (_plugin, fields) => this.#getBacklinks(readFields(fields)));
    bridge.addHostMethod("xrpcQuery", (plugin, fields) => {
      const query = readFields(fields);
      const nsid = requireText("xrpcQuery", "nsid", query);
      // Given as an answer, not thrown, so a plugin can treat it like a 429 from the server.
      // Nothing is sent.
      if (this.#quota.isUsedUp(plugin.pluginId)) return REFUSAL;
      const answer = this.#pluginRequests.pluginXrpcRequest(plugin, nsid, query.params);
      // There is no catch here, unlike in the lookups: a forbidden query or a lost request reaches
      // the plugin as an error.
      return this.#quota.count(plugin.pluginId, answer);
    });
  }

  #getCurrentUser(): PluginUser | null {
    return this.#session && { did: this.#session.did, handle: this.#session.handle ?? "" };
  }

  async #getProfile(did: string): Promise<unknown> {
    // Untracked, so that a plugin's call doesn't subscribe whatever computation is running to the
    // profiles. It is a function because the map is read twice, before and after loading.
    const read = () => untrack(() => this.#dataLayer.derived.$hydratedProfiles.get(did)) ?? null;
    const known = read();
    if (known) return known;
    await this.#dataLayer.declarative.ensureDetailedProfile(did);
    // The loaded result itself is not used: the profile is taken from the derived map, and is null
    // if it still isn't there.
    return read();
  }

  #getRecord(fields: Fields): Promise<unknown> {
    const read = (name: string) => requireText("getRecord", name, fields);
    // Read in this order, so the first missing name is the one reported: with repo and collection
    // alone, the error asks for rkey.
    const [repo, collection, rkey] = [read("repo"), read("collection"), read("rkey")];
    return this.#slingshot.getRecord({ repo, collection, rkey });
  }

  #getBacklinks(fields: Fields): Promise<unknown> {
    const subject = requireText("getBacklinks", "subject", fields);
    const source = requireText("getBacklinks", "source", fields);
    const { limit } = fields;
    requireArg("getBacklinks", "limit", limit);
    // There is no default and no conversion: 0, 2.5 and the text "5" are refused just as 1001 is.
    if (typeof limit !== "number" || !Number.isInteger(limit) || limit < 1 || limit > MAX_BACKLINKS)
      throw new Error(`getBacklinks: invalid limit "${readText(limit)}"`);
    return this.#constellation.getLinks({ subject, source, limit });
  }
}
