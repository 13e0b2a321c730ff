/*
 * Answers the routes for writing, editing, deleting and showing posts, and for what people do with
 * them: favourites, bookmarks, boosts, pins, thread mutes, quotes and poll votes. A new post
 * passes from postStatus through once, which catches repeated requests, to readDraft, which checks
 * the input and builds the draft; that draft is then created at once or scheduled. Edits use the
 * same readDraft, so they obey the same limits. Most of the state lives in the shared world, which
 * the handlers change in place, while the answers are rendered for the asking viewer. Differences
 * between server kinds are read from `server.kind`.
 */
import { showAccount } from "../entities/account.ts";
import { showPoll, showStatus, showVersion } from "../entities/status.ts";
import { createPost, deletePost, editPost, type PostDraft } from "../posting.ts";
import { getQuoteStanding, listQuotes } from "../quotes.ts";
import { translate } from "../translations.ts";
import type { Actor, Post, Visibility } from "../types.ts";
import type { World } from "../world.ts";
import { ApiError, type ApiRoutes, type Ask, answerPage, findPost, notFound, requireViewer } from "./ask.ts";
import { isQuotePolicy, isVisibility } from "./profile.ts";
import { readTime, schedulePost } from "./scheduled.ts";

/** What a request with a key has made */
type Made = { post: Post } | { scheduled: unknown };

/**
 * Per world, maps viewer and key to what the request made and when. The weak map lets a discarded
 * world take its keys with it.
 */
const sentOf = new WeakMap<World, Map<string, Made & { atMs: number }>>();

const show = (ask: Ask, post: Post) => showStatus(ask, post);

const isOpen = (visibility: Visibility) => visibility === "public" || visibility === "unlisted";

/**
 * A missing value falls back to the account's default, whereas an unknown one is refused rather
 * than replaced.
 */
function readVisibility(wanted: string | undefined, { defaults }: Actor): Visibility {
  if (wanted === undefined) return defaults.visibility;
  if (!isVisibility(wanted))
    throw new ApiError(422, "Validation failed: Visibility is not included in the list");
  return wanted;
}

/**
 * Turns the request into a checked draft or throws. Counts and limits are tested before the
 * replied-to and quoted posts are looked up, so a request with several mistakes reports the length
 * or media error first.
 */
function readDraft({ input, world, server }: Ask, author: string): PostDraft {
  const poll = input.record("poll");
  const options = poll && Array.isArray(poll.options) ? poll.options.map(String) : [];
  const media = input.list("media_ids").map((id) => {
    const found = world.media.get(id);
    // Media uploaded by another account gets the same answer as media that does not exist.
    if (!found || found.owner !== author) throw new ApiError(422, "Validation failed: Media not found");
    return found;
  });
  // This changes the stored media object, the same one collected in `media` above, so the draft
  // carries the new description. An empty description is stored as null.
  for (const attributes of input.records("media_attributes")) {
    const found = world.media.get(String(attributes.id));
    if (found && typeof attributes.description === "string")
      found.description = attributes.description || null;
  }
  const text = input.text("status") ?? "";
  const spoilerText = input.text("spoiler_text") ?? "";
  const { kind } = server;
  const length = [
    ...text.replace(/https?:\/\/\S+/g, "x".repeat(23)).replace(/@([\w.-]+)@[\w.:-]+/g, "@$1"),
    ...spoilerText,
  ].length;
  if (length > kind.maxCharacters) {
    throw new ApiError(422, `Validation failed: Text character limit of ${kind.maxCharacters} exceeded`);
  }
  // Media or poll options can stand in for text; a spoiler text alone cannot.
  if (!text && media.length === 0 && options.length === 0)
    throw new ApiError(422, "Validation failed: Text can't be blank");
  const isBoth = media.length > 0 && options.length > 0 && !kind.takesMediaWithPolls;
  if (media.length > kind.maxMedia || isBoth)
    throw new ApiError(422, `Cannot attach more than ${kind.maxMedia} files`);
  if (options.length > kind.maxPollOptions)
    throw new ApiError(422, "Validation failed: Poll options too many");
  // Without a given time a poll runs for one day. The negated comparison below also refuses values
  // that are not numbers, since NaN >= 300 is false.
  const expiresInSeconds = Number(poll?.expires_in ?? 86_400);
  // No options means no poll and is fine; exactly one is an error.
  if (options.length === 1) throw new ApiError(422, "Validation failed: Poll options must have at least 2");
  if (options.length > 0 && !(expiresInSeconds >= 300)) {
    throw new ApiError(422, "Validation failed: Poll expires at is too soon");
  }
  // On a server that drops polls the options are still checked above, then left out of the draft
  // without an error.
  const hasPoll = options.length > 0 && !kind.dropsPolls;
  const visibility = readVisibility(input.text("visibility"), world.getActor(author));
  const replyId = input.text("in_reply_to_id");
  const quoteId = input.text("quoted_status_id") ?? input.text("quote_id");
  // Ids belong to this server, so they are turned into the post's URI before the lookup. A deleted
  // post counts as missing, and `aim` only fills in the message.
  const find = (id: string, aim: string) => {
    const uri = server.getPostUri(id);
    const post = uri ? world.posts.get(uri) : undefined;
    if (!post || post.isDeleted) {
      throw new ApiError(404, `The post you are trying to ${aim} does not appear to exist.`);
    }
    return post;
  };
  const quoted = quoteId ? find(quoteId, "quote") : undefined;
  if (quoted && getQuoteStanding(world, author, quoted) === "denied") {
    throw new ApiError(422, "Validation failed: You are not allowed to quote this post");
  }
  const policy = input.text("quote_approval_policy");
  // Quoting a private post narrows a public or unlisted draft to private, while a direct one stays
  // direct. The quote policy goes by the visibility that was asked for: private and direct posts
  // let nobody quote them, and otherwise a valid requested policy wins over the account's default.
  return {
    author,
    text,
    spoilerText,
    media,
    ...(hasPoll && {
      poll: {
        options,
        expiresInSeconds,
        isMultiple: poll?.multiple === true || poll?.multiple === "true",
        hidesTotals: poll?.hide_totals === true || poll?.hide_totals === "true",
      },
    }),
    visibility: quoted?.visibility === "private" && isOpen(visibility) ? "private" : visibility,
    isSensitive: input.flag("sensitive") ?? false,
    language: input.text("language") ?? null,
    inReplyTo: replyId ? find(replyId, "reply to").uri : null,
    quoteOf: quoted?.uri ?? null,
    quotePolicy: !isOpen(visibility)
      ? "nobody"
      : isQuotePolicy(policy)
        ? policy
        : world.getActor(author).defaults.quotePolicy,
  };
}

