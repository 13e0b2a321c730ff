import { getJoinLinkCodesFromMessages, isGroupConvo } from "../../dataHelpers.ts";
import type { ChatLogEntry, ChatMessage, PagedCollection } from "../../wire.ts";
import type { Requests } from "../requests.ts";
import { readCollection, readCollectionCursor, writePageToCollection } from "./collections.ts";
import {
  isNewMessageEntry,
  isSystemMessageEntry,
  type NewMessageEntry,
  updateGroupConvoForSystemMessage,
} from "./convoLog.ts";
import type { PageOptions } from "./feedLoaders.ts";

async function loadConvos(
  requests: Requests,
  $convoList: Requests["dataStore"]["$convoList"],
  { reload = false, limit = 30 }: PageOptions,
  filter: { status?: string },
): Promise<void> {
  const cursor = reload ? "" : readCollectionCursor($convoList);
  const labelers = await requests.requireLabelers();
  const page = await requests.api.listConvos({ ...filter, limit, cursor, labelers });
  for (const convo of page.convos) requests.dataStore.$convos.set(convo.id, convo);
  writePageToCollection($convoList, "convos", page, {
    requestCursor: cursor,
    overwrite: reload,
    // A conversation that was opened meanwhile already stands at the top.
    dedupeBy: "id",
  });
}

export function loadConvoList(requests: Requests, options: PageOptions): Promise<void> {
  return loadConvos(requests, requests.dataStore.$convoList, options, {});
}

export function loadConvoRequestList(requests: Requests, options: PageOptions): Promise<void> {
  return loadConvos(requests, requests.dataStore.$convoRequestList, options, { status: "request" });
}

export async function loadConvo(requests: Requests, convoId: string): Promise<void> {
  const labelers = await requests.requireLabelers();
  const { convo } = await requests.api.getConvo(convoId, { labelers });
  requests.dataStore.setConvo(convo);
}

export async function loadConvoForProfile(requests: Requests, did: string): Promise<void> {
  const labelers = await requests.requireLabelers();
  const { convo } = await requests.api.getConvoForMembers([did], { labelers });
  requests.dataStore.setConvo(convo);
}

export async function loadConvoMembers(
  requests: Requests,
  convoId: string,
  { reload = false }: PageOptions,
): Promise<void> {
  const { $convoMemberLists } = requests.dataStore;
  const cursor = reload ? "" : readCollectionCursor($convoMemberLists, convoId);
  const labelers = await requests.requireLabelers();
  const page = await requests.api.getConvoMembers(convoId, { cursor, labelers });
  writePageToCollection($convoMemberLists, "members", page, {
    key: convoId,
    requestCursor: cursor,
    overwrite: reload,
  });
}

export async function loadConvoMessages(
  requests: Requests,
  convoId: string,
  { reload = false, limit = 50 }: PageOptions,
): Promise<void> {
  const { api, dataStore } = requests;
  const { $convoMessages } = dataStore;
  const cursor = reload ? "" : readCollectionCursor($convoMessages, convoId);
  const labelers = await requests.requireLabelers();
  const listedBefore = new Set(readCollection($convoMessages, convoId)?.messages.map(({ id }) => id));
  const page = await api.getMessages(convoId, { cursor, limit, labelers });
  if (page.relatedProfiles) dataStore.setProfiles(page.relatedProfiles);
  await requests._loadJoinLinkPreviews(getJoinLinkCodesFromMessages(page.messages));
  for (const message of page.messages) dataStore.$messages.set(message.id, message);
  let { messages } = page;
  if (!cursor) {
    // The first page replaces the list; what was sent or arrived while it was on its way stays in front.
    const known = new Set([...listedBefore, ...messages.map(({ id }) => id)]);
    const arrived = readCollection($convoMessages, convoId)?.messages.filter(({ id }) => !known.has(id));
    messages = [...(arrived ?? []), ...messages];
  }
  writePageToCollection(
    $convoMessages,
    "messages",
    { messages, cursor: page.cursor },
    { key: convoId, requestCursor: cursor, overwrite: reload },
  );
}

type LoadedMessages = PagedCollection<"messages", ChatMessage>;

