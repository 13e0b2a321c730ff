/*
 * Renders posts, with their media, polls, cards, quotes and reactions, into the status entities
 * that clients read. Rendering a status pulls in the other parts and calls itself again for a
 * boosted or quoted post, with a depth that keeps quotes from nesting forever. Three things shape
 * the result: the server asked, which may know less than the post's home; the viewer, who may be
 * nobody; and the author's home, whose origin serves the media. Fields of quotes and filters
 * depend on whether the server is of an older kind.
 */
import { getQuoteStanding, getQuoteState, listQuotes } from "../quotes.ts";
import { writeText } from "../text.ts";
import type { Actor, Card, Media, Poll, Post, Version } from "../types.ts";
import type { Server, World } from "../world.ts";
import { type Entity, showAccount, toDate } from "./account.ts";
import { findCollections, showCollection } from "./collections.ts";
import { EMOJIS, extractEmojis, showEmoji } from "./emojis.ts";
import { findFilters } from "./filters.ts";

export function showMedia(server: Server, media: Media): Entity {
  // Until this time has passed, url and preview_url stay null while size and description are
  // already given, so clients can reserve the space.
  const isReady = media.readyAtMs <= Date.now();
  const address = `${server.origin}/media/${media.file}`;
  const size = {
    width: media.width,
    height: media.height,
    size: `${media.width}x${media.height}`,
    aspect: media.width / media.height,
  };
  // Audio has no size, images have no duration, and the last branch is for moving pictures. It
  // also catches "unknown" media, but `meta` is left empty for those.
  const original =
    media.type === "audio"
      ? { duration: media.durationSeconds ?? 0, bitrate: 96_000 }
      : media.type === "image"
        ? size
        : { ...size, frame_rate: "25/1", duration: media.durationSeconds ?? 0, bitrate: 900_000 };
  return {
    id: media.id,
    type: media.type,
    // Servers leave large files where they are, and name that place alone.
    url: isReady && media.type !== "unknown" ? address : null,
    preview_url: isReady && media.preview ? `${server.origin}/media/${media.preview}` : null,
    remote_url: media.type === "unknown" ? address : null,
    preview_remote_url: null,
    text_url: null,
    meta: media.type === "unknown" ? {} : { original, small: size, focus: media.focus },
    description: media.description,
    blurhash: media.blurhash,
  };
}

/**
 * Takes the author apart from the poll because a poll doesn't know who wrote it. Without a viewer,
 * the fields on the viewer's own vote are left out altogether.
 */
export function showPoll({ poll, author }: { poll: Poll; author: string }, viewer: string | null): Entity {
  const mine = viewer ? poll.votes.get(viewer) : undefined;
  const isExpired = poll.expiresAtMs !== null && poll.expiresAtMs < Date.now();
  // Hidden totals open when the poll ends. Until then each option shows null, though the overall
  // number of votes is still given.
  const isOpen = !poll.hidesTotals || isExpired;
  // Adds the known voters of each option to the votes from afar; somebody who chose two options
  // counts in both.
  const counts = poll.options.map(
    (_, option) =>
      (poll.farVotes[option] ?? 0) +
      [...poll.votes.values()].filter((votes) => votes.includes(option)).length,
  );
  // Far votes carry no names, so the number of far voters has to be estimated. With far votes of
  // 5, 3 and 2, a single-choice poll had 10 voters. In a multiple-choice poll the same people may
  // have chosen several options, so just the largest count, 5, is certain. The 0 covers a poll
  // without far votes.
  const farVoters = Math.max(
    0,
    ...poll.farVotes,
    poll.isMultiple ? 0 : poll.farVotes.reduce((a, b) => a + b, 0),
  );
  return {
    id: poll.id,
    expires_at: poll.expiresAtMs === null ? null : toDate(poll.expiresAtMs),
    expired: isExpired,
    multiple: poll.isMultiple,
    votes_count: counts.reduce((a, b) => a + b, 0),
    voters_count: poll.votes.size + farVoters,
    options: poll.options.map((title, option) => ({
      title,
      votes_count: isOpen ? (counts[option] ?? 0) : null,
    })),
    emojis: [],
    // The author may not vote, and counts as somebody who has.
    ...(viewer ? { voted: Boolean(mine) || viewer === author, own_votes: mine ?? [] } : {}),
  };
}

