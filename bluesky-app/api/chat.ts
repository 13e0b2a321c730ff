/*
 * Turns each chat operation into one request to a `chat.bsky.` method, sent by way of the chat
 * service that the client was set up with. Questions go through `#read` and changes through
 * `#write`; both add the prefix and the proxy, so the methods give only the rest of the name and
 * shape the parameters. Where an answer wraps more than the caller needs, it is unwrapped here.
 */
import type { ChatBskyConvoGetUnreadCounts, ChatBskyGroupRequestJoin } from "@atcute/bluesky";
import type {
  ChatActorStatus,
  ChatLogEntry,
  ChatMessage,
  ChatProfile,
  ConvoAvailability,
  ConvoView,
  Facet,
  JoinLinkPreview,
  MessageInput,
  MessageView,
  Wire,
} from "../wire.ts";
import { type Labelled, onlySet, type Paged } from "./core.ts";
import type { Page } from "./feeds.ts";
import { PeopleApi } from "./people.ts";

export type ChatUnreadCounts = Wire<ChatBskyConvoGetUnreadCounts.$output>;
/**
 * The reply and the embed may be null as well as left out, so a caller can hand over an empty
 * field as it is.
 */
export interface OutgoingMessage {
  text: string;
  facets?: Facet[];
  replyTo?: MessageInput["replyTo"] | null;
  embed?: MessageInput["embed"] | null;
}
/**
 * What reading, muting, unmuting or creating a conversation answers with. Accepting and leaving
 * one answer in other shapes.
 */
type ConvoAnswer = { convo: ConvoView };

