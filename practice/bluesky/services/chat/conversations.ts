import { type Call, getLimit, getParameter, ServiceError } from "../router.ts";
import type { Conversation, Member, Message } from "./store.ts";
import { type ChatStore, createDirectId } from "./store.ts";
import { type ChatViews, MEMBER_LIMIT } from "./views.ts";

export interface ChatCall extends Call {
  caller: string;
  store: ChatStore;
  views: ChatViews;
}

export type ChatMethod = (call: ChatCall) => unknown;
type Body = Record<string, unknown>;

const MAX_REACTIONS = 5;
const MAX_GRAPHEMES = 1000;
const LOG_PAGE = 100;
/** How far back a log without a cursor begins. */
const LOG_START_MS = 60_000;
const segmenter = new Intl.Segmenter();
const countGraphemes = (text: string) => [...segmenter.segment(text)].length;

export function getText(body: Body, name: string): string {
  const value = body[name];
  if (typeof value !== "string")
    throw new ServiceError("InvalidRequest", `Input must have the property "${name}"`);
  return value;
}

export function createMember(did: string, rev: string, more: Partial<Member> = {}): Member {
  return { did, status: "accepted", readRev: rev, fromRev: rev, ...more };
}

/** Adds a message and tells everybody; a line about a group names its event. */
export function addMessage(store: ChatStore, conversation: Conversation, message: Partial<Message>): Message {
  const rev = store.createRev();
  const added: Message = { id: rev, rev, sentAt: new Date().toISOString(), ...message };
  conversation.messages.push(added);
  store.record(conversation, message.event?.type ?? "CreateMessage", { rev, messageId: added.id });
  return added;
}

/** Refuses a chat that the other person doesn't want, in the words that the network uses for it. */
export async function requireReachable({ views }: ChatCall, did: string): Promise<void> {
  const profile = await views.find(did);
  if (!profile) throw new ServiceError("RecipientNotFound", "recipient not found");
  const { viewer, associated } = profile;
  if (viewer?.blockedBy) throw new ServiceError("BlockedActor", "block between recipient and sender");
  if (viewer?.blocking) throw new ServiceError("BlockedSubject", "block between recipient and sender");
  const incoming = associated?.chat?.allowIncoming ?? "following";
  if (incoming === "none")
    throw new ServiceError("MessagesDisabled", "recipient has disabled incoming messages");
  if (incoming === "following" && !viewer?.followedBy) {
    throw new ServiceError(
      "NotFollowedBySender",
      "recipient requires incoming messages to come from someone they follow",
    );
  }
}

function getOtherMember({ caller, query }: ChatCall): string {
  const others = [...new Set(query.getAll("members"))].filter((did) => did !== caller);
  if (others.length !== 1) throw new ServiceError("InvalidRequest", "members must name one other account");
  return others[0] ?? "";
}

async function openDirect(call: ChatCall, other: string): Promise<Conversation> {
  const { caller, store, views } = call;
  const known = store.findDirect(caller, other);
  if (known?.members.some(({ did }) => did === caller)) return known;
  await requireReachable(call, other);
  const rev = store.createRev();
  if (known) {
    known.members.push(createMember(caller, rev));
    store.save();
    return known;
  }
  const isWelcome = Boolean((await views.find(other))?.viewer?.followedBy);
  const members = [
    createMember(caller, rev),
    createMember(other, rev, { status: isWelcome ? "accepted" : "request" }),
  ];
  const conversation: Conversation = { id: createDirectId(caller, other), rev, members, messages: [] };
  store.add(conversation);
  store.record(conversation, "BeginConvo", { dids: [caller] });
  return conversation;
}

/** Changes one member's view of a conversation and answers with it. */
function changeMember(
  type: string,
  change: (member: Member, conversation: Conversation) => void,
): ChatMethod {
  return async ({ readJson, store, caller, views }) => {
    const { conversation, member } = store.find(getText(await readJson(), "convoId"), caller);
    change(member, conversation);
    const messageId = type === "ReadConvo" ? conversation.messages.at(-1)?.id : undefined;
    if (type !== "ReadConvo" || messageId) {
      store.record(conversation, type, { dids: [caller], ...(messageId ? { messageId } : {}) });
    }
    return { convo: await views.conversation(conversation), rev: conversation.rev };
  };
}

async function findMessage({ readJson, store, caller }: ChatCall) {
  const body = await readJson();
  const { conversation } = store.find(getText(body, "convoId"), caller);
  const message = conversation.messages.find(({ id }) => id === body.messageId);
  if (!message || message.event) throw new ServiceError("InvalidRequest", "Message not found");
  return { body, conversation, message };
}

