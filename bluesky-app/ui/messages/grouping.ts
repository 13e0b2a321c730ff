import { createDateFormat, differenceInMinutes, formatFullDate } from "../../core/utils.ts";
import type { MessageView, SystemMessageView } from "../../core/wire.ts";

/** A longer pause begins a new group. */
const MAX_PAUSE_MINUTES = 5;

/** What one person said without a break. */
export interface SenderGroup {
  isCurrentUser: boolean;
  senderDid: string;
  /** In time order, at least one; only the first can be a reply. */
  messages: [MessageView, ...MessageView[]];
  lastSentAt: string;
}
interface SystemEntry {
  systemMessage: SystemMessageView;
  lastSentAt: string;
}
export type MessageEntry = SenderGroup | SystemEntry;
export interface MessageDay {
  /** Local midnight. */
  date: Date;
  messageGroups: [MessageEntry, ...MessageEntry[]];
}

function isSystemMessage(message: MessageView | SystemMessageView): message is SystemMessageView {
  return message.$type === "chat.bsky.convo.defs#systemMessageView";
}

/** Takes the messages in time order. */
export function groupMessages(
  messages: readonly (MessageView | SystemMessageView)[],
  currentUserDid: string,
): MessageEntry[] {
  const entries: MessageEntry[] = [];
  let group: SenderGroup | null = null;
  for (const message of messages) {
    const { sentAt } = message;
    if (isSystemMessage(message)) {
      group = null;
      entries.push({ systemMessage: message, lastSentAt: sentAt });
      continue;
    }
    const senderDid = message.sender.did;
    const continues: boolean =
      group?.senderDid === senderDid &&
      !message.replyTo &&
      differenceInMinutes(group.lastSentAt, sentAt) <= MAX_PAUSE_MINUTES;
    if (group && continues) {
      group.messages.push(message);
      group.lastSentAt = sentAt;
      continue;
    }
    const isCurrentUser = senderDid === currentUserDid;
    group = { isCurrentUser, senderDid, messages: [message], lastSentAt: sentAt };
    entries.push(group);
  }
  return entries;
}

function getDateFromTimestamp(timestamp: string): Date {
  const date = new Date(timestamp);
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

export const isSameDate = (a: Date, b: Date): boolean =>
  a.getFullYear() === b.getFullYear() && a.getMonth() === b.getMonth() && a.getDate() === b.getDate();

/** A group that crosses midnight counts for the day of its last message. */
export function groupMessageGroupsByDay(groups: readonly MessageEntry[]): MessageDay[] {
  const days: MessageDay[] = [];
  for (const group of groups) {
    const date = getDateFromTimestamp(group.lastSentAt);
    const day = days.at(-1);
    if (day && isSameDate(day.date, date)) day.messageGroups.push(group);
    else days.push({ date, messageGroups: [group] });
  }
  return days;
}

const formatWeekday = createDateFormat("en-US", { weekday: "long" });
export const formatTime = createDateFormat(undefined, { hour: "numeric", minute: "2-digit", hour12: true });

/** A weekday alone names a day of the last week. */
export function getDayName(date: Date, today = new Date()): string {
  if (isSameDate(date, today)) return "Today";
  const weekday = formatWeekday(date);
  const weekStart = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 6);
  return date < weekStart ? `${weekday}, ${formatFullDate(date)}` : weekday;
}
