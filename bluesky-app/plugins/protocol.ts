/**
 * What the client and a plugin say to each other. A plugin runs in a worker of its own, inside a sandboxed frame of
 * its own; every message is copied on its way. The types say what each side writes. What a plugin sends stays
 * `unknown` to the client until it has been read: anybody can write a plugin.
 */

import type { RichTextToken } from "../core/richText/richTextHelpers.ts";
import type {
  FeedGeneratorView,
  FeedViewPost,
  ListView,
  PostView,
  Profile,
  ProfileViewDetailed,
} from "../core/wire.ts";
import type { Backlink } from "../network/constellation.ts";
import type { PostMenuContext, RichTextContext, SlotContext } from "../ui/drawing/collaborators.ts";

// Between the page and a sandboxed frame

export type MessageToFrame =
  { type: "init"; workerSource: string } | { type: "send"; payload: MessageToWorker } | { type: "terminate" };

export type MessageFromFrame =
  | { type: "sandbox-ready"; error?: string }
  | { type: "fromWorker"; payload: unknown }
  | { type: "workerError"; error: string };

// Between the client and a plugin's worker

/** A function inside a plugin, under a number that is its own for the life of the worker. 0 is a valid one. */
export type HandlerId = number;

/** How a call ended. Receivers take an empty `error` for success, so senders write `getErrorMessage`. */
export type Outcome = { value?: unknown } | { error: string };

export type MessageToWorker =
  | { type: "call"; callId: number; handlerId: HandlerId; args: unknown[] }
  | ({ type: "hostResult"; hostCallId: number } & Outcome)
  /** The only event is "modalDismissed", with the `modalId` as the plugin chose it. */
  | { type: "event"; event: string; data: Record<string, unknown> };

export type MessageFromWorker =
  | { type: "ready"; error?: string }
  | ({ type: "register" } & Registration)
  | ({ type: "result"; callId: number } & Outcome)
  /** Without a `hostCallId` nobody waits for an answer. */
  | { type: "hostCall"; method: string; hostCallId?: number; args: unknown[] };

/** The text by which a failure travels; never empty. */
export function getErrorMessage(failure: unknown): string {
  try {
    const hasMessage = typeof failure === "object" && failure !== null && "message" in failure;
    return (hasMessage && String(failure.message)) || String(failure) || "Unknown error";
  } catch {
    // Anything can be thrown, also what can't be turned into text.
    return "Unknown error";
  }
}

// What a plugin adds to the client

/** Each `target` with what the client later calls its handler with, and what that answers. */
export type Registration =
  /** Called with nothing when the user picks the item. */
  | { target: "sidebarItem"; icon?: Icon | null; title: string; handlerId: HandlerId }
  /** Called with nothing at every drawing; answers a tree or null. */
  | { target: "settingTab"; name: string | null; displayHandlerId: HandlerId }
  | { target: "page"; id: string; title: string | null; displayHandlerId: HandlerId }
  /** Called with a feed's URI and its items (`FeedViewPost[]`); answers `FeedVerdicts`. */
  | { target: "feedFilter"; handlerId: HandlerId }
  /** Called with `TransformRequest[]`; answers as many `BatchAnswer<RichTextToken[]>`. */
  | { target: "richTextTransform"; handlerId: HandlerId; handlesFacetTypes: string[] }
  /** Called with `SlotContext[]` and answers as many `BatchAnswer<VirtualNode | null>`, or one by one without `batch`. */
  | { target: "slot"; name: string; handlerId: HandlerId; cacheKey: string[] | null; batch: boolean }
  /** Called with the arguments in `PluginEvents`. */
  | { target: "eventListener"; event: string; handlerId: HandlerId };

export type BatchAnswer<Value> = { value: Value } | { error: string };

/** By post URI; only `false` counts, and hides the post. */
export type FeedVerdicts = Record<string, boolean>;
export type FeedFilterArguments = [feedUri: string, feed: FeedViewPost[]];

export interface TransformRequest {
  tokens: readonly RichTextToken[];
  context: RichTextContext;
}

/** What listeners are called with, and what they answer. */
export interface PluginEvents {
  "post-context-menu": { args: [post: PostView, context?: PostMenuContext]; answer: SerializedMenuItem[] };
  "profile-context-menu": { args: [profile: Profile]; answer: SerializedMenuItem[] };
  "post-composer-open": { args: [start: ComposerStart]; answer: ComposerAnswer };
}

