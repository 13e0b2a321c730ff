import type {
  AppBskyActorDefs,
  AppBskyFeedDefs,
  ChatBskyActorDefs,
  ChatBskyConvoDefs,
  ChatBskyGroupDefs,
} from "@atcute/bluesky";
import type { Wire } from "../../../../bluesky-app/core/wire.ts";
import type { ReferenceServers } from "../../servers.ts";
import { askAppView } from "../identity.ts";
import type { ChatStore, Conversation, JoinLink, LogEntry, Member, Message, Reaction } from "./store.ts";

export type ProfileView = Wire<ChatBskyActorDefs.ProfileViewBasic>;
export type ConvoView = Wire<ChatBskyConvoDefs.ConvoView>;
type JoinLinkPreview = Wire<ChatBskyGroupDefs.JoinLinkPreviewView>;
type DetailedProfile = Wire<AppBskyActorDefs.ProfileViewDetailed>;
type PostView = Wire<AppBskyFeedDefs.PostView>;

export const MEMBER_LIMIT = 50;
const DEFS = "chat.bsky.convo.defs#";
const PROFILES_A_REQUEST = 25;
/** A group's view names only some of its members. */
const MEMBERS_IN_VIEW = 8;

const chunk = <T>(items: T[], size: number): T[][] =>
  items.length === 0 ? [] : [items.slice(0, size), ...chunk(items.slice(size), size)];

/** What a conversation looks like to one of its members. */
export class ChatViews {
  readonly #servers: ReferenceServers;
  readonly #store: ChatStore;
  readonly #viewer: string;
  #profiles = new Map<string, Promise<DetailedProfile | undefined>>();
  #posts = new Map<string, Promise<PostView | undefined>>();

  constructor(servers: ReferenceServers, store: ChatStore, viewer: string) {
    this.#servers = servers;
    this.#store = store;
    this.#viewer = viewer;
  }

  /** Asks for many people at once; `profile` finds them afterwards. */
  prepare(dids: Iterable<string>): void {
    const missing = [...new Set(dids)].filter((did) => !this.#profiles.has(did));
    for (const part of chunk(missing, PROFILES_A_REQUEST)) {
      const query = new URLSearchParams(part.map((did) => ["actors", did]));
      const answer = askAppView<{ profiles: DetailedProfile[] }>(
        this.#servers,
        this.#viewer,
        "app.bsky.actor.getProfiles",
        query,
      );
      for (const did of part) {
        this.#profiles.set(
          did,
          answer.then(({ profiles }) => profiles.find((profile) => profile.did === did)),
        );
      }
    }
  }

  async find(did: string): Promise<DetailedProfile | undefined> {
    this.prepare([did]);
    return this.#profiles.get(did);
  }

  async profile(did: string, kind?: ProfileView["kind"]): Promise<ProfileView> {
    const found = await this.find(did);
    if (!found) return { did, handle: "missing.invalid", ...(kind ? { kind } : {}) };
    const { handle, displayName, avatar, associated, viewer, labels, createdAt, verification } = found;
    return { did, handle, displayName, avatar, associated, viewer, labels, createdAt, verification, kind };
  }

  async member({ group }: Conversation, { did, role, addedBy }: Member): Promise<ProfileView> {
    if (!group) return this.profile(did, { $type: "chat.bsky.actor.defs#directConvoMember" });
    return this.profile(did, {
      $type: "chat.bsky.actor.defs#groupConvoMember",
      role: role ?? "standard",
      ...(addedBy ? { addedBy: await this.profile(addedBy) } : {}),
    });
  }

