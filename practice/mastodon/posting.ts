import { findCard } from "./cards.ts";
import { beginQuote, listQuotes } from "./quotes.ts";
import { writeText } from "./text.ts";
import type { Card, Media, Post, QuotePolicy, QuoteState, Visibility } from "./types.ts";
import type { World } from "./world.ts";

export interface PostDraft {
  author: string;
  text: string;
  html?: string;
  spoilerText?: string;
  media?: Media[];
  poll?: {
    options: string[];
    expiresInSeconds: number;
    isMultiple: boolean;
    hidesTotals: boolean;
    farVotes?: number[];
  };
  card?: Card | null;
  visibility?: Visibility;
  isSensitive?: boolean;
  language?: string | null;
  inReplyTo?: string | null;
  boostOf?: string | null;
  quoteOf?: string | null;
  quoteState?: QuoteState;
  quotePolicy?: QuotePolicy;
  application?: string | null;
  createdAtMs?: number;
  farFavourites?: number;
  farBoosts?: number;
  farReplies?: number;
  /** Seeded posts make no news of their own. */
  isQuiet?: boolean;
}

function tellPeople(world: World, post: Post): void {
  const { author } = post;
  for (const uri of post.mentions) world.notify(uri, author, "mention", post, undefined, post.createdAtMs);
  const boosted = post.boostOf ? world.posts.get(post.boostOf) : undefined;
  if (boosted) world.notify(boosted.author, author, "reblog", boosted, undefined, post.createdAtMs);
  const quoted = post.quoteOf ? world.posts.get(post.quoteOf) : undefined;
  if (quoted && post.quoteState === "accepted")
    world.notify(quoted.author, author, "quote", post, undefined, post.createdAtMs);
  if (post.inReplyTo || post.boostOf) return;
  for (const follower of world.getFollowers(author)) {
    if (world.getRelation(follower.uri, author).notifies && world.canSee(follower.uri, post)) {
      world.notify(follower.uri, author, "status", post, undefined, post.createdAtMs);
    }
  }
}

export function createPost(world: World, draft: PostDraft): Post {
  const author = world.getActor(draft.author);
  const server = world.getServer(author.home);
  const createdAtMs = world.takeMoment(draft.createdAtMs);
  const written = writeText(world, server, draft.text);
  const parent = draft.inReplyTo ? world.posts.get(draft.inReplyTo) : undefined;
  const mentions = written.mentions.map(({ uri }) => uri).filter((uri) => uri !== author.uri);
  const quoted = draft.quoteOf ? world.posts.get(draft.quoteOf) : undefined;
  const quote = quoted ? beginQuote(world, author.uri, quoted) : undefined;
  const hasOwnMedia = Boolean(draft.media?.length || draft.poll);
  const [link] = written.links;
  const post: Post = {
    uri: `${server.origin}/users/${author.username}/statuses/${server.createId(createdAtMs, author.uri)}`,
    author: author.uri,
    createdAtMs,
    editedAtMs: null,
    text: draft.text,
    ...(draft.html !== undefined && { html: draft.html }),
    spoilerText: draft.spoilerText ?? "",
    visibility: draft.visibility ?? "public",
    isSensitive: draft.isSensitive ?? Boolean(draft.spoilerText),
    language: draft.language === undefined ? "en" : draft.language,
    inReplyTo: parent?.uri ?? null,
    boostOf: draft.boostOf ?? null,
    quoteOf: draft.quoteOf ?? null,
    quoteState: draft.quoteState ?? quote?.state ?? "accepted",
    quoteSettlesAtMs: draft.isQuiet ? 0 : (quote?.settlesAtMs ?? 0),
    quotePolicy: draft.quotePolicy ?? author.defaults.quotePolicy,
    media: draft.media ?? [],
    poll: draft.poll
      ? {
          id: world.createId(),
          options: draft.poll.options,
          expiresAtMs: createdAtMs + draft.poll.expiresInSeconds * 1000,
          isMultiple: draft.poll.isMultiple,
          hidesTotals: draft.poll.hidesTotals,
          votes: new Map(),
          farVotes: draft.poll.farVotes ?? [],
        }
      : null,
    card: draft.card ?? (hasOwnMedia || !link ? null : findCard(world, link)),
    application: draft.application === undefined ? "Web" : draft.application,
    mentions,
    tags: written.tags,
    favouritedBy: new Set(),
    farFavourites: draft.farFavourites ?? 0,
    farBoosts: draft.farBoosts ?? 0,
    farReplies: draft.farReplies ?? 0,
    isDeleted: false,
    history: [],
    reactions: new Map(),
  };
  world.posts.set(post.uri, post);
  world.deliver(post);
  if (!draft.isQuiet) {
    tellPeople(world, post);
    world.tell({ type: "post", post });
  }
  return post;
}

export function editPost(world: World, post: Post, draft: PostDraft): void {
  const server = world.getServer(world.getActor(post.author).home);
  post.history.push({
    text: post.text,
    spoilerText: post.spoilerText,
    isSensitive: post.isSensitive,
    media: post.media,
    pollOptions: post.poll?.options ?? null,
    createdAtMs: post.editedAtMs ?? post.createdAtMs,
  });
  const written = writeText(world, server, draft.text);
  post.text = draft.text;
  post.spoilerText = draft.spoilerText ?? "";
  post.isSensitive = draft.isSensitive ?? Boolean(draft.spoilerText);
  post.media = draft.media ?? [];
  post.language = draft.language ?? post.language;
  post.tags = written.tags;
  post.mentions = written.mentions.map(({ uri }) => uri).filter((uri) => uri !== post.author);
  if (!draft.poll) post.poll = null;
  else {
    const { options, expiresInSeconds, isMultiple, hidesTotals } = draft.poll;
    const isSame =
      post.poll?.options.join("\n") === options.join("\n") && post.poll.isMultiple === isMultiple;
    // The time counts from now, whatever was left of it.
    const expiresAtMs = Date.now() + expiresInSeconds * 1000;
    const votes = isSame && post.poll ? post.poll : { votes: new Map(), farVotes: [] };
    post.poll = {
      id: world.createId(),
      ...post.poll,
      ...votes,
      options,
      expiresAtMs,
      isMultiple,
      hidesTotals,
    };
  }
  post.editedAtMs = draft.createdAtMs ?? Date.now();
  if (server.kind.renumbersEdits) server.renumberPost(post);
  if (draft.isQuiet) return;
  const boosters = [...world.posts.values()].filter((each) => each.boostOf === post.uri && !each.isDeleted);
  for (const { author } of boosters) world.notify(author, post.author, "update", post);
  for (const { author } of listQuotes(world, post.author, post.uri)) {
    world.notify(author, post.author, "quoted_update", post);
  }
  world.tell({ type: "edit", post });
}

export function deletePost(world: World, post: Post): void {
  post.isDeleted = true;
  for (const notice of world.notices.filter((each) => each.post === post.uri)) {
    world.notices.splice(world.notices.indexOf(notice), 1);
  }
  world.tell({ type: "delete", post });
}