const KEY_LIFE_MS = 3_600_000;

/**
 * A key that comes twice within an hour gives the post of the first time. Servers look for it among those that are out only.
 */
function once(ask: Ask, make: () => Made): Made {
  // Without a key or a viewer, or on a server that ignores keys, each request simply makes its
  // post.
  const key = ask.call.headers["idempotency-key"];
  const { knownKeys } = ask.server.kind;
  if (!key || !ask.viewer || knownKeys === "makes another post") return make();
  const sent = sentOf.get(ask.world) ?? new Map();
  sentOf.set(ask.world, sent);
  // The viewer is part of the name, so two people who use the same key do not get each other's
  // posts.
  const name = `${ask.viewer} ${key}`;
  const earlier = sent.get(name);
  // An entry older than an hour is ignored here and overwritten below. One made at 12:00 still
  // answers at 12:59, but not at 13:00.
  if (earlier && Date.now() - earlier.atMs < KEY_LIFE_MS) {
    if (knownKeys === "breaks the server")
      throw new ApiError(500, "NoMethodError: undefined method 'id' for nil");
    // A repeat finds only a post that is out: a scheduled one, or one deleted since, gives a 404
    // instead of a second post.
    if ("scheduled" in earlier || earlier.post.isDeleted) throw notFound();
    return earlier;
  }
  // The key is stored only after `make` succeeds, so a request that failed validation can be
  // corrected and sent again with the same key.
  const made = make();
  sent.set(name, { ...made, atMs: Date.now() });
  return made;
}

const postStatus = (ask: Ask) => {
  const author = requireViewer(ask).uri;
  // The draft is read inside the callback, so a repeated key is answered without validating the
  // input again.
  const made = once(ask, () => {
    const draft = readDraft(ask, author);
    const { canSchedule, datesPostsAhead } = ask.server.kind;
    // Where the server cannot schedule, the date is ignored and the post goes out at once.
    const isForLater = ask.input.text("scheduled_at") && canSchedule;
    if (!isForLater) return { post: createPost(ask.world, draft) };
    if (!datesPostsAhead) return { scheduled: schedulePost(ask, draft) };
    // This kind of server creates the post now with a creation time in the future, instead of
    // putting it on the scheduled list.
    return { post: createPost(ask.world, { ...draft, createdAtMs: readTime(ask), isQuiet: true }) };
  });
  return "post" in made ? show(ask, made.post) : made.scheduled;
};

