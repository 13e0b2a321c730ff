/*
 * Turns calls about conversations into requests to the chat service. The factory gives back an
 * object of operations that share one client through two inner helpers, one for reads and one for
 * writes, which both add the chat.bsky prefix and name the chat service as proxy. Reads go through
 * the client's own read, with labelers and a filter on malformed items; writes give back the
 * parsed body of a POST. What remains to an operation is the shape of its query or body.
 */
import type { ChatBskyGroupRequestJoin } from "@atcute/bluesky";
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
} from "../../core/wire.ts";
import { buildAcceptLabelersHeader, type Labelled, onlySet, type Paged, type XrpcClient } from "./core.ts";
import type { Page } from "./feeds.ts";

export interface OutgoingMessage {
  text: string;
  facets?: Facet[];
  /**
   * Null means the same as leaving it out, here and for the embed; sendMessage drops both.
   */
  replyTo?: MessageInput["replyTo"] | null;
  embed?: MessageInput["embed"] | null;
}
type ConvoAnswer = { convo: ConvoView };

/** Direct and group chat, through the chat service of the app-view choice. */
export function createChatOperations(xrpc: XrpcClient) {
  // The proxy is spread in last, so options can't send a read elsewhere. Without labelers no
  // labeler header is set, while an empty list sends an empty one.
  function read<Data>(method: string, query?: object, options: Labelled = {}): Promise<Data> {
    return xrpc.read(`chat.bsky.${method}`, query, { ...options, proxy: xrpc.chatAppViewServiceDid });
  }
  // The client doesn't repeat a POST that goes unanswered, so a message isn't sent twice that way;
  // the caller gets the error. The answer has to be JSON: an empty body fails here.
  async function write<Data = unknown>(
    method: string,
    body: object,
    headers: Record<string, string> = {},
  ): Promise<Data> {
    const options = { proxy: xrpc.chatAppViewServiceDid, headers };
    return (await xrpc.post<Data>(`chat.bsky.${method}`, body, options)).data;
  }

  return {
    listConvos({
      cursor,
      limit = 30,
      readState,
      status,
      labelers = [],
    }: Paged & Labelled & { readState?: string; status?: string } = {}): Promise<Page<"convos", ConvoView>> {
      // The limit stays outside onlySet, which drops falsy values: a null or empty cursor leaves
      // the query, which then asks for the first page.
      return read("convo.listConvos", { limit, ...onlySet({ cursor, readState, status }) }, { labelers });
    },
    getConvo(convoId: string, { labelers = [] }: Labelled = {}): Promise<ConvoAnswer> {
      return read("convo.getConvo", { convoId }, { labelers });
    },
    getConvoMembers(
      convoId: string,
      { cursor, limit = 50, labelers = [] }: Paged & Labelled = {},
    ): Promise<Page<"members", ChatProfile>> {
      return read("convo.getConvoMembers", { convoId, limit, ...onlySet({ cursor }) }, { labelers });
    },
    getMessages(
      convoId: string,
      { cursor, limit = 50, labelers = [] }: Paged & Labelled = {},
    ): Promise<Page<"messages", ChatMessage> & { relatedProfiles?: ChatProfile[] }> {
      return read("convo.getMessages", { convoId, limit, ...onlySet({ cursor }) }, { labelers });
    },
    getConvoAvailability(
      members: readonly string[],
      { labelers = [] }: Labelled = {},
    ): Promise<ConvoAvailability> {
      // An array becomes one parameter per member: the members a and b give members=a&members=b.
      return read("convo.getConvoAvailability", { members }, { labelers });
    },
    getConvoForMembers(members: readonly string[], { labelers = [] }: Labelled = {}): Promise<ConvoAnswer> {
      return read("convo.getConvoForMembers", { members }, { labelers });
    },
    getChatLogs({
      cursor,
      labelers = [],
    }: { cursor?: string | null } & Labelled = {}): Promise<Page<"logs", ChatLogEntry>> {
      // Unlike the paged reads above, the log gets its cursor even when there is none, as an empty
      // string.
      return read("convo.getLog", { cursor: cursor ?? "" }, { labelers });
    },
    getChatActorStatus(): Promise<ChatActorStatus> {
      return read("actor.getStatus");
    },
    getJoinLinkPreviews(codes: readonly string[]): Promise<{ joinLinkPreviews: JoinLinkPreview[] }> {
      return read("group.getJoinLinkPreviews", { codes });
    },

    sendMessage(convoId: string, { text, facets, replyTo, embed }: OutgoingMessage): Promise<MessageView> {
      // Undefined facets vanish when the body is stringified, but a null replyTo or embed would be
      // sent as null, so onlySet takes those out.
      return write("convo.sendMessage", {
        convoId,
        message: { text, facets, ...onlySet({ replyTo, embed }) },
      });
    },
    acceptConvo(convoId: string): Promise<{ rev?: string }> {
      return write("convo.acceptConvo", { convoId });
    },
    leaveConvo(convoId: string): Promise<{ convoId: string; rev: string }> {
      return write("convo.leaveConvo", { convoId });
    },
    muteConvo(convoId: string): Promise<ConvoAnswer> {
      return write("convo.muteConvo", { convoId });
    },
    unmuteConvo(convoId: string): Promise<ConvoAnswer> {
      return write("convo.unmuteConvo", { convoId });
    },
    async markConvoAsRead(convoId: string): Promise<void> {
      await write("convo.updateRead", { convoId });
    },
    async addMessageReaction(convoId: string, messageId: string, value: string): Promise<MessageView> {
      // The answer wraps the message in an object; callers get it bare.
      return (await write<{ message: MessageView }>("convo.addReaction", { convoId, messageId, value }))
        .message;
    },
    async removeMessageReaction(convoId: string, messageId: string, value: string): Promise<MessageView> {
      return (await write<{ message: MessageView }>("convo.removeReaction", { convoId, messageId, value }))
        .message;
    },
    createGroupChat(
      name: string,
      members: readonly string[],
      { labelers = [] }: Labelled = {},
    ): Promise<ConvoAnswer> {
      // The client builds the labeler header for reads alone, so this write has to bring its own.
      const headers = { "atproto-accept-labelers": buildAcceptLabelersHeader(labelers) };
      return write("group.createGroup", { name, members }, headers);
    },
    requestJoinGroupChat(code: string): Promise<Wire<ChatBskyGroupRequestJoin.$output>> {
      return write("group.requestJoin", { code });
    },
  };
}
