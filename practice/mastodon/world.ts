import { createSortableId } from "./ids.ts";
import type {
  Actor,
  Media,
  Notice,
  NoticeDetails,
  NotificationType,
  Post,
  Relation,
  Visibility,
} from "./types.ts";

/** A server's features, by the version of the network's software that it runs. */
export interface ServerKind {
  name: string;
  title: string;
  description: string;
  software: string;
  version: string;
  /** Counts the versions of the client API; 0 where servers don't tell. */
  apiVersion: number;
  /** Servers before version 4 lack instance information of the second version, filters v2, quotes and much else. */
  isOlder: boolean;
  maxCharacters: number;
  maxMedia: number;
  maxPollOptions: number;
  /** Ids of the network's own software are numbers; others write letters too. */
  hasLetterIds: boolean;
  /** By how much its ids run behind, so that servers give one id to different posts and different ids to one post. */
  idShiftMs: number;
  /** What visitors can't read, such as "live_feeds remote". */
  closedFeeds: readonly string[];
  /** Without it a time that comes with a post means nothing: the post is out at once. */
  canSchedule: boolean;
  /** Answers with an ordinary post that is dated in the future in place of one that waits. */
  datesPostsAhead?: boolean;
  canEdit: boolean;
  /** An edit gives a post another id. The old one still leads to it. */
  renumbersEdits?: boolean;
  /** Pages hold some posts twice. */
  repeatsPosts?: boolean;
  canPush: boolean;
  takesMediaWithPolls: boolean;
  /** Publishes a post without its poll, and says nothing. */
  dropsPolls?: boolean;
  /** An edit that would change nothing is an error. */
  refusesSameEdits?: boolean;
  /** What an idempotency key does that comes a second time; some servers have never heard of any. */
  knownKeys: "gives the post" | "breaks the server" | "makes another post";
}

/** What can be held back because of who it comes from; the others come from the server itself. */
const NOTICES_OF_PEOPLE = new Set<NotificationType>(["mention", "favourite", "reblog", "follow", "quote"]);

const MINUTE_MS = 60_000;

const NEUTRAL: Relation = {
  following: false,
  requested: false,
  showsBoosts: true,
  notifies: false,
  languages: null,
  muting: false,
  mutesNotifications: true,
  muteEndsAtMs: null,
  blocking: false,
  endorsed: false,
  note: "",
};

/** What one server knows, under ids of its own. */
export class Server {
  readonly kind: ServerKind;
  readonly origin: string;
  readonly domain: string;
  readonly #idByUri = new Map<string, string>();
  readonly #uriByPostId = new Map<string, string>();
  readonly #uriByActorId = new Map<string, string>();
  #nextActorId = 1;

  constructor(kind: ServerKind, port: number) {
    this.kind = kind;
    this.domain = `${kind.name}.localhost:${port}`;
    this.origin = `http://${this.domain}`;
  }

  /** Ids grow with time, whatever they name. */
  createId(ms: number, name: string): string {
    if (this.kind.hasLetterIds) return createSortableId(ms, name);
    return String(BigInt(Math.floor(ms - this.kind.idShiftMs)) << 16n);
  }

  /** The address of a post ends with its id at home; every other server has an id of its own for it. */
  learnPost(post: Post): string {
    const known = this.#idByUri.get(post.uri);
    if (known) return known;
    const isHome = post.uri.startsWith(`${this.origin}/`);
    const id = isHome ? (post.uri.split("/").at(-1) ?? "") : this.createId(post.createdAtMs, post.uri);
    this.#idByUri.set(post.uri, id);
    this.#uriByPostId.set(id, post.uri);
    return id;
  }

  learnActor(actor: Actor): string {
    const known = this.#idByUri.get(actor.uri);
    if (known) return known;
    const count = this.#nextActorId++;
    const id = this.kind.hasLetterIds ? createSortableId(actor.createdAtMs, actor.uri) : String(count);
    this.#idByUri.set(actor.uri, id);
    this.#uriByActorId.set(id, actor.uri);
    return id;
  }

  renumberPost(post: Post): void {
    const id = this.createId(post.editedAtMs ?? post.createdAtMs, post.uri);
    this.#idByUri.set(post.uri, id);
    this.#uriByPostId.set(id, post.uri);
  }

  knows(uri: string): boolean {
    return this.#idByUri.has(uri);
  }
  getId(uri: string): string {
    return this.#idByUri.get(uri) ?? "";
  }
  getPostUri(id: string): string | undefined {
    return this.#uriByPostId.get(id);
  }
  getActorUri(id: string): string | undefined {
    return this.#uriByActorId.get(id);
  }
}