/** Direct and group chat, through the chat service of the app-view choice. */
export class ChatApi extends PeopleApi {
  /**
   * The proxy stands after the spread options, so nothing in them can send a chat question to
   * another service.
   */
  #read<Data>(method: string, query?: object, options: Labelled = {}): Promise<Data> {
    return this.read(`chat.bsky.${method}`, query, { ...options, proxy: this.chatAppViewServiceDid });
  }
  /**
   * Takes the answer out of the response's `data`. `Data` follows from the return type that the
   * calling method declares; nothing compares it with what really came, so a wrong declaration
   * shows only where the answer is used.
   */
  async #write<Data = unknown>(
    method: string,
    body: object,
    headers: Record<string, string> = {},
  ): Promise<Data> {
    const options = { proxy: this.chatAppViewServiceDid, headers };
    return (await this.post<Data>(`chat.bsky.${method}`, body, options)).data;
  }

  /**
   * Asks for 30 conversations unless told otherwise, while members and messages come by 50. The
   * cursor that came with one page asks for the next.
   */
  listConvos({
    cursor,
    limit = 30,
    readState,
    status,
    labelers = [],
  }: Paged & Labelled & { readState?: string; status?: string } = {}): Promise<Page<"convos", ConvoView>> {
    return this.#read("convo.listConvos", { limit, ...onlySet({ cursor, readState, status }) }, { labelers });
  }
  getConvo(convoId: string, { labelers = [] }: Labelled = {}): Promise<ConvoAnswer> {
    return this.#read("convo.getConvo", { convoId }, { labelers });
  }
  getConvoMembers(
    convoId: string,
    { cursor, limit = 50, labelers = [] }: Paged & Labelled = {},
  ): Promise<Page<"members", ChatProfile>> {
    return this.#read("convo.getConvoMembers", { convoId, limit, ...onlySet({ cursor }) }, { labelers });
  }
  /**
   * Profiles may come along beside the messages, but callers must do without `relatedProfiles`
   * when it is missing.
   */
  getMessages(
    convoId: string,
    { cursor, limit = 50, labelers = [] }: Paged & Labelled = {},
  ): Promise<Page<"messages", ChatMessage> & { relatedProfiles?: ChatProfile[] }> {
    return this.#read("convo.getMessages", { convoId, limit, ...onlySet({ cursor }) }, { labelers });
  }
  getConvoAvailability(
    members: readonly string[],
    { labelers = [] }: Labelled = {},
  ): Promise<ConvoAvailability> {
    return this.#read("convo.getConvoAvailability", { members }, { labelers });
  }
  getConvoForMembers(members: readonly string[], { labelers = [] }: Labelled = {}): Promise<ConvoAnswer> {
    return this.#read("convo.getConvoForMembers", { members }, { labelers });
  }
  getChatLogs({
    cursor,
    labelers = [],
  }: { cursor?: string | null } & Labelled = {}): Promise<Page<"logs", ChatLogEntry>> {
    // A null or missing cursor is replaced, so this query holds a string in any case; the other
    // lists leave an unset cursor to `onlySet`.
    return this.#read("convo.getLog", { cursor: cursor ?? "" }, { labelers });
  }
  getChatActorStatus(): Promise<ChatActorStatus> {
    return this.#read("actor.getStatus");
  }
  getChatUnreadCounts({
    includeGroupChats = true,
  }: {
    includeGroupChats?: boolean;
  } = {}): Promise<ChatUnreadCounts> {
    // The choice is sent even when the caller makes none: a bare call asks with
    // `includeGroupChats: true`.
    return this.#read("convo.getUnreadCounts", { includeGroupChats });
  }
  getJoinLinkPreviews(codes: readonly string[]): Promise<{ joinLinkPreviews: JoinLinkPreview[] }> {
    return this.#read("group.getJoinLinkPreviews", { codes });
  }

  sendMessage(convoId: string, { text, facets, replyTo, embed }: OutgoingMessage): Promise<MessageView> {
    // The conversation's id stands beside the message, not in it. Only the reply and the embed go
    // through `onlySet`, being the two that may be null.
    return this.#write("convo.sendMessage", {
      convoId,
      message: { text, facets, ...onlySet({ replyTo, embed }) },
    });
  }
  /**
   * Unlike the answer to leaving, this one may come without a `rev`.
   */
  acceptConvo(convoId: string): Promise<{ rev?: string }> {
    return this.#write("convo.acceptConvo", { convoId });
  }
  leaveConvo(convoId: string): Promise<{ convoId: string; rev: string }> {
    return this.#write("convo.leaveConvo", { convoId });
  }
  muteConvo(convoId: string): Promise<ConvoAnswer> {
    return this.#write("convo.muteConvo", { convoId });
  }
  unmuteConvo(convoId: string): Promise<ConvoAnswer> {
    return this.#write("convo.unmuteConvo", { convoId });
  }
  /**
   * Waits for the answer but drops it: callers learn only whether the request failed.
   */
  async markConvoAsRead(convoId: string): Promise<void> {
    await this.#write("convo.updateRead", { convoId });
  }
  /**
   * Reactions are answered with the message inside `message`, while `sendMessage` gets it bare.
   * Unwrapping it gives callers the same kind of value from all three.
   */
  async addMessageReaction(convoId: string, messageId: string, value: string): Promise<MessageView> {
    return (await this.#write<{ message: MessageView }>("convo.addReaction", { convoId, messageId, value }))
      .message;
  }
  async removeMessageReaction(convoId: string, messageId: string, value: string): Promise<MessageView> {
    return (
      await this.#write<{ message: MessageView }>("convo.removeReaction", { convoId, messageId, value })
    ).message;
  }
  createGroupChat(
    name: string,
    members: readonly string[],
    { labelers = [] }: Labelled = {},
  ): Promise<ConvoAnswer> {
    // `#write` knows no `labelers` option as `#read` does, so here they have to be put into the
    // header by hand.
    const headers = { "atproto-accept-labelers": ChatApi.buildAcceptLabelersHeader(labelers) };
    return this.#write("group.createGroup", { name, members }, headers);
  }
  requestJoinGroupChat(code: string): Promise<Wire<ChatBskyGroupRequestJoin.$output>> {
    return this.#write("group.requestJoin", { code });
  }
}