/** Its handler is called with the post or profile of the menu. */
export interface SerializedMenuItem {
  title: string;
  icon: Icon | null;
  handlerId: HandlerId;
}
/** What the composer is opened for. */
export interface ComposerStart {
  kind: "post" | "reply" | "quote";
  replyTo: PostView | null;
  replyRoot: PostView | null;
  quotedPost: PostView | null;
}
export interface ComposerOperation {
  op: "set" | "append" | "prepend";
  text: string;
}
export interface ComposerAnswer {
  ops: ComposerOperation[];
  /** An index into the text that all plugins together have made. */
  cursor: number | null;
}

// What a plugin draws

/** The name of one of the client's icons, or a drawing. */
export type Icon = string | VirtualNode;

export type VirtualNode = SerializedElement | SerializedText;
export interface SerializedText {
  type: "text";
  value: string;
}
export interface SerializedElement {
  type: "element";
  tag: string;
  /** Whatever the plugin stored; the client writes each as text. */
  attrs: Record<string, unknown>;
  /** Left out when there are none. */
  styles?: Record<string, string>;
  events: Partial<Record<VirtualEventType, HandlerId>>;
  children: VirtualNode[];
}
export type VirtualEventType = "click" | "change" | "input";
/** What the handler of an element's event is called with. */
export interface VirtualEvent {
  type: VirtualEventType;
  target: { value?: string; checked?: boolean };
}

// What a plugin may ask of the client

export interface PluginUser {
  did: string;
  handle: string;
}
interface ModalContent {
  modalId: number;
  title: VirtualNode;
  content: VirtualNode;
}
export interface SerializedFetchInit {
  method?: string;
  headers?: Record<string, string>;
  body?: unknown;
}
export interface SerializedFetchResponse {
  status: number;
  ok: boolean;
  headers: Record<string, string>;
  body: ArrayBuffer;
}
/** `data` is what the server sent, also with an error status; null when that was no JSON. */
export interface XrpcQueryResponse {
  ok: boolean;
  status: number;
  data: unknown;
}

/** The client's methods as the SDK calls them. All but `refreshFeedFilters` take one record or nothing. */
export interface HostMethods {
  getCurrentUser(): PluginUser | null;

  openModal(modal: ModalContent): void;
  updateModal(modal: ModalContent): void;
  closeModal(modal: { modalId: number }): void;
  /** In milliseconds; 0 keeps the toast. */
  showToast(toast: { toastId: number; element: VirtualNode; timeout: number }): void;
  hideToast(toast: { toastId: number }): void;
  applyStyleSnippet(snippet: { snippetId: number; cssText: string }): void;
  removeStyleSnippet(snippet: { snippetId: number }): void;

  refreshSettingTab(options: { reset: boolean }): void;
  openPage(page: { pageId: string }): void;
  refreshPage(page: { pageId: string; reset: boolean }): void;
  refreshSlot(slot: { name: string; keys: SlotContext[] | null }): void;
  refreshFeedFilters(feedUri: string | null): void;

  loadData(): unknown;
  saveData(content: { data: unknown }): void;
  loadLocalData(): unknown;
  saveLocalData(content: { data: unknown }): void;
  getBinaryCacheEntry(entry: { key: string }): ArrayBuffer | null;
  hasBinaryCacheEntry(entry: { key: string }): boolean;
  listBinaryCacheEntries(): string[];
  putBinaryCacheEntry(entry: { key: string; data: ArrayBuffer }): void;
  deleteBinaryCacheEntry(entry: { key: string }): void;

  fetch(request: { url: string; init: SerializedFetchInit }): SerializedFetchResponse;
  requestFetchPermission(request: { url: string }): boolean;
  getUserGrantedFetchOrigins(request: Record<string, never>): string[];

  getPost(post: { uri: string }): PostView | null;
  getProfile(profile: { did: string }): Profile | null;
  getDetailedProfile(profile: { did: string }): ProfileViewDetailed | null;
  getKnownFollowers(profile: { did: string }): unknown;
  getRecord(record: { repo: string; collection: string; rkey: string }): unknown;
  getBacklinks(query: { subject: string; source: string; limit: number }): Backlink[];
  getPostThread(post: { uri: string }): unknown;
  getList(list: { uri: string }): ListView | null;
  getFeedGenerator(feed: { uri: string }): FeedGeneratorView | null;
  getCurrentUserProfile(request: Record<string, never>): ProfileViewDetailed | null;
  xrpcQuery(query: { nsid: string; params: Record<string, unknown> }): XrpcQueryResponse;

  muteActor(change: { did: string; mute: boolean }): void;
  blockActor(change: { did: string; block: boolean }): void;
  showLessLikeThis(feedback: { postUri: string; feedUri: string }): void;
  showMoreLikeThis(feedback: { postUri: string; feedUri: string }): void;
}
