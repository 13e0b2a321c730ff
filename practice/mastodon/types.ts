import type { Ask } from "./api/ask.ts";

/** Somebody with a profile, on one server; the others know copies of it under ids of their own. */
export interface Actor {
  uri: string;
  /** The name of the server that the account lives on, such as "first". */
  home: string;
  username: string;
  displayName: string;
  /** HTML, as servers send it. */
  note: string;
  fields: { name: string; value: string; verifiedAt?: string }[];
  /** Names a picture of the media store. */
  avatar: string;
  header: string;
  isBot: boolean;
  isGroup: boolean;
  isLocked: boolean;
  isDiscoverable: boolean;
  isIndexable: boolean;
  isNoIndex: boolean;
  hidesFollows: boolean;
  isMemorial: boolean;
  /** Moderators keep it out of lists. */
  isLimited: boolean;
  /** Visitors can have its posts sent by e-mail. */
  sendsEmails: boolean;
  /** Looks at every quote before it shows. */
  reviewsQuotes: boolean;
  avatarDescription: string;
  headerDescription: string;
  createdAtMs: number;
  password: string;
  email: string;
  /** Numbers of people who live on servers beyond these three. */
  farFollowers: number;
  movedTo?: string;
  roles: { id: string; name: string; color: string }[];
  attributionDomains: string[];
  defaults: {
    visibility: Visibility;
    sensitive: boolean;
    language: string | null;
    quotePolicy: QuotePolicy;
  };
  featuredTags: { name: string; id: string }[];
}

export type Visibility = "public" | "unlisted" | "private" | "direct";
export type QuotePolicy = "public" | "followers" | "nobody";
export type QuoteState = "pending" | "accepted" | "rejected" | "revoked";

export interface Media {
  id: string;
  type: "image" | "gifv" | "video" | "audio" | "unknown";
  /** Names of files in the media store. */
  file: string;
  preview: string;
  width: number;
  height: number;
  description: string | null;
  blurhash: string | null;
  focus: { x: number; y: number };
  durationSeconds?: number;
  /** Until then the server answers that it is still working on it. */
  readyAtMs: number;
  owner: string;
}

export interface Poll {
  id: string;
  options: string[];
  expiresAtMs: number | null;
  isMultiple: boolean;
  hidesTotals: boolean;
  votes: Map<string, number[]>;
  /** Votes of people beyond these servers, by option. */
  farVotes: number[];
}

export interface Card {
  url: string;
  title: string;
  description: string;
  type: "link" | "photo" | "video" | "rich";
  authorName: string;
  authorUrl: string;
  /** The actor that the page names as its author. */
  author?: string;
  providerName: string;
  providerUrl: string;
  html: string;
  width: number;
  height: number;
  image: string | null;
  imageDescription: string;
  embedUrl: string;
  publishedAt: string | null;
  language: string | null;
}

export interface Version {
  text: string;
  spoilerText: string;
  isSensitive: boolean;
  media: Media[];
  pollOptions: string[] | null;
  createdAtMs: number;
}

export interface Post {
  uri: string;
  author: string;
  createdAtMs: number;
  editedAtMs: number | null;
  /** What was typed. */
  text: string;
  /** HTML in place of what the text would give, for posts of other software. */
  html?: string;
  spoilerText: string;
  visibility: Visibility;
  isSensitive: boolean;
  language: string | null;
  inReplyTo: string | null;
  boostOf: string | null;
  quoteOf: string | null;
  quoteState: QuoteState;
  /** Until then the quote waits for the other server's word. */
  quoteSettlesAtMs: number;
  quotePolicy: QuotePolicy;
  media: Media[];
  poll: Poll | null;
  card: Card | null;
  application: string | null;
  mentions: string[];
  tags: string[];
  favouritedBy: Set<string>;
  farFavourites: number;
  farBoosts: number;
  farReplies: number;
  isDeleted: boolean;
  history: Version[];
  reactions: Map<string, Set<string>>;
}

export interface Relation {
  following: boolean;
  requested: boolean;
  showsBoosts: boolean;
  notifies: boolean;
  languages: string[] | null;
  muting: boolean;
  mutesNotifications: boolean;
  muteEndsAtMs: number | null;
  blocking: boolean;
  endorsed: boolean;
  note: string;
}

export type NotificationType =
  | "mention"
  | "status"
  | "reblog"
  | "follow"
  | "follow_request"
  | "favourite"
  | "poll"
  | "update"
  | "admin.sign_up"
  | "admin.report"
  | "severed_relationships"
  | "moderation_warning"
  | "annual_report"
  | "quote"
  | "quoted_update"
  | "added_to_collection"
  | "collection_update"
  | "emoji_reaction";

export interface Notice {
  id: string;
  to: string;
  from: string;
  type: NotificationType;
  post: string | null;
  createdAtMs: number;
  /** Waits among the requests instead of standing in the list. */
  isFiltered: boolean;
  /** What else belongs to news of its type, such as a report or a collection, as the reader's server shows it. */
  describe?: NoticeDetails;
}

export type NoticeDetails = (ask: Ask) => Record<string, unknown>;
