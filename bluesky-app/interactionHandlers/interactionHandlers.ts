/*
 * Builds the objects through which the interface acts on posts, accounts, feeds and lists, and
 * decides once, at construction, whether they work at all. With a session, each field is backed by
 * a callback that imports its class and creates it with the data layer and the services it needs.
 * The classes are imported here as types only, so their modules are not loaded along with this
 * one. Without a session, each field throws as soon as a member is read.
 */
import { loadedLater, loadOrTell, type Operations } from "../core/utils.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import type { PostComposerService } from "../dialogs/composer/postComposerService.ts";
import type { ReportService } from "../dialogs/reports/reportService.ts";
import type { FeedInteractionHandler, ListInteractionHandler } from "./feedsAndLists.ts";
import type { PostInteractionHandler } from "./posts.ts";
import type { ProfileInteractionHandler } from "./profiles.ts";

/** Stands where a handler would be while nobody is signed in: screens must not offer what needs an account. */
function loggedOutHandler<Handler extends object>(name: string): Handler {
  // The trap fires on the read, before any call, so even a check whether a method exists throws.
  // Awaiting such a handler would throw as well, because await looks up then.
  return new Proxy({} as Handler, {
    get(_target, member) {
      // String() is needed because a member can be a symbol, which a template literal refuses to
      // convert.
      throw new Error(`${name}.${String(member)} called while logged out`);
    },
  });
}

/** The four handlers through which every screen and menu acts on posts, accounts, feeds and lists. */
export class InteractionHandlers {
  readonly postInteractionHandler: Operations<PostInteractionHandler>;
  readonly profileInteractionHandler: Operations<ProfileInteractionHandler>;
  readonly feedInteractionHandler: Operations<FeedInteractionHandler>;
  readonly listInteractionHandler: Operations<ListInteractionHandler>;

  constructor({
    session,
    dataLayer,
    postComposerService,
    reportService,
  }: {
    session: object | null;
    dataLayer: DataLayer;
    postComposerService: PostComposerService | null;
    reportService: Operations<ReportService> | null;
  }) {
    if (!session) {
      this.postInteractionHandler = loggedOutHandler("postInteractionHandler");
      this.profileInteractionHandler = loggedOutHandler("profileInteractionHandler");
      this.feedInteractionHandler = loggedOutHandler("feedInteractionHandler");
      this.listInteractionHandler = loggedOutHandler("listInteractionHandler");
      // Without this return the fields would be assigned again below with working handlers.
      return;
    }
    this.postInteractionHandler = loadedLater(async () => {
      const { PostInteractionHandler } = await loadOrTell(() => import("./posts.ts"));
      return new PostInteractionHandler(dataLayer, postComposerService, reportService);
    });
    this.profileInteractionHandler = loadedLater(async () => {
      const { ProfileInteractionHandler } = await loadOrTell(() => import("./profiles.ts"));
      return new ProfileInteractionHandler(dataLayer, reportService);
    });
    this.feedInteractionHandler = loadedLater(async () => {
      const { FeedInteractionHandler } = await loadOrTell(() => import("./feedsAndLists.ts"));
      return new FeedInteractionHandler(dataLayer);
    });
    // Shares its module with the feed handler; a module is evaluated once, however often it is
    // imported.
    this.listInteractionHandler = loadedLater(async () => {
      const { ListInteractionHandler } = await loadOrTell(() => import("./feedsAndLists.ts"));
      return new ListInteractionHandler(dataLayer);
    });
  }
}
