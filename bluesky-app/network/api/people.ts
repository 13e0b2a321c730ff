/*
 * Turns each call into an XRPC request: a method name, a query or body, and options that say which
 * service should answer. Most reads go through `readAppView`, with the labelers passed beside the
 * query, while session and preferences are asked of the account's server without naming a proxy.
 * Moderation reports, push registrations and chat counts name their own proxy. The factory keeps
 * no state beyond the client it is given, so its methods can be called in any order.
 */
import type { ChatBskyConvoGetUnreadCounts } from "@atcute/bluesky";
import { batch } from "../../core/utils.ts";
import type {
  LabelerView,
  ListItemView,
  ListView,
  ListWithMembership,
  NotificationView,
  PreferenceRecord,
  Profile,
  ProfileViewDetailed,
  Wire,
} from "../../core/wire.ts";
import { type ApiResponse, type Labelled, onlySet, type Paged, type XrpcClient } from "./core.ts";
import type { Page } from "./feeds.ts";
import { readWellFormedPreferences } from "./wellFormed.ts";

const MAX_ACTORS = 25;
type Options = Paged & Labelled;

interface ActivitySubscription {
  post: boolean;
  reply: boolean;
}
interface ActivitySubscriptionAnswer {
  subject: string;
  activitySubscription?: ActivitySubscription;
}
/**
 * Members other than the three named here come through as `unknown`, so a caller has to narrow
 * them before use.
 */
export interface SessionInfo {
  did: string;
  handle: string;
  email?: string;
  [member: string]: unknown;
}
export type ChatUnreadCounts = Wire<ChatBskyConvoGetUnreadCounts.$output>;
export interface PushRegistration {
  serviceDid: string;
  token: string;
  platform: string;
  appId: string;
}