function setFlag(ask: Ask, listName: "bookmarks" | "favourites", isOn: boolean) {
  const viewer = requireViewer(ask).uri;
  const post = findPost(ask, ask.params.id);
  const lists = ask.world[listName];
  // The post is taken out first and put back in front when switched on. That prevents duplicates,
  // and setting the flag again moves the post to the top.
  const rest = (lists.get(viewer) ?? []).filter((uri) => uri !== post.uri);
  // This has to run before the viewer is added to `favouritedBy` below, since that set tells a
  // first favourite from a repeated one. Bookmarks notify nobody.
  if (listName === "favourites" && isOn && !post.favouritedBy.has(viewer)) {
    ask.world.notify(post.author, viewer, "favourite", post);
  }
  lists.set(viewer, isOn ? [post.uri, ...rest] : rest);
  if (listName === "favourites") {
    if (isOn) post.favouritedBy.add(viewer);
    else post.favouritedBy.delete(viewer);
  }
  return show(ask, post);
}

function boost(ask: Ask) {
  const { world } = ask;
  const viewer = requireViewer(ask).uri;
  const target = findPost(ask, ask.params.id);
  // Boosting a boost goes to the post behind it, so boosts do not stack. If that post cannot be
  // found, the target itself is used.
  const post = (target.boostOf && world.posts.get(target.boostOf)) || target;
  // Direct posts cannot be boosted by anybody, private ones by their author alone.
  if (post.visibility === "direct" || (post.visibility === "private" && post.author !== viewer))
    throw notFound();
  // A second boost returns the existing one; a deleted boost does not count, so boosting again
  // after unboosting makes a new post.
  const earlier = [...world.posts.values()].find(
    (each) => each.boostOf === post.uri && each.author === viewer && !each.isDeleted,
  );
  // Falls back to public and not to the account's default visibility.
  const visibility = readVisibility(ask.input.text("visibility") ?? "public", world.getActor(viewer));
  return show(ask, earlier ?? createPost(world, { author: viewer, text: "", boostOf: post.uri, visibility }));
}

function unboost(ask: Ask) {
  const viewer = requireViewer(ask).uri;
  const post = findPost(ask, ask.params.id);
  for (const each of ask.world.posts.values()) {
    if (each.boostOf === post.uri && each.author === viewer && !each.isDeleted) deletePost(ask.world, each);
  }
  return show(ask, post);
}

function pin(ask: Ask, isOn: boolean) {
  const viewer = requireViewer(ask).uri;
  const post = findPost(ask, ask.params.id);
  if (post.author !== viewer)
    throw new ApiError(422, "Validation failed: Someone else's post cannot be pinned");
  // Leaving out this post before counting means that pinning one of five pinned posts again
  // passes, as `rest` then holds 4. A sixth post finds 5 and is refused.
  const rest = (ask.world.pins.get(viewer) ?? []).filter((uri) => uri !== post.uri);
  if (isOn && rest.length >= 5)
    throw new ApiError(422, "Validation failed: You have already pinned the maximum number of posts");
  ask.world.pins.set(viewer, isOn ? [post.uri, ...rest] : rest);
  return show(ask, post);
}

/**
 * The mute is stored under the root of the thread, so muting any reply mutes the whole
 * conversation, and unmuting works from a different reply in it.
 */
function muteThread(ask: Ask, isOn: boolean) {
  const viewer = requireViewer(ask).uri;
  const post = findPost(ask, ask.params.id);
  const muted = ask.world.mutedThreads.get(viewer) ?? new Set<string>();
  if (isOn) muted.add(ask.world.findRoot(post));
  else muted.delete(ask.world.findRoot(post));
  ask.world.mutedThreads.set(viewer, muted);
  return show(ask, post);
}

/**
 * Gives the posts above and below one post. Posts the viewer does not want are left out without
 * cutting the thread off at that point.
 */
function showContext(ask: Ask) {
  const { world, server, viewer } = ask;
  const post = findPost(ask, ask.params.id);
  const ancestors: Post[] = [];
  // Climbs from parent to parent and puts each in front, so the oldest comes first. A parent this
  // server does not know ends the climb, whereas an unwanted one is only skipped.
  for (let parent = post.inReplyTo; parent && ancestors.length < 4096; ) {
    const found = world.posts.get(parent);
    if (!found || !server.knows(parent)) break;
    if (world.isWanted(viewer, found)) ancestors.unshift(found);
    parent = found.inReplyTo;
  }
  const descendants: Post[] = [];
  // Goes depth first: each reply is followed by its own replies before its next sibling, with
  // siblings from oldest to newest. It descends below hidden replies too, so their visible answers
  // still appear.
  const walk = (uri: string) => {
    const replies = world.getReplies(uri).sort((a, b) => a.createdAtMs - b.createdAtMs);
    for (const reply of replies) {
      if (server.knows(reply.uri) && world.isWanted(viewer, reply)) descendants.push(reply);
      walk(reply.uri);
    }
  };
  walk(post.uri);
  // Signed-out viewers get the first 60 descendants in that walking order; the whole tree is
  // walked either way.
  const longest = viewer ? 4096 : 60;
  return {
    ancestors: ancestors.map((each) => show(ask, each)),
    descendants: descendants.slice(0, longest).map((each) => show(ask, each)),
  };
}