function showCard(world: World, server: Server, card: Card): Entity {
  // A card may name its author as text, as an actor, or both; either is enough for an entry in
  // `authors`, and `account` is null when the actor isn't found.
  const author = card.author ? world.actors.get(card.author) : undefined;
  return {
    url: card.url,
    title: card.title,
    description: card.description,
    language: card.language,
    type: card.type,
    author_name: card.authorName,
    author_url: card.authorUrl,
    provider_name: card.providerName,
    provider_url: card.providerUrl,
    html: card.html,
    width: card.width,
    height: card.height,
    image: card.image ? `${server.origin}/media/${card.image}` : null,
    image_description: card.imageDescription,
    embed_url: card.embedUrl,
    blurhash: card.image ? "UFE{]Aof00WB~qj[M{ayt7ofM{ay%MayRjj[" : null,
    published_at: card.publishedAt,
    authors:
      card.authorName || author
        ? [
            {
              name: card.authorName,
              url: card.authorUrl,
              account: author ? showAccount(world, server, author) : null,
            },
          ]
        : [],
  };
}

const mentionOf = (world: World, server: Server, actor: Actor): Entity => {
  // The handle gets a domain just when the mentioned actor lives on another server than the one
  // asked.
  const home = world.getServer(actor.home);
  return {
    id: server.learnActor(actor),
    username: actor.username,
    url: world.getProfileUrl(actor),
    acct: home === server ? actor.username : `${actor.username}@${home.domain}`,
  };
};

export interface ShowOptions {
  world: World;
  server: Server;
  viewer: string | null;
}

/**
 * The checks run from the strongest reason for withholding to the weakest: a missing or deleted
 * post, a quote not accepted, a post the viewer can't see. Each of these returns no content, so
 * their order decides which reason the client is told.
 */
function showQuote(options: ShowOptions, post: Post, depth: number): Entity | null {
  const { world, server, viewer } = options;
  const quoted = post.quoteOf ? world.posts.get(post.quoteOf) : undefined;
  if (!post.quoteOf) return null;
  if (!quoted || quoted.isDeleted) return { state: "deleted", quoted_status: null };
  const stage = getQuoteState(post);
  if (stage !== "accepted") return { state: stage, quoted_status: null };
  if (!world.canSee(viewer, quoted)) return { state: "unauthorized", quoted_status: null };
  const relation = viewer ? world.getRelation(viewer, quoted.author) : undefined;
  // A quote inside a quote gives just an id. This ends the recursion, even when two posts quote
  // each other.
  if (depth > 0) return { state: "accepted", quoted_status_id: server.learnPost(quoted) };
  // A block outranks a mute. In both cases the quoted post is still sent along, and the state
  // tells the client how to treat it.
  const state = relation?.blocking ? "blocked_account" : relation?.muting ? "muted_account" : "accepted";
  return { state, quoted_status: showStatus(options, quoted, depth + 1) };
}

/** Who may quote the post, and what `viewer` may. */
function showQuoteApproval({ world, viewer }: ShowOptions, post: Post): Entity {
  const isOpen = post.visibility === "public" || post.visibility === "unlisted";
  // Posts that are neither public nor unlisted offer quoting to nobody, whatever their policy
  // says.
  const audience = isOpen && post.quotePolicy !== "nobody" ? [post.quotePolicy] : [];
  // The author's choice to review moves the same audience from automatic to manual; it is never in
  // both lists.
  const isReviewed = world.getActor(post.author).reviewsQuotes;
  return {
    automatic: isReviewed ? [] : audience,
    manual: isReviewed ? audience : [],
    current_user: getQuoteStanding(world, viewer, post),
  };
}

/** Where apps that know no quotes find the quoted post; the others hide it. */
function writeQuoteLink(world: World, post: Post): string {
  const quoted = post.quoteOf ? world.posts.get(post.quoteOf) : undefined;
  // No link is written for a deleted post, since it would lead nowhere.
  if (!quoted || quoted.isDeleted) return "";
  const url = world.getPostUrl(quoted);
  return `<p class="quote-inline">RE: <a href="${url}" target="_blank" rel="nofollow noopener" translate="no">${url}</a></p>`;
}

function showReactions({ world, viewer }: ShowOptions, post: Post): Entity[] {
  return [...post.reactions].map(([name, people]) => {
    // The picture comes from the home server of the first person who reacted, as sets keep their
    // order of insertion. A name that isn't a custom emoji gets no picture address and stands for
    // itself.
    const reactor = world.actors.get([...people][0] ?? "");
    const emoji = name in EMOJIS && reactor ? showEmoji(world.getServer(reactor.home), name) : undefined;
    return {
      name,
      count: people.size,
      me: viewer !== null && people.has(viewer),
      ...(emoji && { url: emoji.url, static_url: emoji.static_url }),
    };
  });
}

/**
 * A boost is a post of its own whose original is rendered inside it at the same depth, so a quote
 * in the boosted post is still shown in full. A quoted post is rendered one level deeper.
 */
