import { getJoinLinkCodesFromMessages, isGroupConvo } from "../../core/dataHelpers.ts";
import type { ChatLogEntry, ChatMessage, ConvoView, PagedCollection } from "../../core/wire.ts";
import type { ConvoChange, DataStore } from "../dataStore.ts";
import { readCollection, readCollectionCursor, writePageToCollection } from "./collections.ts";
import {
  isNewMessageEntry,
  isSystemMessageEntry,
  type NewMessageEntry,
  updateGroupConvoForSystemMessage,
  withLastMessage,
} from "./convoLog.ts";
import type { PostLoaderDeps } from "./deps.ts";
import type { PageOptions } from "./feedLoaders.ts";

type LoadedMessages = PagedCollection<"messages", ChatMessage>;

/** A page of messages that is on its way, and what the log says meanwhile: the page may not know of it yet. */
interface ComingPage {
  convoId: string;
  news: ChatLogEntry[];
}

/** More than a page of messages came at once: this one belongs further down than the list reaches yet. */
function isOlderThanLoaded(message: ChatMessage, { messages, cursor }: LoadedMessages): boolean {
  const oldest = messages.at(-1);
  return Boolean(cursor && oldest) && Date.parse(message.sentAt) < Date.parse(oldest?.sentAt ?? "");
}

