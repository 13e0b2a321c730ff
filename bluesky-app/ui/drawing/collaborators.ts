import type { NodeToken, RichTextToken } from "../../core/richText/richTextHelpers.ts";
import type { SignalMap } from "../../core/signals.ts";
import type { Facet, FeedGeneratorView, PostView, Profile } from "../../core/wire.ts";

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

/** What templates ask of the handler of actions on accounts; it asks before an unfollow and reports by itself. */
export interface ProfileActions {
  handleFollow(profile: Profile, doFollow: boolean): unknown;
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
/** The text of one post and where it stands, as plugins that change texts receive it. */
export interface RichTextContext {
  surface?: string;
  uri?: string;
  did?: string | null;
  numberOfLines: null;
  source: { text: string; facets: readonly Facet[] };
}
export interface RichTextPlugins {
  /** Rises with every plugin that begins or ends changing texts. */
  readonly $richTextTransformsVersion: { get(): number };
  getClaimedFacetTypes(): ReadonlySet<string>;
  /** Null when no plugin has anything to say. */
  transformRichTextTokens(
    tokens: readonly RichTextToken[],
    context: RichTextContext,
  ): Promise<RichTextToken[] | null>;
  renderRichTextNodeToken(token: NodeToken, host: Element): Node | null;
}

/** The named fields that a place in the client tells plugins about. */
export type SlotContext = Record<string, string>;
export interface SlotRegistration {
  pluginId: string;
  versionFor(context: SlotContext): number;
  /** The part of the context that the content depends on, as text. */
  contextKeyFor(context: SlotContext): string;
  /** An element tree or null; at once when it is known already. */
  request(context: SlotContext): unknown;
}
export interface SlotRenderRoot {
  render(tree: unknown): Node;
}
export interface SlotPlugins {
  readonly $slots: Pick<SignalMap<string, readonly SlotRegistration[]>, "get">;
  getSlotRegistrations(name: string): readonly SlotRegistration[];
  getRenderer(pluginId: string): { createRoot(): SlotRenderRoot } | null;
}

/** What post templates ask of the plugin system; they hand it on to the elements that plugins draw in. */
export interface PostPlugins extends RichTextPlugins, SlotPlugins {
  getPostContextMenuItems(post: PostView, context: PostMenuContext): Promise<PluginMenuItem[]>;
}

/** What the top of a profile asks of the plugin system. */
export interface ProfilePlugins extends PostPlugins {
  getProfileContextMenuItems(profile: Profile): Promise<PluginMenuItem[]>;
}
