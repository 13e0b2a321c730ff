import type { DataLayer } from "./dataLayer/dataLayer.ts";
import { FeedInteractionHandler, ListInteractionHandler } from "./interactionHandlers/feedsAndLists.ts";
import { PostInteractionHandler } from "./interactionHandlers/posts.ts";
import { ProfileInteractionHandler } from "./interactionHandlers/profiles.ts";
import type { PostComposerService } from "./postComposerService.ts";
import type { ReportService } from "./reportService.ts";

export { FeedInteractionHandler, ListInteractionHandler } from "./interactionHandlers/feedsAndLists.ts";
export { PostInteractionHandler } from "./interactionHandlers/posts.ts";
export { ProfileInteractionHandler } from "./interactionHandlers/profiles.ts";

/** Stands where a handler would be while nobody is signed in: screens must not offer what needs an account. */
function loggedOutHandler<Handler extends object>(name: string): Handler {
  return new Proxy({} as Handler, {
    get(_target, member) {
      throw new Error(`${name}.${String(member)} called while logged out`);
    },
  });
}

/** The four handlers through which every screen and menu acts on posts, accounts, feeds and lists. */
export class InteractionHandlers {
  readonly postInteractionHandler: PostInteractionHandler;
  readonly profileInteractionHandler: ProfileInteractionHandler;
  readonly feedInteractionHandler: FeedInteractionHandler;
  readonly listInteractionHandler: ListInteractionHandler;

  constructor({
    session,
    dataLayer,
    postComposerService,
    reportService,
  }: {
    session: object | null;
    dataLayer: DataLayer;
    postComposerService: PostComposerService | null;
    reportService: ReportService | null;
  }) {
    this.postInteractionHandler = session
      ? new PostInteractionHandler(dataLayer, postComposerService, reportService)
      : loggedOutHandler("postInteractionHandler");
    this.profileInteractionHandler = session
      ? new ProfileInteractionHandler(dataLayer, reportService)
      : loggedOutHandler("profileInteractionHandler");
    this.feedInteractionHandler = session
      ? new FeedInteractionHandler(dataLayer)
      : loggedOutHandler("feedInteractionHandler");
    this.listInteractionHandler = session
      ? new ListInteractionHandler(dataLayer)
      : loggedOutHandler("listInteractionHandler");
  }
}