async function changeReaction(call: ChatCall, isAdding: boolean): Promise<unknown> {
  const { store, caller, views } = call;
  const { body, conversation, message } = await findMessage(call);
  const value = getText(body, "value");
  if (message.isDeleted) throw new ServiceError("ReactionMessageDeleted", "Message was deleted");
  if (
    countGraphemes(value) !== 1 ||
    !/\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u.test(value)
  ) {
    throw new ServiceError("ReactionInvalidValue", "Reaction must be one emoji");
  }
  const reactions = message.reactions ?? [];
  const own = reactions.filter(({ sender }) => sender === caller);
  const known = own.find((reaction) => reaction.value === value);
  if (isAdding && !known) {
    if (own.length >= MAX_REACTIONS) throw new ServiceError("ReactionLimitReached", "Too many reactions");
    const reaction = { value, sender: caller, createdAt: new Date().toISOString() };
    message.reactions = [...reactions, reaction];
    store.record(conversation, "AddReaction", { messageId: message.id, reaction });
  }
  if (!isAdding && known) {
    message.reactions = reactions.filter((reaction) => reaction !== known);
    store.record(conversation, "RemoveReaction", { messageId: message.id, reaction: known });
  }
  return { message: await views.message(conversation, message) };
}

async function sendMessage({ readJson, store, caller, views }: ChatCall): Promise<unknown> {
  const body = await readJson();
  const { conversation, member } = store.find(getText(body, "convoId"), caller);
  const {
    text = "",
    facets,
    embed,
    replyTo,
  } = (body.message ?? {}) as Pick<Message, "text" | "facets" | "embed"> & {
    replyTo?: { messageId: string };
  };
  if (!text.trim() && !embed) throw new ServiceError("InvalidRequest", "Message text or embed is required");
  if (countGraphemes(text) > MAX_GRAPHEMES) {
    throw new ServiceError(
      "InvalidRequest",
      `Input/message/text must not be longer than ${MAX_GRAPHEMES} graphemes`,
    );
  }
  if (conversation.group && conversation.group.lockStatus !== "unlocked") {
    throw new ServiceError("ConvoLocked", "Convo is locked");
  }
  if (!conversation.group) {
    const other = conversation.members.find(({ did }) => did !== caller);
    const profile = other && (await views.find(other.did));
    if (!profile) throw new ServiceError("RecipientNotFound", "recipient not found");
    const { viewer } = profile;
    if (viewer?.blockedBy || viewer?.blocking)
      throw new ServiceError("BlockedActor", "block between recipient and sender");
  }
  member.status = "accepted";
  const message = addMessage(store, conversation, {
    sender: caller,
    text,
    ...(facets ? { facets } : {}),
    ...(embed ? { embed } : {}),
    ...(replyTo ? { replyTo: replyTo.messageId } : {}),
  });
  member.readRev = message.rev;
  return views.message(conversation, message);
}

function page<Item>(items: Item[], { query }: Call, limit: number): { items: Item[]; cursor?: string } {
  const start = Number(query.get("cursor") ?? 0);
  const end = start + limit;
  return { items: items.slice(start, end), ...(end < items.length ? { cursor: String(end) } : {}) };
}

