/**
 * The network's own objects as this client holds them: the shapes of the published schemas, with the
 * members that the client itself adds to stored or hydrated views.
 */

import type { ComAtprotoLabelDefs } from "@atcute/atproto";
import type {
  AppBskyActorDefs,
  AppBskyActorProfile,
  AppBskyBookmarkDefs,
  AppBskyDraftDefs,
  AppBskyEmbedExternal,
  AppBskyEmbedImages,
  AppBskyEmbedRecord,
  AppBskyEmbedRecordWithMedia,
  AppBskyEmbedVideo,
  AppBskyFeedDefs,
  AppBskyFeedGetLikes,
  AppBskyFeedPost,
  AppBskyGraphDefs,
  AppBskyGraphGetListsWithMembership,
  AppBskyGraphList,
  AppBskyLabelerDefs,
  AppBskyNotificationListNotifications,
  AppBskyRichtextFacet,
  AppBskyUnspeccedDefs,
  AppBskyUnspeccedGetPostThreadOtherV2,
  ChatBskyActorDefs,
  ChatBskyActorGetStatus,
  ChatBskyConvoDefs,
  ChatBskyConvoGetConvoAvailability,
  ChatBskyConvoGetLog,
  ChatBskyGroupDefs,
} from "@atcute/bluesky";

/**
 * A schema type with its patterned texts (DIDs, AT URIs, handles, times) read as plain text. Literal
 * texts, `$type` among them, stay exact, so unions can still be told apart.
 */
export type Wire<T> = T extends string
  ? Record<never, never> extends Record<T, 1>
    ? string
    : T
  : T extends number | boolean | bigint | null | undefined
    ? T
    : T extends readonly (infer Item)[]
      ? Wire<Item>[]
      : T extends object
        ? { [K in keyof T]: Wire<T[K]> }
        : T;

/** A label definition that applies to an account or a post, with who defined it and what the user chose. */
export type LabelDefinition = Wire<ComAtprotoLabelDefs.LabelValueDefinition> & {
  /** False: the user can't change the setting. Only built-in definitions carry this. */
  configurable?: boolean;
};
export type Label = Wire<ComAtprotoLabelDefs.Label>;
export type LabelerView = Wire<AppBskyLabelerDefs.LabelerViewDetailed>;
export interface LabelDecision {
  visibility: string;
  label: Label;
  labelDefinition: LabelDefinition;
  labeler: LabelerView | null;
}

interface ProfileLabelDecisions {
  badgeLabels?: LabelDecision[];
  blurLabel?: LabelDecision | null;
  contentLabel?: LabelDecision | null;
  /** Built from the account's own profile record, without the app view's counts and `viewer`. */
  isPartial?: boolean;
  /** Why the network shows nothing of the signed-in account, in words for its owner. */
  suspension?: string;
}
export type ProfileViewBasic = Wire<AppBskyActorDefs.ProfileViewBasic> & ProfileLabelDecisions;
export type ProfileView = Wire<AppBskyActorDefs.ProfileView> & ProfileLabelDecisions;
export type ProfileViewDetailed = Wire<AppBskyActorDefs.ProfileViewDetailed> & ProfileLabelDecisions;
/** What every profile view offers, however much of it the server sent. */
export type Profile = Omit<ProfileViewBasic, "$type"> & Partial<Omit<ProfileViewDetailed, "$type">>;
export type ListRecord = Wire<AppBskyGraphList.Main>;
export type ProfileRecord = Wire<AppBskyActorProfile.Main>;

export type Facet = Wire<AppBskyRichtextFacet.Main>;
export type FacetFeature = Facet["features"][number];

export type PostRecord = Wire<AppBskyFeedPost.Main>;
export type ImagesEmbedView = Wire<AppBskyEmbedImages.View>;
export type ExternalEmbedView = Wire<AppBskyEmbedExternal.View>;
export type VideoEmbedView = Wire<AppBskyEmbedVideo.View>;
export type RecordEmbedView = Wire<AppBskyEmbedRecord.View>;
export type RecordWithMediaEmbedView = Wire<AppBskyEmbedRecordWithMedia.View>;
export type QuotedRecordView = Wire<AppBskyEmbedRecord.ViewRecord> & {
  isHidden?: boolean;
  hasMutedWord?: boolean;
  badgeLabels?: LabelDecision[];
  contentLabel?: LabelDecision | null;
  mediaLabel?: LabelDecision | null;
};

