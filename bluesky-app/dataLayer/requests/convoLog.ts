/*
 * Tells which chat log entries bring a message, and works out the conversation that results from
 * one. The type guards narrow an entry to the type that the group update accepts; that update
 * patches lock status, name or member count. Setting the last message is a separate step. Both
 * return a new object when something changes and leave the given conversation untouched.
 */
import { getGroupConvoDetails } from "../../core/dataHelpers.ts";
import type { ChatLogEntry, ConvoView } from "../../core/wire.ts";

/** Log entries that add a system message to a group conversation. */
const CONVO_LOG_SYSTEM_MESSAGE_TYPES = [
  "chat.bsky.convo.defs#logAddMember",
  "chat.bsky.convo.defs#logRemoveMember",
  "chat.bsky.convo.defs#logMemberJoin",
  "chat.bsky.convo.defs#logMemberLeave",
  "chat.bsky.convo.defs#logLockConvo",
  "chat.bsky.convo.defs#logUnlockConvo",
  "chat.bsky.convo.defs#logLockConvoPermanently",
  "chat.bsky.convo.defs#logEditGroup",
  "chat.bsky.convo.defs#logCreateJoinLink",
  "chat.bsky.convo.defs#logEditJoinLink",
  "chat.bsky.convo.defs#logEnableJoinLink",
  "chat.bsky.convo.defs#logDisableJoinLink",
] as const;

/**
 * Derived from the list above, so a string added there widens the type and the runtime check
 * together.
 */
export type SystemMessageEntry = Extract<
  ChatLogEntry,
  { $type: (typeof CONVO_LOG_SYSTEM_MESSAGE_TYPES)[number] }
>;

export function isSystemMessageEntry(entry: ChatLogEntry): entry is SystemMessageEntry {
  return CONVO_LOG_SYSTEM_MESSAGE_TYPES.some((type) => type === entry.$type);
}

export type NewMessageEntry =
  SystemMessageEntry | Extract<ChatLogEntry, { $type: "chat.bsky.convo.defs#logCreateMessage" }>;

export function isNewMessageEntry(entry: ChatLogEntry): entry is NewMessageEntry {
  return entry.$type === "chat.bsky.convo.defs#logCreateMessage" || isSystemMessageEntry(entry);
}

type GroupDetails = NonNullable<ReturnType<typeof getGroupConvoDetails>>;

/**
 * Returns only the members that change, to be spread over the old details.
 */
function changeOf(entry: SystemMessageEntry, { memberCount }: GroupDetails): Partial<GroupDetails> {
  switch (entry.$type) {
    case "chat.bsky.convo.defs#logLockConvo":
      return { lockStatus: "locked" };
    case "chat.bsky.convo.defs#logUnlockConvo":
      return { lockStatus: "unlocked" };
    case "chat.bsky.convo.defs#logLockConvoPermanently":
      return { lockStatus: "locked-permanently" };
    case "chat.bsky.convo.defs#logEditGroup": {
      const { data } = entry.message;
      // An empty or missing new name keeps the old one.
      return "newName" in data && data.newName ? { name: data.newName } : {};
    }
    case "chat.bsky.convo.defs#logAddMember":
    case "chat.bsky.convo.defs#logMemberJoin":
      // Counts from the stored number, so an entry may be applied only once: 5 members become 6,
      // and a repeat would make it 7.
      return { memberCount: memberCount + 1 };
    case "chat.bsky.convo.defs#logRemoveMember":
    case "chat.bsky.convo.defs#logMemberLeave":
      return { memberCount: memberCount - 1 };
    // The join link entries end here: they bring a message but change no details.
    default:
      return {};
  }
}

/** The conversation as the system message leaves it. */
export function updateGroupConvoForSystemMessage(convo: ConvoView, entry: SystemMessageEntry): ConvoView {
  const details = getGroupConvoDetails(convo);
  // The change is spread last so that it wins over the old details. Without group details the same
  // object comes back.
  return details ? { ...convo, kind: { ...details, ...changeOf(entry, details) } } : convo;
}

/** With this message as the last one, unless a newer one is known. */
export function withLastMessage<Convo extends Pick<ConvoView, "lastMessage">>(
  convo: Convo,
  message: NonNullable<ConvoView["lastMessage"]>,
): Convo {
  const known = convo.lastMessage;
  // On equal times the given message wins. A date that can't be parsed gives NaN, which compares
  // as false and keeps the known message.
  const isNewest = !known || Date.parse(message.sentAt) >= Date.parse(known.sentAt);
  return isNewest ? { ...convo, lastMessage: message } : convo;
}
