import type { FeedGeneratorView, PostView, Profile } from "../wire.ts";

/** What post templates ask of the handler of post actions; every action reports to the user by itself. */
export interface PostActions {
  handleLike(post: PostView, doLike: boolean): unknown;
  handleRepost(post: PostView, doRepost: boolean): unknown;
  handleQuotePost(post: PostView): unknown;
  handleBookmark(post: PostView, doBookmark: boolean): unknown;
  handleHidePost(post: PostView): Promise<boolean>;
  handleMuteAuthor(profile: Profile, doMute: boolean): unknown;
  handleBlockAuthor(profile: Profile, doBlock: boolean): Promise<boolean>;
  handleDeletePost(post: PostView): Promise<boolean>;
  handlePinPost(post: PostView, doPin: boolean): unknown;
  handleReport(post: PostView): unknown;
}

export interface PluginMenuItem {
  pluginId: string;
  title: string;
  iconElement: Element | null;
  invoke(): unknown;
}
export interface PostMenuContext {
  feedGenerator: FeedGeneratorView | null;
  feedContext: string | null;
  feedProxyUrl: string | null;
}
/** What post templates ask of the plugin system; they hand it on to the elements that plugins draw in. */
export interface PostPlugins {
  getPostContextMenuItems(post: PostView, context: PostMenuContext): Promise<PluginMenuItem[]>;
}