  async #embed({ $type, ...embed }: Record<string, unknown>): Promise<unknown> {
    if ($type === "chat.bsky.embed.joinLink") {
      return {
        $type: "chat.bsky.embed.joinLink#view",
        joinLinkPreview: await this.joinLinkPreview(String(embed.code)),
      };
    }
    const { uri = "" } = (embed.record ?? {}) as { uri?: string };
    if (!this.#posts.has(uri)) {
      const query = new URLSearchParams({ uris: uri });
      const answer = askAppView<{ posts: PostView[] }>(
        this.#servers,
        this.#viewer,
        "app.bsky.feed.getPosts",
        query,
      );
      this.#posts.set(
        uri,
        answer.then(({ posts }) => posts[0]),
      );
    }
    const post = await this.#posts.get(uri);
    if (!post) {
      return {
        $type: "app.bsky.embed.record#view",
        record: { $type: "app.bsky.embed.record#viewNotFound", uri, notFound: true },
      };
    }
    const { cid, author, record, labels, likeCount, replyCount, repostCount, quoteCount, indexedAt } = post;
    return {
      $type: "app.bsky.embed.record#view",
      record: {
        $type: "app.bsky.embed.record#viewRecord",
        uri,
        cid,
        author,
        value: record,
        labels,
        likeCount,
        replyCount,
        repostCount,
        quoteCount,
        indexedAt,
        embeds: post.embed ? [post.embed] : [],
      },
    };
  }

  reaction({ value, sender, createdAt }: Reaction) {
    return { value, sender: { did: sender }, createdAt };
  }

  async message(
    conversation: Conversation,
    message: Message,
    isInner = false,
  ): Promise<Record<string, unknown>> {
    const {
      id,
      rev,
      sentAt,
      sender = "",
      text = "",
      facets,
      embed,
      replyTo,
      reactions = [],
      event,
    } = message;
    if (event) {
      const { type, ...people } = event;
      const data = Object.fromEntries(
        Object.entries(people).map(([name, value]) => [
          name,
          String(value).startsWith("did:") ? { did: value } : value,
        ]),
      );
      return {
        $type: `${DEFS}systemMessageView`,
        id,
        rev,
        sentAt,
        data: { $type: `${DEFS}systemMessageData${type}`, ...data },
      };
    }
    if (message.isDeleted)
      return { $type: `${DEFS}deletedMessageView`, id, rev, sentAt, sender: { did: sender } };
    const answered =
      replyTo && !isInner ? conversation.messages.find((each) => each.id === replyTo) : undefined;
    return {
      $type: `${DEFS}messageView`,
      id,
      rev,
      sentAt,
      sender: { did: sender },
      text,
      ...(facets ? { facets } : {}),
      ...(embed ? { embed: await this.#embed(embed) } : {}),
      ...(answered ? { replyTo: await this.message(conversation, answered, true) } : {}),
      reactions: reactions.map((each) => this.reaction(each)),
    };
  }

  /** People whom these messages name, for members that the conversation's view leaves out. */
  relatedProfiles(messages: Message[]): Promise<ProfileView[]> {
    const dids = new Set(
      messages.flatMap(({ sender, reactions = [], event = {} }) => [
        ...(sender ? [sender] : []),
        ...reactions.map((each) => each.sender),
        ...Object.values(event).filter((value): value is string => String(value).startsWith("did:")),
      ]),
    );
    this.prepare(dids);
    return Promise.all([...dids].map((did) => this.profile(did)));
  }

  countUnread({ members, messages }: Conversation): number {
    const viewer = members.find(({ did }) => did === this.#viewer);
    const readRev = viewer && viewer.readRev > viewer.fromRev ? viewer.readRev : (viewer?.fromRev ?? "");
    return messages.filter(
      ({ rev, sender }) => rev > readRev && sender !== undefined && sender !== this.#viewer,
    ).length;
  }

  async conversation(conversation: Conversation): Promise<ConvoView> {
    const { id, rev, members, messages, group } = conversation;
    const viewer = members.find(({ did }) => did === this.#viewer);
    const visible = messages.filter((message) => message.rev >= (viewer?.fromRev ?? ""));
    const last = visible.at(-1);
    const reacted = visible
      .filter((message) => message.reactions?.length && !message.isDeleted)
      .map((message) => ({ message, reaction: message.reactions?.at(-1) }))
      .sort((a, b) => (a.reaction?.createdAt ?? "").localeCompare(b.reaction?.createdAt ?? ""))
      .at(-1);
    const shown = group
      ? members.filter(({ did }, position) => position < MEMBERS_IN_VIEW || did === this.#viewer)
      : members;
    this.prepare(shown.map(({ did }) => did));
    const view = {
      id,
      rev,
      members: await Promise.all(shown.map((member) => this.member(conversation, member))),
      muted: viewer?.isMuted ?? false,
      status: viewer?.status ?? "request",
      unreadCount: this.countUnread(conversation),
      kind: group ? this.#group(conversation) : { $type: `${DEFS}directConvo` },
      ...(last ? { lastMessage: await this.message(conversation, last) } : {}),
      ...(reacted?.reaction
        ? {
            lastReaction: {
              $type: `${DEFS}messageAndReactionView`,
              message: await this.message(conversation, reacted.message),
              reaction: this.reaction(reacted.reaction),
            },
          }
        : {}),
    };
    // The tests hold these answers against the published schemas.
    return view as unknown as ConvoView;
  }

  #group({ group, members }: Conversation) {
    if (!group) return undefined;
    const { name, createdAt, lockStatus, joinLink, joinRequests } = group;
    const isOwner = members.some(({ did, role }) => did === this.#viewer && role === "owner");
    return {
      $type: `${DEFS}groupConvo`,
      name,
      createdAt,
      lockStatus,
      lockStatusModerationOverride: false,
      memberCount: members.length,
      memberLimit: MEMBER_LIMIT,
      ...(joinLink ? { joinLink: this.joinLink(joinLink) } : {}),
      ...(isOwner
        ? { joinRequestCount: joinRequests.length, unreadJoinRequestCount: joinRequests.length }
        : {}),
    };
  }

  joinLink({ code, createdAt, isEnabled, requiresApproval, joinRule }: JoinLink) {
    return {
      code,
      createdAt,
      enabledStatus: isEnabled ? "enabled" : "disabled",
      requireApproval: requiresApproval,
      joinRule,
    };
  }

  async joinLinkPreview(code: string): Promise<JoinLinkPreview | { $type: string; code: string }> {
    const conversation = this.#store.conversations.find(({ group }) => group?.joinLink?.code === code);
    const link = conversation?.group?.joinLink;
    if (!conversation?.group || !link)
      return { $type: "chat.bsky.group.defs#invalidJoinLinkPreviewView", code };
    if (!link.isEnabled) return { $type: "chat.bsky.group.defs#disabledJoinLinkPreviewView", code };
    const { members, group } = conversation;
    const owner = members.find(({ role }) => role === "owner");
    const request = group.joinRequests.find(({ did }) => did === this.#viewer);
    return {
      $type: "chat.bsky.group.defs#joinLinkPreviewView",
      code,
      convoId: conversation.id,
      name: group.name,
      memberCount: members.length,
      memberLimit: MEMBER_LIMIT,
      requireApproval: link.requiresApproval,
      joinRule: link.joinRule,
      owner: await this.profile(owner?.did ?? ""),
      ...(request ? { viewer: { requestedAt: request.requestedAt } } : {}),
      ...(members.some(({ did }) => did === this.#viewer)
        ? { convo: await this.conversation(conversation) }
        : {}),
    };
  }

  async logEntry({
    conversationId,
    type,
    rev,
    messageId,
    reaction,
  }: LogEntry): Promise<Record<string, unknown>> {
    const conversation = this.#store.conversations.find(({ id }) => id === conversationId);
    const message = conversation?.messages.find(({ id }) => id === messageId);
    return {
      $type: `${DEFS}log${type}`,
      convoId: conversationId,
      rev,
      ...(conversation && message
        ? {
            message: await this.message(conversation, message),
            relatedProfiles: await this.relatedProfiles([message]),
          }
        : {}),
      ...(reaction ? { reaction: this.reaction(reaction) } : {}),
    };
  }
}