/** More than a page of messages came at once: this one belongs further down than the list reaches yet. */
function isOlderThanLoaded(message: ChatMessage, { messages, cursor }: LoadedMessages): boolean {
  const oldest = messages.at(-1);
  return Boolean(cursor && oldest) && Date.parse(message.sentAt) < Date.parse(oldest?.sentAt ?? "");
}

function changeMessages(
  { dataStore }: Requests,
  convoId: string,
  change: (messages: ChatMessage[]) => ChatMessage[],
): void {
  const loaded = dataStore.$convoMessages.get(convoId);
  if (loaded) dataStore.$convoMessages.set(convoId, { ...loaded, messages: change(loaded.messages) });
}

/** Reactions and deletions; other entries change no message. */
function applyToMessage(requests: Requests, convoId: string, entry: ChatLogEntry): void {
  const { $messages } = requests.dataStore;
  switch (entry.$type) {
    case "chat.bsky.convo.defs#logAddReaction":
    case "chat.bsky.convo.defs#logRemoveReaction": {
      const { message, relatedProfiles } = entry;
      if (!message?.id) return;
      if (relatedProfiles) requests.dataStore.setProfiles(relatedProfiles);
      $messages.set(message.id, message);
      changeMessages(requests, convoId, (messages) =>
        messages.map((listed) => (listed.id === message.id ? message : listed)),
      );
      return;
    }
    case "chat.bsky.convo.defs#logDeleteMessage": {
      const id = entry.message?.id;
      if (!id) return;
      changeMessages(requests, convoId, (messages) => messages.filter((listed) => listed.id !== id));
      $messages.delete(id);
    }
  }
}

/** Puts a new message in front; false when it is no news. */
function addMessage(
  requests: Requests,
  convoId: string,
  entry: NewMessageEntry,
  loaded: LoadedMessages,
): boolean {
  const { $convos, $messages } = requests.dataStore;
  // The log names the type only where there is a choice; the lists of messages can't do without it.
  const message = isSystemMessageEntry(entry)
    ? { ...entry.message, $type: "chat.bsky.convo.defs#systemMessageView" as const }
    : entry.message;
  if (loaded.messages.some(({ id }) => id === message.id) || isOlderThanLoaded(message, loaded)) return false;
  const convo = $convos.get(convoId);
  if (convo) {
    const isGroupEvent = isSystemMessageEntry(entry) && isGroupConvo(convo);
    const latest = isGroupEvent ? updateGroupConvoForSystemMessage(convo, entry) : convo;
    const isNewest = Date.parse(message.sentAt) > Date.parse(convo.lastMessage?.sentAt ?? "1970");
    // The list of conversations can be shown again without being loaded.
    $convos.set(convoId, isNewest ? { ...latest, lastMessage: message } : latest);
  }
  $messages.set(message.id, message);
  changeMessages(requests, convoId, (messages) => [message, ...messages]);
  return true;
}

/** Brings an open conversation up to date; returns the cursor for the next time. */
export async function pollConvoMessages(
  requests: Requests,
  convoId: string,
  cursor: string,
): Promise<string | undefined> {
  const { api, dataStore } = requests;
  const labelers = await requests.requireLabelers();
  const answer = await api.getChatLogs({ cursor, labelers });
  const added: ChatMessage[] = [];
  for (const entry of answer.logs) {
    if (!("convoId" in entry) || entry.convoId !== convoId) continue;
    if (!isNewMessageEntry(entry)) {
      applyToMessage(requests, convoId, entry);
      continue;
    }
    if ("relatedProfiles" in entry && entry.relatedProfiles) dataStore.setProfiles(entry.relatedProfiles);
    const loaded = dataStore.$convoMessages.get(convoId);
    if (!loaded) {
      console.warn("No messages data found for convoId", convoId);
      return answer.cursor;
    }
    if (addMessage(requests, convoId, entry, loaded)) added.push(entry.message);
  }
  await requests._loadJoinLinkPreviews(getJoinLinkCodesFromMessages(added));
  return answer.cursor;
}

export async function loadChatActorStatus({ api, dataStore }: Requests): Promise<void> {
  dataStore.$chatActorStatus.set(await api.getChatActorStatus());
}

export async function loadProfileChatStatus(requests: Requests, did: string): Promise<void> {
  const labelers = await requests.requireLabelers();
  const status = await requests.api.getConvoAvailability([did], { labelers });
  requests.dataStore.$profileChatStatus.set(did, status);
}