export type WorldEvent =
  | { type: "post"; post: Post }
  | { type: "edit"; post: Post }
  | { type: "delete"; post: Post }
  | { type: "notice"; notice: Notice }
  | { type: "filters"; actor: string };

/** Everything that is true on the servers. What a server doesn't know yet is missing in its answers. */
export class World {
  readonly servers: Server[];
  readonly actors = new Map<string, Actor>();
  readonly posts = new Map<string, Post>();
  readonly media = new Map<string, Media>();
  readonly relations = new Map<string, Relation>();
  readonly notices: Notice[] = [];
  readonly bookmarks = new Map<string, string[]>();
  readonly favourites = new Map<string, string[]>();
  readonly pins = new Map<string, string[]>();
  readonly mutedThreads = new Map<string, Set<string>>();
  readonly blockedDomains = new Map<string, Set<string>>();
  readonly listeners = new Set<(event: WorldEvent) => void>();
  #serial = 1;
  readonly #moments = new Set<number>();

  constructor(servers: Server[]) {
    this.servers = servers;
  }

  createId(): string {
    return String(this.#serial++);
  }

  tell(event: WorldEvent): void {
    for (const listener of this.listeners) listener(event);
  }

  getServer(name: string): Server {
    const server = this.servers.find(({ kind }) => kind.name === name);
    if (!server) throw new Error(`No practice server "${name}"`);
    return server;
  }

  getActor(uri: string): Actor {
    const actor = this.actors.get(uri);
    if (!actor) throw new Error(`Nobody is called ${uri}`);
    return actor;
  }

  /** Finds "name", "name@domain" and addresses of profiles. */
  findActor(handle: string, server: Server): Actor | undefined {
    const [name = "", domain = server.domain] = handle.replace(/^@/, "").toLowerCase().split("@");
    return [...this.actors.values()].find(
      (actor) =>
        actor.uri === handle ||
        this.getProfileUrl(actor) === handle ||
        (actor.username.toLowerCase() === name && this.getServer(actor.home).domain === domain),
    );
  }

  getProfileUrl(actor: Actor): string {
    return `${this.getServer(actor.home).origin}/@${actor.username}`;
  }
  getPostUrl(post: Post): string {
    return `${this.getProfileUrl(this.getActor(post.author))}/${post.uri.split("/").at(-1)}`;
  }

  getRelation(from: string, to: string): Readonly<Relation> {
    const relation = this.relations.get(`${from} ${to}`);
    if (relation?.muteEndsAtMs && relation.muteEndsAtMs < Date.now()) {
      return { ...relation, muting: false, muteEndsAtMs: null };
    }
    return relation ?? NEUTRAL;
  }
  changeRelation(from: string, to: string, change: Partial<Relation>): void {
    this.relations.set(`${from} ${to}`, { ...this.getRelation(from, to), ...change });
  }

  /** Newest first. */
  getFollowers(uri: string): Actor[] {
    return [...this.relations]
      .filter(([key, { following }]) => following && key.endsWith(` ${uri}`))
      .map(([key]) => this.getActor(key.split(" ")[0] ?? ""))
      .reverse();
  }
  getFollowing(uri: string): Actor[] {
    return [...this.relations]
      .filter(([key, { following }]) => following && key.startsWith(`${uri} `))
      .map(([key]) => this.getActor(key.split(" ")[1] ?? ""))
      .reverse();
  }

  isFollowing(from: string, to: string): boolean {
    return this.getRelation(from, to).following;
  }

  /** Whether `viewer` (null: a visitor) may see the post at all. */
  canSee(viewer: string | null, post: Post): boolean {
    if (post.isDeleted || post.createdAtMs > Date.now() + MINUTE_MS) return false;
    if (viewer && this.getRelation(post.author, viewer).blocking) return false;
    if (post.visibility === "public" || post.visibility === "unlisted") return true;
    if (!viewer) return false;
    if (post.author === viewer || post.mentions.includes(viewer)) return true;
    return post.visibility === "private" && this.isFollowing(viewer, post.author);
  }

  /** Whether the post belongs into lists that `viewer` reads: nothing of muted or blocked people. */
  isWanted(viewer: string | null, post: Post): boolean {
    if (!this.canSee(viewer, post)) return false;
    if (!viewer) return true;
    const others = [post.author, ...(post.boostOf ? [this.posts.get(post.boostOf)?.author ?? ""] : [])];
    return others.every((uri) => {
      const { muting, blocking } = this.getRelation(viewer, uri);
      const home = this.actors.get(uri)?.home;
      const domain = home ? this.getServer(home).domain : "";
      return !muting && !blocking && !this.blockedDomains.get(viewer)?.has(domain);
    });
  }

  getReplies(uri: string): Post[] {
    return [...this.posts.values()].filter((post) => post.inReplyTo === uri && !post.isDeleted);
  }

  /** Two posts never share a moment, so that their ids keep their order. */
  takeMoment(wantedMs = Date.now()): number {
    let ms = Math.floor(wantedMs);
    while (this.#moments.has(ms)) ms++;
    this.#moments.add(ms);
    return ms;
  }

  /** Servers learn a post when somebody there follows its author, is mentioned, or wrote what it answers. */
  deliver(post: Post): void {
    const author = this.getActor(post.author);
    const parent = post.inReplyTo ? this.posts.get(post.inReplyTo) : undefined;
    const reached = new Set([author.home]);
    if (post.visibility !== "direct") {
      for (const follower of this.getFollowers(post.author)) reached.add(follower.home);
    }
    for (const uri of [...post.mentions, parent?.author ?? ""]) {
      const home = this.actors.get(uri)?.home;
      if (home) reached.add(home);
    }
    for (const name of reached) this.learn(this.getServer(name), post);
  }

  /** Makes a post known to a server, with its author and what it boosts, quotes and mentions. */
  learn(server: Server, post: Post): void {
    server.learnActor(this.getActor(post.author));
    for (const uri of post.mentions) server.learnActor(this.getActor(uri));
    for (const uri of [post.boostOf, post.quoteOf]) {
      const other = uri ? this.posts.get(uri) : undefined;
      if (other && !server.knows(other.uri)) this.learn(server, other);
    }
    server.learnPost(post);
  }

  notify(
    to: string,
    from: string,
    type: NotificationType,
    post: Post | null,
    describe?: NoticeDetails,
    createdAtMs = Date.now(),
  ): void {
    if (to === from && type !== "poll" && type !== "annual_report") return;
    const { muting, mutesNotifications, blocking } = this.getRelation(to, from);
    if (blocking || (muting && mutesNotifications)) return;
    if (post && this.mutedThreads.get(to)?.has(this.findRoot(post))) return;
    const server = this.getServer(this.getActor(to).home);
    server.learnActor(this.getActor(from));
    const serial = this.createId();
    const notice: Notice = {
      id: server.kind.hasLetterIds
        ? createSortableId(createdAtMs, serial)
        : String(BigInt(Math.floor(createdAtMs)) * 100n + BigInt(Number(serial) % 100)),
      to,
      from,
      type,
      post: post?.uri ?? null,
      createdAtMs,
      isFiltered: false,
      ...(describe && { describe }),
    };
    if (this.holdsBack(notice, post?.visibility)) notice.isFiltered = true;
    this.notices.push(notice);
    this.tell({ type: "notice", notice });
  }

  readonly policies = new Map<string, Record<string, "accept" | "filter" | "drop">>();
  readonly acceptedSenders = new Map<string, Set<string>>();

  holdsBack({ to, from, type }: Notice, visibility?: Visibility): boolean {
    if (this.acceptedSenders.get(to)?.has(from) || !NOTICES_OF_PEOPLE.has(type)) return false;
    const policy = this.policies.get(to) ?? {};
    const { isBot, isLimited } = this.getActor(from);
    const isStranger = !this.isFollowing(to, from);
    const isNew = Date.now() - this.getActor(from).createdAtMs < 30 * 86_400_000;
    return (
      (policy.for_not_following === "filter" && isStranger) ||
      (policy.for_not_followers === "filter" && !this.isFollowing(from, to)) ||
      (policy.for_new_accounts === "filter" && isStranger && isNew) ||
      (policy.for_bots === "filter" && isBot) ||
      (policy.for_limited_accounts === "filter" && isLimited) ||
      (policy.for_private_mentions === "filter" && isStranger && visibility === "direct")
    );
  }

  findRoot(post: Post): string {
    let root = post;
    for (let depth = 0; depth < 500; depth++) {
      const parent = root.inReplyTo ? this.posts.get(root.inReplyTo) : undefined;
      if (!parent) break;
      root = parent;
    }
    return root.uri;
  }
}