/** Whatever a post can quote: a post, the placeholder of one, or a feed generator, list, labeler or starter pack. */
export type QuotedRecord =
  Exclude<RecordEmbedView["record"], { $type: "app.bsky.embed.record#viewRecord" }> | QuotedRecordView;
export type BlockedQuote = Extract<QuotedRecord, { $type: "app.bsky.embed.record#viewBlocked" }>;

export type PostViewerState = Wire<AppBskyFeedDefs.ViewerState> & {
  /** A reply that the user has just written; its chain comes first in the thread. */
  priorityReply?: boolean;
  isHidden?: boolean;
  hasMutedWord?: boolean;
};
export type PostView = Omit<Wire<AppBskyFeedDefs.PostView>, "author" | "record" | "viewer"> & {
  author: ProfileViewBasic;
  /** The post record as its author's server stores it; readers treat missing members as absent. */
  record: PostRecord;
  viewer?: PostViewerState;
  /** Whom a reply answers. Not a member of its record, where its author could name anybody. */
  parentAuthor?: ProfileViewBasic;
  /** Left out of the thread's answer because of a block and found through backlinks. */
  isBlockedReply?: boolean;
  /** Hidden by the author of the thread. */
  isHidden?: boolean;
  badgeLabels?: LabelDecision[];
  contentLabel?: LabelDecision | null;
  mediaLabel?: LabelDecision | null;
};
export type BlockedPost = Wire<AppBskyFeedDefs.BlockedPost>;
export type NotFoundPost = Wire<AppBskyFeedDefs.NotFoundPost>;
/** A post that a block hid and whose record is confirmed gone. */
export interface UnavailablePost {
  $type: "__unavailablePost";
  uri: string;
}
export type EmptyPost = BlockedPost | NotFoundPost | UnavailablePost;
export type Post = PostView | EmptyPost;

export type FeedViewPost = Omit<Wire<AppBskyFeedDefs.FeedViewPost>, "post" | "reply"> & {
  post: Post;
  reply?: { root: Post; parent: Post; grandparentAuthor?: ProfileViewBasic };
};
export interface ThreadViewPost {
  $type?: "app.bsky.feed.defs#threadViewPost";
  post: PostView;
  parent?: ThreadNode;
  replies?: ThreadNode[];
  threadContext?: Wire<AppBskyFeedDefs.ThreadContext>;
}
export type ThreadNode = ThreadViewPost | EmptyPost;

export type FeedGeneratorView = Wire<AppBskyFeedDefs.GeneratorView>;
export type ListView = Wire<AppBskyGraphDefs.ListView>;
export type ListItemView = Wire<AppBskyGraphDefs.ListItemView>;
export type StarterPackView = Wire<AppBskyGraphDefs.StarterPackView>;
export type NotificationView = Wire<AppBskyNotificationListNotifications.Notification>;
export type BookmarkView = Omit<Wire<AppBskyBookmarkDefs.BookmarkView>, "item"> & { item: Post };
export type DraftView = Wire<AppBskyDraftDefs.DraftView>;
export type Draft = Wire<AppBskyDraftDefs.Draft>;
export type DraftPost = Wire<AppBskyDraftDefs.DraftPost>;
export type LikeView = Wire<AppBskyFeedGetLikes.Like>;
export type ListWithMembership = Wire<AppBskyGraphGetListsWithMembership.ListWithMembership>;
/** Feedback on a feed item, as its generator receives it. */
export type FeedInteraction = Wire<AppBskyFeedDefs.Interaction>;
/** A reply that the app view puts behind "show more". */
export type HiddenReplyItem = Wire<AppBskyUnspeccedGetPostThreadOtherV2.ThreadItem>;
export type TrendView = Wire<AppBskyUnspeccedDefs.TrendView>;