export function showStatus(options: ShowOptions, post: Post, depth = 0): Entity {
  const { world, server, viewer } = options;
  const author = world.getActor(post.author);
  const home = world.getServer(author.home);
  const isHome = home === server;
  const boosted = post.boostOf ? world.posts.get(post.boostOf) : undefined;
  // Computed even if the post brings its own html, because its links are needed to find tagged
  // collections.
  const written = writeText(world, home, post.text);
  const parent = post.inReplyTo ? world.posts.get(post.inReplyTo) : undefined;
  // A reply whose parent is deleted or unknown to this server shows as if it had no parent.
  const isParentKnown = parent !== undefined && !parent.isDeleted && server.knows(parent.uri);
  // The author's home counts every reply; other servers count just those they know.
  const replies = world.getReplies(post.uri).filter(({ uri }) => isHome || server.knows(uri));
  // Boosts are found by searching all posts for ones that point here. Far numbers are then added
  // in full at home and by a third elsewhere: 2 boosts here and 10 from afar make 12 at home, but
  // 5 on another server.
  const boosts = [...world.posts.values()].filter((each) => each.boostOf === post.uri && !each.isDeleted);
  const url = boosted ? null : world.getPostUrl(post);
  // Optional groups are spread in, so their keys are absent, not null, when they don't apply:
  // quote fields on older servers, personal fields without a viewer, and `pinned` on posts by
  // others.
  return {
    id: server.learnPost(post),
    uri: post.uri,
    url,
    created_at: toDate(post.createdAtMs),
    edited_at: post.editedAtMs === null ? null : toDate(post.editedAtMs),
    in_reply_to_id: isParentKnown ? server.getId(parent.uri) : null,
    in_reply_to_account_id: isParentKnown ? server.learnActor(world.getActor(parent.author)) : null,
    account: showAccount(world, server, author),
    content: writeQuoteLink(world, post) + (post.html ?? written.html),
    visibility: post.visibility,
    sensitive: post.isSensitive,
    spoiler_text: post.spoilerText,
    media_attachments: post.media.map((media) => showMedia(home, media)),
    mentions: post.mentions.map((uri) => mentionOf(world, server, world.getActor(uri))),
    tags: post.tags.map((name) => ({
      id: name.toLowerCase(),
      name: name.toLowerCase(),
      url: `${server.origin}/tags/${encodeURIComponent(name.toLowerCase())}`,
    })),
    emojis: extractEmojis(home, `${post.text} ${post.spoilerText} ${post.poll?.options.join(" ") ?? ""}`),
    reblogs_count: boosts.length + (isHome ? post.farBoosts : Math.floor(post.farBoosts / 3)),
    favourites_count:
      post.favouritedBy.size + (isHome ? post.farFavourites : Math.floor(post.farFavourites / 3)),
    replies_count: replies.length + (isHome ? post.farReplies : 0),
    application: isHome && post.application ? { name: post.application, website: null } : null,
    language: post.language,
    reblog: boosted ? showStatus(options, boosted, depth) : null,
    card: post.card ? showCard(world, server, post.card) : null,
    poll: post.poll ? showPoll({ poll: post.poll, author: post.author }, viewer) : null,
    ...(server.kind.isOlder
      ? {}
      : {
          quotes_count: listQuotes(world, null, post.uri).length,
          quote: showQuote(options, post, depth),
          tagged_collections: findCollections(world, written.links).map((each) =>
            showCollection(options, each),
          ),
          quote_approval: showQuoteApproval(options, post),
        }),
    ...(viewer
      ? {
          favourited: post.favouritedBy.has(viewer),
          reblogged: boosts.some((each) => each.author === viewer),
          muted: world.mutedThreads.get(viewer)?.has(world.findRoot(post)) ?? false,
          bookmarked: world.bookmarks.get(viewer)?.includes(post.uri) ?? false,
          ...(post.author === viewer ? { pinned: world.pins.get(viewer)?.includes(post.uri) ?? false } : {}),
          filtered: server.kind.isOlder ? [] : findFilters(world, server, viewer, post),
        }
      : {}),
    ...(post.reactions.size > 0 && { emoji_reactions: showReactions(options, post) }),
  };
}

/**
 * Shows one state from a post's edit history. Text, warning, media and poll titles come from the
 * version, while the account is shown as it is now. Poll options carry titles alone, without
 * votes.
 */
export function showVersion({ world, server }: ShowOptions, post: Post, version: Version): Entity {
  const home = world.getServer(world.getActor(post.author).home);
  return {
    content: writeText(world, home, version.text).html,
    spoiler_text: version.spoilerText,
    sensitive: version.isSensitive,
    created_at: toDate(version.createdAtMs),
    account: showAccount(world, server, world.getActor(post.author)),
    media_attachments: version.media.map((media) => showMedia(home, media)),
    emojis: extractEmojis(home, version.text),
    ...(version.pollOptions && { poll: { options: version.pollOptions.map((title) => ({ title })) } }),
  };
}
