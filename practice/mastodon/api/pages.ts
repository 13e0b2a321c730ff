/*
 * Serves people and posts at their public addresses, as ActivityStreams JSON for other servers and
 * as simple pages for browsers. Addresses under /users give JSON whatever is asked for, while
 * those with an @ follow the Accept header. Both kinds look people up through findLocal under this
 * server's own origin, and findLocalPost adds that a post must be visible without a login.
 */
import { Answer } from "../../shared/http.ts";
import { extractEmojis } from "../entities/emojis.ts";
import { writeText } from "../text.ts";
import type { Actor, Post } from "../types.ts";
import { type ApiRoutes, type Ask, notFound } from "./ask.ts";

const CONTEXT = "https://www.w3.org/ns/activitystreams";
/**
 * One pass replaces all four characters, so the ampersands it writes are not escaped a second
 * time.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`);

/**
 * The content type matters here: other servers recognise an activity by it, and plain JSON would
 * not do.
 */
const asActivity = (body: object) =>
  new Answer(200, { "@context": CONTEXT, ...body }, { "content-type": "application/activity+json" });

/**
 * Emojis are looked up on the actor's home server, as the same shortcode can mean another picture
 * elsewhere. The shortcode "wave" is named ":wave:".
 */
function showEmojiTags({ world }: Ask, actor: Actor, text: string) {
  return extractEmojis(world.getServer(actor.home), text).map(({ shortcode, url }) => ({
    id: url,
    type: "Emoji",
    name: `:${shortcode}:`,
    icon: { type: "Image", mediaType: "image/png", url },
  }));
}

function showNote(ask: Ask, post: Post): Answer {
  const { world, server } = ask;
  // Replies that need a login to be seen are left out, so that their addresses don't appear in a
  // public answer.
  const replies = world.getReplies(post.uri).filter((reply) => world.canSee(null, reply));
  // Stored HTML goes before HTML made from the text. Likes add those known here to the distant
  // count: 3 in the set and 10 far ones give 13.
  return asActivity({
    id: post.uri,
    type: post.poll ? "Question" : "Note",
    published: new Date(post.createdAtMs).toISOString(),
    url: world.getPostUrl(post),
    attributedTo: post.author,
    inReplyTo: post.inReplyTo,
    content: post.html ?? writeText(world, server, post.text).html,
    summary: post.spoilerText || null,
    sensitive: post.isSensitive,
    to: [`${CONTEXT}#Public`],
    tag: showEmojiTags(ask, world.getActor(post.author), `${post.text} ${post.spoilerText}`),
    replies: {
      id: `${post.uri}/replies`,
      type: "Collection",
      first: {
        type: "CollectionPage",
        partOf: `${post.uri}/replies`,
        items: replies.map(({ uri }) => uri),
      },
    },
    likes: {
      id: `${post.uri}/likes`,
      type: "Collection",
      totalItems: post.favouritedBy.size + post.farFavourites,
    },
    shares: { id: `${post.uri}/shares`, type: "Collection", totalItems: post.farBoosts },
  });
}

function showActor(ask: Ask, actor: Actor): Answer {
  const { origin } = ask.server;
  // The order counts: an actor that is both bot and group is shown as a "Service".
  return asActivity({
    id: actor.uri,
    type: actor.isBot ? "Service" : actor.isGroup ? "Group" : "Person",
    preferredUsername: actor.username,
    name: actor.displayName,
    summary: actor.note,
    url: ask.world.getProfileUrl(actor),
    icon: { type: "Image", mediaType: "image/jpeg", url: `${origin}/media/${actor.avatar}` },
    image: { type: "Image", mediaType: "image/jpeg", url: `${origin}/media/${actor.header}` },
    tag: showEmojiTags(ask, actor, `${actor.displayName} ${actor.note}`),
  });
}

/**
 * Either type anywhere in the header is enough. Without an Accept header the answer is a page.
 */
const wantsActivity = ({ call }: Ask) => /activity\+json|ld\+json/.test(call.headers.accept ?? "");

function findLocal({ world, server, params }: Ask): Actor {
  const actor = world.actors.get(`${server.origin}/users/${params.name}`);
  if (!actor) throw notFound();
  return actor;
}

function findLocalPost(ask: Ask): Post {
  // The key contains the author's address, so a post's id under another person's name finds
  // nothing. A hidden post gives the same error as a missing one.
  const post = ask.world.posts.get(`${findLocal(ask).uri}/statuses/${ask.params.id}`);
  if (!post || !ask.world.canSee(null, post)) throw notFound();
  return post;
}

/** What a browser sees of a person or a post: enough to know where one has landed. */
const answerPage = (title: string, content: string) => Answer.page(escapeHtml(title), content);

/** People and posts at their own addresses, for other servers and for browsers. */
export const pageRoutes: ApiRoutes = {
  "GET /users/:name": (ask) => showActor(ask, findLocal(ask)),
  "GET /users/:name/statuses/:id": (ask) => showNote(ask, findLocalPost(ask)),
  "GET /@:name": (ask) => {
    const actor = findLocal(ask);
    // answerPage escapes the title but not the content, so the note must already be HTML, as the
    // profile update stores it.
    return wantsActivity(ask) ? showActor(ask, actor) : answerPage(actor.displayName, actor.note);
  },
  "GET /@:name/:id": (ask) => {
    // Found before the format is chosen, so the visibility check holds for JSON and pages alike.
    const post = findLocalPost(ask);
    if (wantsActivity(ask)) return showNote(ask, post);
    const { displayName } = ask.world.getActor(post.author);
    return answerPage(displayName, post.html ?? writeText(ask.world, ask.server, post.text).html);
  },
};
