import type { HostMethods, PluginEvents, PluginUser } from "../plugins/protocol.ts";
import { BinaryCache } from "./binaryCache.ts";
import type { Composer } from "./composer.ts";
import { addEventListener } from "./events.ts";
import type { Menu } from "./menu.ts";
import { hostCall } from "./runtime.ts";

/** What listeners fill: the menu that opens, or the composer. */
interface EventBuilders {
  "post-context-menu": Menu;
  "profile-context-menu": Menu;
  "post-composer-open": Composer;
}

/** Everything that the user sees in the client, for reading. What can't be loaded is null. */
export class PluginData {
  getPost(uri: string) {
    return hostCall("getPost", { uri });
  }

  getProfile(did: string) {
    return hostCall("getProfile", { did });
  }

  getDetailedProfile(did: string) {
    return hostCall("getDetailedProfile", { did });
  }

  getKnownFollowers(did: string) {
    return hostCall("getKnownFollowers", { did });
  }

  getRecord(repo: string, collection: string, rkey: string) {
    return hostCall("getRecord", { repo, collection, rkey });
  }

  /** The records that link to a subject; `source` is like "app.bsky.graph.listitem:list". */
  getBacklinks({ subject, source, limit = 100 }: { subject: string; source: string; limit?: number }) {
    return hostCall("getBacklinks", { subject, source, limit });
  }

  getPostThread(uri: string) {
    return hostCall("getPostThread", { uri });
  }

  getList(uri: string) {
    return hostCall("getList", { uri });
  }

  getFeedGenerator(uri: string) {
    return hostCall("getFeedGenerator", { uri });
  }

  getCurrentUserProfile() {
    return hostCall("getCurrentUserProfile", {});
  }

  /** Any query of the network that plugins may make, with the server's raw answer. */
  xrpcQuery(nsid: string, params: Parameters<HostMethods["xrpcQuery"]>[0]["params"] = {}) {
    return hostCall("xrpcQuery", { nsid, params });
  }
}

/** The plugin's handle on the client. */
export class App {
  /** Who is signed in; known when `onload` runs. */
  currentUser: PluginUser | null = null;
  readonly data = new PluginData();
  readonly binaryCache = new BinaryCache();

  on<Event extends keyof PluginEvents>(
    event: Event,
    listener: (builder: EventBuilders[Event], ...args: PluginEvents[Event]["args"]) => unknown,
  ): void {
    addEventListener(event, listener);
  }

  /** Has the feed filters judge a loaded feed again, or all of them. */
  refreshFeedFilters(feedUri: string | null = null) {
    return hostCall("refreshFeedFilters", feedUri);
  }

  muteActor(did: string) {
    return hostCall("muteActor", { did, mute: true });
  }

  unmuteActor(did: string) {
    return hostCall("muteActor", { did, mute: false });
  }

  blockActor(did: string) {
    return hostCall("blockActor", { did, block: true });
  }

  unblockActor(did: string) {
    return hostCall("blockActor", { did, block: false });
  }

  showLessLikeThis(postUri: string, feedUri: string) {
    return hostCall("showLessLikeThis", { postUri, feedUri });
  }

  showMoreLikeThis(postUri: string, feedUri: string) {
    return hostCall("showMoreLikeThis", { postUri, feedUri });
  }
}