/**
 * Takes the URIs in the order they should appear. Callers reverse their lists first, so that those
 * added last lead the page.
 */
function listPeople(ask: Ask, uris: string[]) {
  const { world, server } = ask;
  return answerPage(
    ask,
    uris.map((uri) => world.getActor(uri)),
    {
      getId: (actor) => server.learnActor(actor),
      show: (actor) => showAccount(world, server, actor),
      limit: 40,
      longest: 80,
      byPlace: true,
    },
  );
}

function vote(ask: Ask) {
  const viewer = requireViewer(ask).uri;
  const post = [...ask.world.posts.values()].find(({ poll }) => poll?.id === ask.params.id);
  // A poll the viewer may not see looks the same as one that does not exist.
  if (!post?.poll || !ask.world.canSee(viewer, post)) throw notFound();
  const { poll, author } = post;
  if (author === viewer) {
    throw new ApiError(422, "Validation failed: You cannot vote in your own polls");
  }
  if (poll.expiresAtMs !== null && poll.expiresAtMs < Date.now()) {
    throw new ApiError(422, "Validation failed: The poll has already ended");
  }
  if (poll.votes.has(viewer))
    throw new ApiError(422, "Validation failed: You have already voted on this poll");
  const choices = ask.input.list("choices").map(Number);
  // Choices are positions in the options: with two options 0 and 1 are valid, while 2 or a word
  // (NaN) gives a 404. An empty choice list does too.
  if (choices.some((choice) => !(choice in poll.options)) || choices.length === 0) throw notFound();
  // On a single-choice poll extra choices are dropped without an error, so [1, 0] counts as a vote
  // for 1.
  poll.votes.set(viewer, poll.isMultiple ? choices : choices.slice(0, 1));
  return showPoll({ poll, author }, viewer);
}

/**
 * Tells whether an edit would alter anything. A draft without a language counts as keeping the
 * present one. Media are compared by their ids in order, so swapping two pictures is a change.
 */
const changesPost = (post: Post, { text, spoilerText, isSensitive, language, media = [], poll }: PostDraft) =>
  post.text !== text ||
  post.spoilerText !== spoilerText ||
  post.isSensitive !== isSensitive ||
  post.language !== (language ?? post.language) ||
  post.media.map(({ id }) => id).join() !== media.map(({ id }) => id).join() ||
  post.poll?.options.join("\n") !== poll?.options.join("\n");