/** Reads and actions on the account, people, lists, labelers, preferences and notifications. */
export function createPeopleOperations(xrpc: XrpcClient) {
  // `Name` only tells the type system which member of the answer holds the items; nothing checks
  // it at run time, so it has to match what `method` returns. The subject is spread first, which
  // lets a method without one, such as `getBlocks`, pass an empty object.
  function graphPage<Name extends string, Item>(
    method: string,
    subject: Record<string, string>,
    { limit = 50, cursor }: Paged,
    labelled: Labelled = {},
  ): Promise<Page<Name, Item>> {
    const query = { ...subject, limit, ...onlySet({ cursor }) };
    return xrpc.readAppView(`app.bsky.graph.${method}`, query, labelled);
  }

  async function getLabelers(dids: readonly string[]): Promise<LabelerView[]> {
    const query = { dids, detailed: true };
    return (await xrpc.readAppView<Page<"views", LabelerView>>("app.bsky.labeler.getServices", query)).views;
  }

  // Registering and unregistering differ only in the method name. The request is proxied to the
  // push service that the registration itself names, so unregistering needs the same `serviceDid`
  // as before to reach the same service.
  async function tellPushService(
    method: string,
    { serviceDid, token, platform, appId }: PushRegistration,
  ): Promise<void> {
    // Picking the four members keeps anything else on the caller's object out of the request.
    const body = { serviceDid, token, platform, appId };
    await xrpc.post(`app.bsky.notification.${method}`, body, {
      proxy: `${serviceDid}#bsky_notif`,
      parseJson: false,
    });
  }

  return {
    getSession(): Promise<SessionInfo> {
      return xrpc.read("com.atproto.server.getSession", undefined);
    },

    // Labelers default to an empty list, so the client gets an explicit list even when the caller
    // names none.
    getProfile(actor: string, { labelers = [] }: Labelled = {}): Promise<ProfileViewDetailed> {
      return xrpc.readAppView("app.bsky.actor.getProfile", { actor }, { labelers });
    },
    // Results are joined batch by batch and nothing pairs them with `actors`. An account missing
    // from an answer leaves no gap, so match profiles by DID and not by index.
    async getProfiles(
      actors: readonly string[],
      { labelers = [] }: Labelled = {},
    ): Promise<ProfileViewDetailed[]> {
      // The batches go out together: 60 actors make three requests, of 25, 25 and 10.
      // `Promise.all` keeps the order of the batches whichever answers first, and one failed batch
      // rejects the whole call.
      const answers = await Promise.all(
        batch(actors, MAX_ACTORS).map((some) =>
          xrpc.readAppView<Page<"profiles", ProfileViewDetailed>>(
            "app.bsky.actor.getProfiles",
            { actors: some },
            { labelers },
          ),
        ),
      );
      return answers.flatMap(({ profiles }) => profiles);
    },
    searchProfiles(
      q: string,
      { limit = 10, cursor, labelers = [] }: Options = {},
    ): Promise<Page<"actors", Profile>> {
      return xrpc.readAppView(
        "app.bsky.actor.searchActors",
        { q, limit, ...onlySet({ cursor }) },
        { labelers },
      );
    },
    searchProfilesTypeahead(
      q: string,
      { limit = 12, labelers = [] }: { limit?: number } & Labelled = {},
    ): Promise<Page<"actors", Profile>> {
      return xrpc.readAppView("app.bsky.actor.searchActorsTypeahead", { q, limit }, { labelers });
    },
    // Taking `labelers` out leaves `page` with just the limit and cursor. Given `{ limit: 20,
    // labelers }`, the query gets the actor and limit 20, and the labelers travel as an option.
    // The other graph reads with labelers split their options the same way.
    getFollowers(
      actor: string,
      { labelers = [], ...page }: Options = {},
    ): Promise<Page<"followers", Profile>> {
      return graphPage("getFollowers", { actor }, page, { labelers });
    },
    getKnownFollowers(
      actor: string,
      { labelers = [], ...page }: Options = {},
    ): Promise<Page<"followers", Profile>> {
      return graphPage("getKnownFollowers", { actor }, page, { labelers });
    },
    getFollows(actor: string, { labelers = [], ...page }: Options = {}): Promise<Page<"follows", Profile>> {
      return graphPage("getFollows", { actor }, page, { labelers });
    },
    getBlocks({ labelers = [], ...page }: Options = {}): Promise<Page<"blocks", Profile>> {
      return graphPage("getBlocks", {}, page, { labelers });
    },
    getMutes({ labelers = [], ...page }: Options = {}): Promise<Page<"mutes", Profile>> {
      return graphPage("getMutes", {}, page, { labelers });
    },
    // The answer carries the list itself beside its items, so the default of one item is enough to
    // learn about the list. A caller that wants the members has to pass a larger limit and follow
    // the cursor.
    getList(
      list: string,
      { limit = 1, cursor }: Paged = {},
    ): Promise<Page<"items", ListItemView> & { list: ListView }> {
      return xrpc.readAppView("app.bsky.graph.getList", { list, limit, ...onlySet({ cursor }) });
    },
    getActorLists(actor: string, page: Paged = {}): Promise<Page<"lists", ListView>> {
      return graphPage("getLists", { actor }, page);
    },
    getListsWithMembership(
      actor: string,
      page: Paged = {},
    ): Promise<Page<"listsWithMembership", ListWithMembership>> {
      return graphPage("getListsWithMembership", { actor }, page);
    },

    muteActor(actor: string): Promise<ApiResponse<null>> {
      return xrpc.tellAppView("app.bsky.graph.muteActor", { actor });
    },
    unmuteActor(actor: string): Promise<ApiResponse<null>> {
      return xrpc.tellAppView("app.bsky.graph.unmuteActor", { actor });
    },
    muteModList(list: string): Promise<ApiResponse<null>> {
      return xrpc.tellAppView("app.bsky.graph.muteActorList", { list });
    },
    unmuteModList(list: string): Promise<ApiResponse<null>> {
      return xrpc.tellAppView("app.bsky.graph.unmuteActorList", { list });
    },
    getLabelers,
    // An answer without views becomes null, but a failed request still rejects, so null does not
    // stand for a network error.
    async getLabeler(did: string): Promise<LabelerView | null> {
      return (await getLabelers([did]))[0] ?? null;
    },
    /** The report goes to the labeler that the user has chosen. */
    async createModerationReport({
      reasonType,
      reason,
      subject,
      labelerDid,
    }: {
      reasonType: string;
      reason?: string;
      subject: object;
      labelerDid: string;
    }): Promise<unknown> {
      const body = { reasonType, subject, ...onlySet({ reason }) };
      // A proxy is written as a DID, `#` and the id of a service in that DID's document. The
      // account's server forwards the report there.
      const options = { proxy: `${labelerDid}#atproto_labeler` };
      return (await xrpc.post<unknown>("com.atproto.moderation.createReport", body, options)).data;
    },

    // The entries count as `unknown` until `readWellFormedPreferences` has gone through them, so
    // callers get typed records and not the raw answer.
    async getPreferences(): Promise<PreferenceRecord[]> {
      const { preferences } = await xrpc.read<{ preferences: unknown[] }>(
        "app.bsky.actor.getPreferences",
        undefined,
      );
      return readWellFormedPreferences(preferences);
    },
    /** The account's own server keeps them, and refuses them when another app view than its own is named. */
    updatePreferences(preferences: readonly PreferenceRecord[]): Promise<ApiResponse<null>> {
      // The list is sent whole, so a caller that changes one preference has to pass the others
      // along too.
      return xrpc.post<null>("app.bsky.actor.putPreferences", { preferences }, { parseJson: false });
    },

    getNotifications({
      cursor,
      limit = 31,
      reasons = [],
      labelers = [],
    }: Options & { reasons?: readonly string[] } = {}): Promise<
      Page<"notifications", NotificationView> & { seenAt?: string; priority?: boolean }
    > {
      // A first page sends an empty cursor here, where the other paged reads pass theirs through
      // `onlySet`. An empty `reasons` leaves the filter out of the query altogether, which asks
      // for notifications of all kinds.
      const query = { cursor: cursor ?? "", limit, ...(reasons.length > 0 ? { reasons } : {}) };
      return xrpc.readAppView("app.bsky.notification.listNotifications", query, { labelers });
    },
    async getNumNotifications(): Promise<number> {
      return (
        await xrpc.read<{ count: number }>("app.bsky.notification.getUnreadCount", undefined, {
          proxy: xrpc.bskyAppViewServiceDid,
        })
      ).count;
    },
    // The flag is sent in both cases, so the count does not depend on the server's default.
    getChatUnreadCounts({
      includeGroupChats = true,
    }: {
      includeGroupChats?: boolean;
    } = {}): Promise<ChatUnreadCounts> {
      const options = { proxy: xrpc.chatAppViewServiceDid };
      return xrpc.read("chat.bsky.convo.getUnreadCounts", { includeGroupChats }, options);
    },
    /** Those that came up to then. */
    async markNotificationsAsRead(seenAt: string): Promise<void> {
      await xrpc.tellAppView("app.bsky.notification.updateSeen", { seenAt });
    },
    // The answer's `activitySubscription` is optional, so callers have to handle an answer that
    // names the subject alone.
    async putActivitySubscription(
      subject: string,
      activitySubscription: ActivitySubscription,
    ): Promise<ActivitySubscriptionAnswer> {
      const nsid = "app.bsky.notification.putActivitySubscription";
      const options = { proxy: xrpc.bskyAppViewServiceDid };
      return (await xrpc.post<ActivitySubscriptionAnswer>(nsid, { subject, activitySubscription }, options))
        .data;
    },
    registerPush(registration: PushRegistration): Promise<void> {
      return tellPushService("registerPush", registration);
    },
    unregisterPush(registration: PushRegistration): Promise<void> {
      return tellPushService("unregisterPush", registration);
    },
  };
}