export const conversationMethods: Record<string, ChatMethod> = {
  async "convo.listConvos"(call) {
    const { query, store, caller, views } = call;
    const limit = getLimit(call, 50);
    const own = store.conversations
      .flatMap((conversation) => {
        const member = conversation.members.find(({ did }) => did === caller);
        const hasMessages = conversation.messages.some(({ rev }) => rev >= (member?.fromRev ?? ""));
        return member && (hasMessages || conversation.group) ? [{ conversation, member }] : [];
      })
      .filter(({ member }) => !query.get("status") || member.status === query.get("status"))
      .filter(
        ({ conversation }) =>
          !query.get("kind") || (conversation.group ? "group" : "direct") === query.get("kind"),
      )
      .sort((a, b) => (a.conversation.rev < b.conversation.rev ? 1 : -1));
    views.prepare(
      own.slice(0, limit).flatMap(({ conversation }) => conversation.members.map(({ did }) => did)),
    );
    if (query.get("readState") === "unread") {
      const convos = await Promise.all(own.map(({ conversation }) => views.conversation(conversation)));
      const { items, cursor } = page(
        convos.filter(({ unreadCount }) => unreadCount > 0),
        call,
        limit,
      );
      return { convos: items, cursor };
    }
    const { items, cursor } = page(own, call, limit);
    return {
      convos: await Promise.all(items.map(({ conversation }) => views.conversation(conversation))),
      cursor,
    };
  },
  async "convo.getConvo"(call) {
    const { conversation } = call.store.find(getParameter(call, "convoId"), call.caller);
    return { convo: await call.views.conversation(conversation) };
  },
  async "convo.getConvoForMembers"(call) {
    return { convo: await call.views.conversation(await openDirect(call, getOtherMember(call))) };
  },
  async "convo.getConvoAvailability"(call) {
    const other = getOtherMember(call);
    const conversation = call.store.findDirect(call.caller, other);
    const isMember = conversation?.members.some(({ did }) => did === call.caller);
    const canChat = await requireReachable(call, other).then(
      () => true,
      () => false,
    );
    return {
      canChat,
      ...(conversation && isMember ? { convo: await call.views.conversation(conversation) } : {}),
    };
  },
  async "convo.getConvoMembers"(call) {
    const { conversation } = call.store.find(getParameter(call, "convoId"), call.caller);
    const { items, cursor } = page(conversation.members, call, getLimit(call, 50));
    call.views.prepare(items.map(({ did }) => did));
    return {
      members: await Promise.all(items.map((member) => call.views.member(conversation, member))),
      cursor,
    };
  },
  async "convo.getMessages"(call) {
    const { conversation, member } = call.store.find(getParameter(call, "convoId"), call.caller);
    const limit = getLimit(call, 50);
    const before = call.query.get("cursor");
    const older = conversation.messages.filter(
      ({ rev }) => rev >= member.fromRev && (!before || rev < before),
    );
    const messages = older.slice(-limit).reverse();
    return {
      messages: await Promise.all(messages.map((message) => call.views.message(conversation, message))),
      relatedProfiles: await call.views.relatedProfiles(messages),
      ...(older.length > limit ? { cursor: messages.at(-1)?.rev } : {}),
    };
  },
  async "convo.getLog"({ query, caller, store, views }) {
    const start = query.get("cursor") || store.createRev(Date.now() - LOG_START_MS);
    const entries = store.log
      .filter(({ rev, dids }) => rev > start && dids.includes(caller))
      .slice(0, LOG_PAGE);
    return {
      logs: await Promise.all(entries.map((entry) => views.logEntry(entry))),
      cursor: entries.at(-1)?.rev ?? start,
    };
  },
  async "convo.getUnreadCounts"({ query, caller, store, views }) {
    const own = store.conversations.filter(
      ({ members, group }) =>
        members.some(({ did, isMuted }) => did === caller && !isMuted) &&
        (!group || query.get("includeGroupChats") !== "false"),
    );
    const unread = own.filter((conversation) => views.countUnread(conversation) > 0);
    const isRequest = ({ members }: Conversation) =>
      members.some(({ did, status }) => did === caller && status === "request");
    const unreadRequestConvos = unread.filter(isRequest).length;
    return { unreadAcceptedConvos: unread.length - unreadRequestConvos, unreadRequestConvos };
  },
  "convo.sendMessage": sendMessage,
  "convo.addReaction": (call) => changeReaction(call, true),
  "convo.removeReaction": (call) => changeReaction(call, false),
  async "convo.deleteMessageForSelf"(call) {
    const { conversation, message } = await findMessage(call);
    if (message.sender !== call.caller)
      throw new ServiceError("MessageDeleteNotAllowed", "Only own messages");
    message.isDeleted = true;
    call.store.record(conversation, "DeleteMessage", { messageId: message.id });
    return call.views.message(conversation, message);
  },
  "convo.acceptConvo": changeMember("AcceptConvo", (member) => {
    member.status = "accepted";
  }),
  "convo.muteConvo": changeMember("MuteConvo", (member) => {
    member.isMuted = true;
  }),
  "convo.unmuteConvo": changeMember("UnmuteConvo", (member) => {
    member.isMuted = false;
  }),
  "convo.updateRead": changeMember("ReadConvo", (member, { messages }) => {
    member.readRev = messages.at(-1)?.rev ?? member.readRev;
  }),
  async "convo.leaveConvo"({ readJson, store, caller }) {
    const { conversation, member } = store.find(getText(await readJson(), "convoId"), caller);
    const { group } = conversation;
    if (group && member.role === "owner" && group.lockStatus === "unlocked") {
      throw new ServiceError("OwnerCannotLeave", "Owner must lock the group before leaving");
    }
    const rev = store.record(conversation, "LeaveConvo", { dids: [caller] });
    conversation.members = conversation.members.filter(({ did }) => did !== caller);
    if (group) addMessage(store, conversation, { event: { type: "MemberLeave", member: caller } });
    return { convoId: conversation.id, rev };
  },
  async "actor.getStatus"({ caller, views }) {
    const profile = await views.find(caller);
    // Somebody without a profile has only just come.
    return {
      canCreateGroups: Boolean(profile?.displayName),
      chatDisabled: false,
      groupMemberLimit: MEMBER_LIMIT,
    };
  },
};