export type ConvoView = Wire<ChatBskyConvoDefs.ConvoView>;
export type MessageView = Wire<ChatBskyConvoDefs.MessageView>;
export type DeletedMessageView = Wire<ChatBskyConvoDefs.DeletedMessageView>;
export type SystemMessageView = Wire<ChatBskyConvoDefs.SystemMessageView>;
/** Whatever can stand in a conversation. */
export type ChatMessage = MessageView | DeletedMessageView | SystemMessageView;
export type ChatLogEntry = Wire<ChatBskyConvoGetLog.$output>["logs"][number];
export type MessageAndReactionView = Wire<ChatBskyConvoDefs.MessageAndReactionView>;
/** What the conversation list can show as a conversation's last event. */
export type ChatInteraction = ChatMessage | MessageAndReactionView;
export type MessageInput = Wire<ChatBskyConvoDefs.MessageInput>;
export type ReactionView = Wire<ChatBskyConvoDefs.ReactionView>;
export type ChatProfile = Wire<ChatBskyActorDefs.ProfileViewBasic>;
export type ChatActorStatus = Wire<ChatBskyActorGetStatus.$output>;
export type ConvoAvailability = Wire<ChatBskyConvoGetConvoAvailability.$output>;
export type JoinLinkPreview =
  | Wire<ChatBskyGroupDefs.JoinLinkPreviewView>
  | Wire<ChatBskyGroupDefs.DisabledJoinLinkPreviewView>
  | Wire<ChatBskyGroupDefs.InvalidJoinLinkPreviewView>;

/** Records that this client adds to the account's preferences; other clients may have changed their members. */
export type ClientPreferenceRecord =
  | { $type: "app.bsky.actor.defs#tavrelHiddenPostsPref"; items?: unknown }
  | { $type: "app.bsky.actor.defs#tavrelSearchHistoryPref"; searches?: unknown; profiles?: unknown }
  | { $type: "app.bsky.actor.defs#tavrelGifHistoryPref"; gifs?: unknown }
  | { $type: "app.bsky.actor.defs#tavrelPluginSettingsPref"; pluginId: string; data: unknown }
  | { $type: "app.bsky.actor.defs#tavrelInstalledPluginsPref"; plugins?: InstalledPlugin[] }
  | { $type: "app.bsky.actor.defs#tavrelRefusedEntryPref"; source: string; json: string };
export type PreferenceRecord = Wire<AppBskyActorDefs.Preferences>[number] | ClientPreferenceRecord;
export type SavedFeed = Wire<AppBskyActorDefs.SavedFeed>;
export type MutedWord = Wire<AppBskyActorDefs.MutedWord>;

/** A plugin of the account, as the plugin system keeps it in the preferences. */
export interface InstalledPlugin {
  id: string;
  name: string;
  version: string;
  author?: string;
  description?: string;
  /** The repository that the plugin was installed from; null for one of this machine's own. */
  repo: string | null;
  /** Installed by the repository's address, so that no registry speaks for it. */
  isUnregistered?: true;
  enabled: boolean;
  /** What the user granted; a member is there only when set or not empty. */
  permissions?: { fetch?: string[]; userFetch?: boolean; actions?: string[] };
  userGrantedFetchOrigins?: string[];
}

/** One size or encoding of a GIF; `dims` is [width, height]. */
export interface GifFormat {
  url: string;
  dims?: number[];
}
/** A result of the GIF service, of which the client reads these members. */
export interface GifObject {
  id: string;
  title?: string;
  content_description?: string;
  media_formats: Partial<Record<"gif" | "tinygif" | "preview" | "mp4" | "webm", GifFormat>>;
}

/** Items loaded page by page, under the name that the server gives the list; null: no further page. */
export type PagedCollection<ItemKey extends string, Item> = { [K in ItemKey]: Item[] } & {
  cursor: string | null;
};
/** One tab of the home screen. */
export type PinnedItem =
  | { type: "timeline"; data: { uri: string; displayName: string } }
  | { type: "feed"; data: FeedGeneratorView }
  | { type: "list"; data: ListView };