export const statusRoutes: ApiRoutes = {
  "POST /api/v1/statuses": postStatus,
  "GET /api/v1/statuses": (ask) =>
    ask.input.list("id").flatMap((id) => {
      // Ids that are unknown or not visible are left out of the list instead of failing the whole
      // request.
      const uri = ask.server.getPostUri(id);
      const post = uri ? ask.world.posts.get(uri) : undefined;
      return post && ask.world.canSee(ask.viewer, post) ? [show(ask, post)] : [];
    }),
  "GET /api/v1/statuses/:id": (ask) => show(ask, findPost(ask, ask.params.id)),
  "PUT /api/v1/statuses/:id": (ask) => {
    const author = requireViewer(ask).uri;
    const post = findPost(ask, ask.params.id);
    if (post.author !== author) throw notFound();
    const draft = readDraft(ask, author);
    // Only some server kinds refuse an edit that changes nothing; on the others it goes through to
    // editPost.
    if (ask.server.kind.refusesSameEdits && !changesPost(post, draft))
      throw new ApiError(422, "Unprocessable Entity: the post would stay as it is");
    editPost(ask.world, post, draft);
    return show(ask, post);
  },
  "DELETE /api/v1/statuses/:id": (ask) => {
    const author = requireViewer(ask).uri;
    const post = findPost(ask, ask.params.id);
    if (post.author !== author) throw notFound();
    // Rendered before the deletion, so the answer shows the post as it was. The raw text goes with
    // it, which lets a client offer it for rewriting.
    const shown = show(ask, post);
    deletePost(ask.world, post);
    return { ...shown, text: post.text };
  },
  "GET /api/v1/statuses/:id/context": showContext,
  "GET /api/v1/statuses/:id/history": (ask) => {
    const post = findPost(ask, ask.params.id);
    // The history holds the earlier versions, so the current state is added last in the same
    // shape. Its time is that of the last edit, or of creation if the post was never edited.
    const newest = {
      text: post.text,
      spoilerText: post.spoilerText,
      isSensitive: post.isSensitive,
      media: post.media,
      pollOptions: post.poll?.options ?? null,
      createdAtMs: post.editedAtMs ?? post.createdAtMs,
    };
    return [...post.history, newest].map((version) => showVersion(ask, post, version));
  },
  "GET /api/v1/statuses/:id/source": (ask) => {
    const post = findPost(ask, ask.params.id);
    return { id: ask.params.id, text: post.text, spoiler_text: post.spoilerText };
  },
  "GET /api/v1/statuses/:id/favourited_by": (ask) =>
    listPeople(ask, [...findPost(ask, ask.params.id).favouritedBy].reverse()),
  "GET /api/v1/statuses/:id/reblogged_by": (ask) => {
    const post = findPost(ask, ask.params.id);
    // Boosts are posts of their own that point to this one, so the people are found by scanning
    // for them and taking their authors.
    const boosts = [...ask.world.posts.values()].filter(
      (each) => each.boostOf === post.uri && !each.isDeleted,
    );
    return listPeople(ask, boosts.map(({ author }) => author).reverse());
  },
  "POST /api/v1/statuses/:id/favourite": (ask) => setFlag(ask, "favourites", true),
  "POST /api/v1/statuses/:id/unfavourite": (ask) => setFlag(ask, "favourites", false),
  "POST /api/v1/statuses/:id/bookmark": (ask) => setFlag(ask, "bookmarks", true),
  "POST /api/v1/statuses/:id/unbookmark": (ask) => setFlag(ask, "bookmarks", false),
  "POST /api/v1/statuses/:id/reblog": boost,
  "POST /api/v1/statuses/:id/unreblog": unboost,
  "POST /api/v1/statuses/:id/pin": (ask) => pin(ask, true),
  "POST /api/v1/statuses/:id/unpin": (ask) => pin(ask, false),
  "POST /api/v1/statuses/:id/mute": (ask) => muteThread(ask, true),
  "POST /api/v1/statuses/:id/unmute": (ask) => muteThread(ask, false),
  "POST /api/v1/statuses/:id/translate": (ask) => {
    const post = findPost(ask, ask.params.id);
    const target = ask.input.text("lang") ?? "en";
    const { text, language } = translate(post.text, target, post.language ?? "auto");
    return {
      content: `<p>${text}</p>`,
      spoiler_text: post.spoilerText,
      language: target,
      detected_source_language: language,
      provider: "Practice",
      media_attachments: [],
      poll: null,
    };
  },
  "GET /api/v1/statuses/:id/quotes": (ask) => {
    const post = findPost(ask, ask.params.id);
    const quotes = listQuotes(ask.world, ask.viewer, post.uri);
    return answerPage(ask, quotes.reverse(), {
      getId: (each) => ask.server.learnPost(each),
      show: (each) => show(ask, each),
    });
  },
  "POST /api/v1/statuses/:id/quotes/:quote/revoke": (ask) => {
    const post = findPost(ask, ask.params.id);
    const quote = findPost(ask, ask.params.quote);
    // The viewer has to own the quoted post, and the other post must really quote it; otherwise an
    // author could revoke unrelated posts.
    if (post.author !== requireViewer(ask).uri || quote.quoteOf !== post.uri) throw notFound();
    quote.quoteState = "revoked";
    return show(ask, quote);
  },
  "PUT /api/v1/statuses/:id/interaction_policy": (ask) => {
    const post = findPost(ask, ask.params.id);
    if (post.author !== requireViewer(ask).uri) throw notFound();
    const policy = ask.input.text("quote_approval_policy");
    // Unlike in readDraft, a missing or unknown policy is an error here and not replaced by the
    // default.
    if (!isQuotePolicy(policy))
      throw new ApiError(422, "Validation failed: Quote approval policy is invalid");
    post.quotePolicy = policy;
    return show(ask, post);
  },
  "GET /api/v1/polls/:id": (ask) => {
    const post = [...ask.world.posts.values()].find(({ poll }) => poll?.id === ask.params.id);
    if (!post?.poll || !ask.world.canSee(ask.viewer, post)) throw notFound();
    return showPoll({ poll: post.poll, author: post.author }, ask.viewer);
  },
  "POST /api/v1/polls/:id/votes": vote,
};
