import { isPostView } from "../../../core/dataHelpers.ts";
import { Signal } from "../../../core/signals.ts";
import { postFeedTemplate } from "../../../ui/posts/postFeed.ts";
import type { PluginRenderContext } from "../renderContext.ts";
import { NamedListState, PluginNamedList } from "./plugin-named-list.ts";

class PostsFeedState extends NamedListState {
  $uris = new Signal.State<readonly string[]>([]);
}

/** Posts that a plugin names, drawn like a feed. */
export class PluginPostsFeed extends PluginNamedList {
  static observedAttributes = ["uris", "empty-message"];
  protected readonly state = new PostsFeedState("plugin-posts-feed");
  protected readonly $names = this.state.$uris;
  protected readonly errorClass = "posts-feed-error";

  /** Once there was a list it stays, and grows as further posts arrive. */
  protected load(uris: readonly string[], { dataLayer }: PluginRenderContext): Promise<unknown> {
    return dataLayer.declarative.ensurePosts(uris);
  }

  protected listTemplate(context: PluginRenderContext, failure: unknown): unknown {
    const { dataLayer, isAuthenticated, pluginService, postInteractionHandler } = context;
    const { $uris, $emptyMessage, $loaded } = this.state;
    const { $hydratedPosts, $currentUser, $currentUserDid } = dataLayer.derived;
    const posts = $uris
      .get()
      .map((uri) => $hydratedPosts.get(uri))
      .filter(isPostView);
    return postFeedTemplate({
      feed: $loaded.get() ? { feed: posts.map((post) => ({ post })), cursor: null } : null,
      currentUser: $currentUser.get(),
      currentUserDid: $currentUserDid.get(),
      isAuthenticated,
      postInteractionHandler,
      pluginService,
      emptyMessage: $emptyMessage.get(),
      failure,
    });
  }
}
PluginPostsFeed.register();