/** Conversations and their messages. */
export function createChatLoaders(deps: PostLoaderDeps) {
  const { api, dataStore, requireLabelers, _loadJoinLinkPreviews } = deps;
  const comingPages = new Set<ComingPage>();

  /** An answer can have been given before something was sent, came, was muted or accepted here. */
  function bringUpToDate(convo: ConvoView): ConvoView {
    return dataStore.recentConvoChanges.applyTo(convo.id, convo);
  }

  /** For an answer that can have been given before: what was left here since it was asked for. */
  function watchLeaving(): (convo: ConvoView) => boolean {
    const { $convos } = dataStore;
    const present = new Set([...$convos.keys()].filter((id) => $convos.get(id)));
    return ({ id }) => present.has(id) && !$convos.get(id);
  }

  async function loadConvos(
    $convoList: DataStore["$convoList"],
    { reload = false, limit = 30 }: PageOptions,
    filter: { status?: string },
  ): Promise<void> {
    const cursor = reload ? "" : readCollectionCursor($convoList);
    const labelers = await requireLabelers();
    const hasLeft = watchLeaving();
    const page = await api.listConvos({ ...filter, limit, cursor, labelers });
    const present = page.convos.filter((convo) => !hasLeft(convo)).map(bringUpToDate);
    for (const convo of present) dataStore.$convos.set(convo.id, convo);
    const isListed = ({ status }: ConvoView) => filter.status !== "request" || status !== "accepted";
    writePageToCollection(
      $convoList,
      "convos",
      { ...page, convos: present.filter(isListed) },
      // A conversation that was opened meanwhile already stands at the top.
      { requestCursor: cursor, overwrite: reload, dedupeBy: "id" },
    );
  }

  function loadConvoList(options: PageOptions = {}): Promise<void> {
    return loadConvos(dataStore.$convoList, options, {});
  }

  function loadConvoRequestList(options: PageOptions = {}): Promise<void> {
    return loadConvos(dataStore.$convoRequestList, options, { status: "request" });
  }

  async function loadConvo(convoId: string): Promise<void> {
    const labelers = await requireLabelers();
    const hasLeft = watchLeaving();
    const { convo } = await api.getConvo(convoId, { labelers });
    if (!hasLeft(convo)) dataStore.setConvo(bringUpToDate(convo));
  }

  /** Begins the conversation if there is none; gives its id. */
  async function loadConvoForProfile(did: string): Promise<string> {
    const labelers = await requireLabelers();
    const { convo } = await api.getConvoForMembers([did], { labelers });
    dataStore.setConvo(bringUpToDate(convo));
    return convo.id;
  }

  async function loadConvoMembers(convoId: string, { reload = false }: PageOptions = {}): Promise<void> {
    const { $convoMemberLists } = dataStore;
    const cursor = reload ? "" : readCollectionCursor($convoMemberLists, convoId);
    const labelers = await requireLabelers();
    const page = await api.getConvoMembers(convoId, { cursor, labelers });
    writePageToCollection($convoMemberLists, "members", page, {
      key: convoId,
      requestCursor: cursor,
      overwrite: reload,
    });
  }

  async function loadConvoMessages(convoId: string, options: PageOptions = {}): Promise<void> {
    const coming: ComingPage = { convoId, news: [] };
    comingPages.add(coming);
    try {
      await loadMessagePage(convoId, options);
    } finally {
      comingPages.delete(coming);
    }
    await applyLog(convoId, coming.news);
  }

  async function loadMessagePage(
    convoId: string,
    { reload = false, limit = 50 }: PageOptions,
  ): Promise<void> {
    const { $convoMessages } = dataStore;
    const cursor = reload ? "" : readCollectionCursor($convoMessages, convoId);
    const labelers = await requireLabelers();
    const listedBefore = new Set(readCollection($convoMessages, convoId)?.messages.map(({ id }) => id));
    const page = await api.getMessages(convoId, { cursor, limit, labelers });
    if (page.relatedProfiles) dataStore.setProfiles(page.relatedProfiles);
    await _loadJoinLinkPreviews(getJoinLinkCodesFromMessages(page.messages));
    for (const message of page.messages) dataStore.$messages.set(message.id, message);
    let { messages, cursor: nextCursor } = page;
    if (!cursor) {
      // The first page replaces the list; what was sent while it was on its way stays in front.
      const known = new Set([...listedBefore, ...messages.map(({ id }) => id)]);
      const newestMs = Date.parse(messages[0]?.sentAt ?? "1970");
      const isNew = ({ id, sentAt }: ChatMessage) => !known.has(id) && Date.parse(sentAt) >= newestMs;
      const listed = readCollection($convoMessages, convoId) ?? { messages: [], cursor: null };
      // Somebody may be reading further up: what is older stays where the page reaches down to it.
      const oldestId = messages.at(-1)?.id;
      const joint = listed.messages.findIndex(({ id }) => id === oldestId);
      const older = joint === -1 ? [] : listed.messages.slice(joint + 1);
      if (older.length > 0) nextCursor = listed.cursor ?? undefined;
      messages = [...listed.messages.filter(isNew), ...messages, ...older];
    }
    writePageToCollection(
      $convoMessages,
      "messages",
      { messages, cursor: nextCursor },
      { key: convoId, requestCursor: cursor, overwrite: reload, dedupeBy: "id" },
    );
  }

  function changeMessages(convoId: string, change: (messages: ChatMessage[]) => ChatMessage[]): void {
    const loaded = dataStore.$convoMessages.get(convoId);
    if (loaded) dataStore.$convoMessages.set(convoId, { ...loaded, messages: change(loaded.messages) });
  }

  /** Reactions and deletions; other entries change no message. */
  function applyToMessage(convoId: string, entry: ChatLogEntry): void {
    const { $messages } = dataStore;
    switch (entry.$type) {
      case "chat.bsky.convo.defs#logAddReaction":
      case "chat.bsky.convo.defs#logRemoveReaction": {
        const { message, relatedProfiles } = entry;
        if (!message?.id) return;
        if (relatedProfiles) dataStore.setProfiles(relatedProfiles);
        $messages.set(message.id, message);
        changeMessages(convoId, (messages) =>
          messages.map((listed) => (listed.id === message.id ? message : listed)),
        );
        return;
      }
      case "chat.bsky.convo.defs#logDeleteMessage": {
        const id = entry.message?.id;
        if (!id) return;
        changeMessages(convoId, (messages) => messages.filter((listed) => listed.id !== id));
        $messages.delete(id);
      }
    }
  }

  /** Puts a new message where its time belongs: one's own may stand there already. False when it is no news. */
  function addMessage(convoId: string, entry: NewMessageEntry, loaded: LoadedMessages): boolean {
    const { $convos, $messages } = dataStore;
    // The log names the type only where there is a choice; the lists of messages can't do without it.
    const message = isSystemMessageEntry(entry)
      ? { ...entry.message, $type: "chat.bsky.convo.defs#systemMessageView" as const }
      : entry.message;
    if (loaded.messages.some(({ id }) => id === message.id) || isOlderThanLoaded(message, loaded))
      return false;
    const convo = $convos.get(convoId);
    if (convo) {
      // The conversation may have been loaded since.
      const isGroupEvent = isSystemMessageEntry(entry) && isGroupConvo(convo) && entry.rev > convo.rev;
      const latest = isGroupEvent ? updateGroupConvoForSystemMessage(convo, entry) : convo;
      // The list of conversations can be shown again without being loaded.
      const update: ConvoChange = (view) => withLastMessage(view, message);
      dataStore.recentConvoChanges.add(convoId, update);
      $convos.set(convoId, update(latest));
    }
    $messages.set(message.id, message);
    const sentMs = Date.parse(message.sentAt);
    changeMessages(convoId, (messages) => {
      const newerCount = messages.findIndex((listed) => !(Date.parse(listed.sentAt) > sentMs));
      return messages.toSpliced(newerCount === -1 ? messages.length : newerCount, 0, message);
    });
    return true;
  }

  /** Leaves alone what it has changed before. */
  async function applyLog(convoId: string, entries: readonly ChatLogEntry[]): Promise<void> {
    const added: ChatMessage[] = [];
    for (const entry of entries) {
      if (!isNewMessageEntry(entry)) {
        applyToMessage(convoId, entry);
        continue;
      }
      if (!entry.message) continue;
      if ("relatedProfiles" in entry && entry.relatedProfiles) dataStore.setProfiles(entry.relatedProfiles);
      const loaded = dataStore.$convoMessages.get(convoId);
      if (!loaded) {
        console.warn("No messages data found for convoId", convoId);
        return;
      }
      if (addMessage(convoId, entry, loaded)) added.push(entry.message);
    }
    await _loadJoinLinkPreviews(getJoinLinkCodesFromMessages(added));
  }

  /** Brings an open conversation up to date; returns the cursor for the next time. */
  async function pollConvoMessages(convoId: string, cursor = ""): Promise<string | undefined> {
    const labelers = await requireLabelers();
    const answer = await api.getChatLogs({ cursor, labelers });
    const entries = answer.logs.filter((entry) => "convoId" in entry && entry.convoId === convoId);
    for (const page of comingPages) if (page.convoId === convoId) page.news.push(...entries);
    await applyLog(convoId, entries);
    return answer.cursor;
  }

  async function loadChatActorStatus(): Promise<void> {
    dataStore.$chatActorStatus.set(await api.getChatActorStatus());
  }

  async function loadProfileChatStatus(did: string): Promise<void> {
    const labelers = await requireLabelers();
    const status = await api.getConvoAvailability([did], { labelers });
    dataStore.$profileChatStatus.set(did, status);
  }

  return {
    loadConvoList,
    loadConvoRequestList,
    loadConvo,
    loadConvoForProfile,
    loadConvoMembers,
    loadConvoMessages,
    pollConvoMessages,
    loadChatActorStatus,
    loadProfileChatStatus,
  };
}
