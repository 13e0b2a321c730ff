import { measurePicture } from "../media.ts";
import { createPost, editPost, type PostDraft } from "../posting.ts";
import type { Actor, Card, Media, Post } from "../types.ts";
import type { World } from "../world.ts";
import { posts, type SeedPost } from "./posts.ts";
import { rarePosts } from "./rarePosts.ts";

const HOUR = 3_600_000;

/** Names of people on other servers get these behind them. */
export function addressPeople(world: World, actors: Map<string, Actor>, author: Actor, text: string): string {
  return text.replace(/(?<![\w/@])@(\w+)(?![\w@])/g, (whole, name: string) => {
    const actor = actors.get(name);
    return actor && actor.home !== author.home ? `${whole}@${world.getServer(actor.home).domain}` : whole;
  });
}

async function createMedia(world: World, post: SeedPost, owner: string): Promise<Media[]> {
  const basis = { focus: { x: 0, y: 0 }, readyAtMs: 0, owner };
  const pictures = (post.pictures ?? []).map(async ([scene, width, height, alt], index): Promise<Media> => {
    const file = `scene-${scene}-${width}x${height}-${post.by}${post.hours}${index}.jpg`;
    const { blurhash } = await measurePicture(file);
    return {
      ...basis,
      id: world.createId(),
      type: "image",
      file,
      preview: file,
      width,
      height,
      description: alt,
      blurhash,
    };
  });
  const moving = (type: "video" | "gifv", description: string): Media => ({
    ...basis,
    id: world.createId(),
    type,
    file: "film-climb.mp4",
    preview: "scene-hills-640x360-film.jpg",
    width: 640,
    height: 360,
    description,
    blurhash: "UeKUpFxuo~R%0nW;WCnhF6RjaJt757oJodS$",
    durationSeconds: 6,
  });
  const far = post.far && {
    ...moving("video", post.far[1]),
    type: "unknown" as const,
    file: post.far[0],
    preview: "",
    blurhash: null,
  };
  return [
    ...(await Promise.all(pictures)),
    ...(far ? [far] : []),
    ...(post.film ? [moving("video", post.film)] : []),
    ...(post.gif ? [moving("gifv", post.gif)] : []),
    ...(post.sound
      ? [
          {
            ...moving("video", post.sound),
            type: "audio" as const,
            file: "bell-radio.wav",
            preview: "",
            blurhash: null,
          },
        ]
      : []),
  ];
}

function createCard({ link, hours }: SeedPost, actors: Map<string, Actor>): Card | null {
  if (!link) return null;
  const { host, origin } = new URL(link.url);
  const author = link.author ? actors.get(link.author) : undefined;
  return {
    url: link.url,
    title: link.title,
    description: link.description,
    type: link.video ? "video" : "link",
    authorName: author?.displayName ?? "",
    authorUrl: "",
    ...(author && { author: author.uri }),
    providerName: host,
    providerUrl: origin,
    html: link.video ? `<iframe width="640" height="360" src="${link.url}"></iframe>` : "",
    width: link.scene ? 1200 : 0,
    height: link.scene ? 630 : 0,
    image: link.scene ? `scene-${link.scene}-1200x630-${Math.round(hours)}.jpg` : null,
    imageDescription: "",
    embedUrl: "",
    publishedAt: null,
    language: "en",
  };
}

export async function createPosts(
  world: World,
  actors: Map<string, Actor>,
  nowMs: number,
): Promise<Map<string, Post>> {
  const named = new Map<string, Post>();
  const find = (id?: string) => (id ? (named.get(id)?.uri ?? null) : null);
  const all = [...posts, ...rarePosts];
  const media = await Promise.all(
    all.map((post) => createMedia(world, post, actors.get(post.by)?.uri ?? "")),
  );
  for (const [index, post] of all.entries()) {
    const author = actors.get(post.by);
    if (!author) continue;
    const address = (text: string) => addressPeople(world, actors, author, text);
    const draft: PostDraft = {
      author: author.uri,
      text: address(post.text),
      ...(post.html !== undefined && { html: post.html }),
      spoilerText: post.warning ?? "",
      media: media[index] ?? [],
      ...(post.poll && {
        poll: {
          options: post.poll.options,
          expiresInSeconds: post.poll.hours * 3600,
          isMultiple: post.poll.isMultiple ?? false,
          hidesTotals: post.poll.hidesTotals ?? false,
          farVotes: post.poll.votes,
        },
      }),
      card: createCard(post, actors),
      visibility: post.visibility ?? "public",
      isSensitive: post.isSensitive ?? false,
      language: post.language ?? "en",
      inReplyTo: find(post.answers),
      quoteOf: find(post.quotes),
      ...(post.quoteState && { quoteState: post.quoteState }),
      boostOf: find(post.boosts),
      createdAtMs: nowMs - post.hours * HOUR,
      farFavourites: post.favourites ?? 0,
      farBoosts: post.boostsFar ?? 0,
      isQuiet: true,
    };
    const made = createPost(world, { ...draft, text: address(post.edits?.[0] ?? post.text) });
    for (const [step, text] of [
      ...(post.edits ?? []).slice(1),
      ...(post.edits ? [post.text] : []),
    ].entries()) {
      editPost(world, made, { ...draft, text, createdAtMs: made.createdAtMs + (step + 1) * 10 * 60_000 });
    }
    if (post.id) named.set(post.id, made);
    if (post.isPinned) world.pins.set(author.uri, [made.uri]);
  }
  return named;
}
