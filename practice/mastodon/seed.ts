import { createCollection } from "./api/collections.ts";
import { getLists } from "./api/lists.ts";
import { ALL_SCOPES, getLogins } from "./api/oauth.ts";
import { getFollowedTags } from "./api/timelines.ts";
import { getFilters } from "./entities/filters.ts";
import { measurePicture } from "./media.ts";
import { createPost, editPost, type PostDraft } from "./posting.ts";
import { createNews } from "./seed/news.ts";
import { NIGHT, READERS } from "./seed/nightThread.ts";
import { listPeople, SIGN_INS } from "./seed/people.ts";
import { posts, type SeedPost } from "./seed/posts.ts";
import { SMALL_TALK } from "./seed/smallTalk.ts";
import type { Line } from "./seed/talk.ts";
import { writeText } from "./text.ts";
import type { Actor, Card, Media, Post } from "./types.ts";
import type { World } from "./world.ts";

const HOUR = 3_600_000;

export interface PracticeAccount {
  name: string;
  displayName: string;
  server: string;
  email: string;
  password: string;
  accessToken: string;
}

function createPeople(world: World, nowMs: number): Map<string, Actor> {
  const actors = new Map<string, Actor>();
  const people = listPeople();
  for (const person of people) {
    const server = world.getServer(person.server);
    const actor: Actor = {
      uri: `${server.origin}/users/${person.name}`,
      home: person.server,
      username: person.name,
      displayName: person.displayName,
      note: "",
      fields: [],
      avatar: `face-${person.name}.jpg`,
      header: `scene-${["sea", "hills", "night", "town"][person.name.length % 4]}-1200x400-${person.name}.jpg`,
      isBot: person.kind === "bot",
      isGroup: person.kind === "group",
      isLocked: person.kind === "locked",
      isDiscoverable: true,
      isIndexable: true,
      isNoIndex: false,
      hidesFollows: person.name === "brook",
      isMemorial: person.isMemorial ?? false,
      isLimited: person.isLimited ?? false,
      sendsEmails: person.sendsEmails ?? false,
      reviewsQuotes: person.reviewsQuotes ?? false,
      avatarDescription: "",
      headerDescription: "",
      createdAtMs: nowMs - (person.daysOld ?? 400) * 24 * HOUR,
      password: `${person.name}-harbour`,
      email: `${person.name}@${person.server}.example`,
      farFollowers: person.farFollowers ?? 0,
      roles: person.role ? [{ id: "3", name: person.role, color: "#0a6650" }] : [],
      attributionDomains: [],
      defaults: {
        visibility: "public",
        sensitive: false,
        language: "en",
        quotePolicy: person.name === "hal" ? "nobody" : "public",
      },
      featuredTags:
        person.name === "oda"
          ? [
              { name: "archives", id: "1" },
              { name: "harbour", id: "2" },
            ]
          : [],
    };
    world.actors.set(actor.uri, actor);
    actors.set(person.name, actor);
    server.learnActor(actor);
  }
  for (const person of people) {
    const actor = actors.get(person.name);
    if (!actor) continue;
    const server = world.getServer(actor.home);
    actor.note = writeText(world, server, person.note).html;
    actor.fields = (person.fields ?? []).map(([name, value, isVerified]) => ({
      name,
      value: writeText(world, server, value).html.replace(/^<p>|<\/p>$/g, ""),
      ...(isVerified && { verifiedAt: new Date(nowMs - 300 * 24 * HOUR).toISOString() }),
    }));
    for (const name of person.follows.split(" ").filter(Boolean)) {
      const followed = actors.get(name);
      if (!followed) continue;
      world.changeRelation(actor.uri, followed.uri, { following: true });
      server.learnActor(followed);
      world.getServer(followed.home).learnActor(actor);
    }
  }
  return actors;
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
  return [
    ...(await Promise.all(pictures)),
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

async function createPosts(
  world: World,
  actors: Map<string, Actor>,
  nowMs: number,
): Promise<Map<string, Post>> {
  const named = new Map<string, Post>();
  const find = (id?: string) => (id ? (named.get(id)?.uri ?? null) : null);
  const media = await Promise.all(
    posts.map((post) => createMedia(world, post, actors.get(post.by)?.uri ?? "")),
  );
  for (const [index, post] of posts.entries()) {
    const author = actors.get(post.by);
    if (!author) continue;
    const draft: PostDraft = {
      author: author.uri,
      text: post.text,
      spoilerText: post.warning ?? "",
      media: media[index] ?? [],
      ...(post.poll && {
        poll: {
          options: post.poll.options,
          expiresInSeconds: post.poll.hours * 3600,
          isMultiple: post.poll.isMultiple ?? false,
          hidesTotals: false,
          farVotes: post.poll.votes,
        },
      }),
      card: createCard(post, actors),
      visibility: post.visibility ?? "public",
      isSensitive: post.isSensitive ?? false,
      language: post.language ?? "en",
      inReplyTo: find(post.answers),
      quoteOf: find(post.quotes),
      boostOf: find(post.boosts),
      createdAtMs: nowMs - post.hours * HOUR,
      farFavourites: post.favourites ?? 0,
      farBoosts: post.boostsFar ?? 0,
      isQuiet: true,
    };
    const made = createPost(world, { ...draft, text: post.edits?.[0] ?? post.text });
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

/** Writes a talk down, post by post; `getTime` gives the age in hours of the line at a place. */
function createTalk(
  world: World,
  lines: readonly Line[],
  root: Post | undefined,
  choose: (line: Line, place: number, answered: Post | undefined) => Actor | undefined,
  getTimeMs: (place: number) => number,
): void {
  const branch: (Post | undefined)[] = [root];
  for (const [place, line] of lines.entries()) {
    const answered = branch[line.depth];
    const author = choose(line, place, answered);
    if (!author) throw new Error(`Nobody says "${line.text}"`);
    const other = answered && answered.author !== author.uri ? world.getActor(answered.author) : undefined;
    const domain = other && other.home !== author.home ? `@${world.getServer(other.home).domain}` : "";
    const post = createPost(world, {
      author: author.uri,
      text: other ? `@${other.username}${domain} ${line.text}` : line.text,
      language: guessLanguage(line.text),
      inReplyTo: answered?.uri ?? null,
      createdAtMs: getTimeMs(place),
      farFavourites: (place * 31) % (line.depth > 0 ? 9 : 60),
      farBoosts: line.depth > 0 ? 0 : (place * 17) % 14,
      isQuiet: true,
    });
    branch[line.depth + 1] = post;
    branch.length = line.depth + 2;
  }
}

const guessLanguage = (text: string): string => {
  if (/[\p{Script=Hiragana}\p{Script=Han}]/u.test(text)) return "ja";
  if (/ß|\b(der|und|ich|sein|heute)\b/i.test(text)) return "de";
  if (/[łśż]|\b(kawa|deszcz|kalosze)\b/i.test(text)) return "pl";
  return /\b(farol|faroles|esquina)\b/i.test(text) ? "es" : "en";
};

/** Readers ask, amara answers, and others join in. */
function createNightThread(world: World, actors: Map<string, Actor>, root: Post): void {
  const readers = READERS.flatMap(([name]) => actors.get(name) ?? []);
  const amara = world.getActor(root.author);
  createTalk(
    world,
    NIGHT,
    root,
    ({ by }, place, answered) => {
      if (by) return actors.get(by);
      const isAskedByOthers = answered !== undefined && answered.author !== amara.uri;
      return isAskedByOthers ? amara : readers[(place * 5) % readers.length];
    },
    (place) => root.createdAtMs + (place + 1) * 4 * 60_000,
  );
}

/** People sleep between one and six, more or less. */
function createSmallTalk(world: World, actors: Map<string, Actor>, nowMs: number): void {
  const longest = 238;
  createTalk(
    world,
    SMALL_TALK,
    undefined,
    ({ by = "" }) => actors.get(by),
    (place) =>
      nowMs - (longest - (place / SMALL_TALK.length) * (longest - 0.7) + ((place * 7) % 5) / 9) * HOUR,
  );
}

/** Fills the three servers, and gives the people who can sign in. */
export async function seedWorld(
  world: World,
): Promise<{ accounts: PracticeAccount[]; posts: Map<string, Post> }> {
  const nowMs = Date.now();
  const actors = createPeople(world, nowMs);
  createSmallTalk(world, actors, nowMs);
  const named = await createPosts(world, actors, nowMs);
  const night = named.get("night");
  if (night) createNightThread(world, actors, night);
  createNews({ world, actors, posts: named, nowMs });

  const oda = actors.get("oda");
  const uri = (name: string) => actors.get(name)?.uri ?? "";
  if (oda) {
    getFollowedTags(world, oda.uri).push("harbour", "weather");
    getLists(world).push(
      {
        id: world.createId(),
        owner: oda.uri,
        title: "Harbour",
        repliesPolicy: "list",
        isExclusive: false,
        members: ["ilse", "nadia", "ferrytimes", "tidewatch"].map(uri),
      },
      {
        id: world.createId(),
        owner: oda.uri,
        title: "People who bake",
        repliesPolicy: "followed",
        isExclusive: true,
        members: ["jonas"].map(uri),
      },
    );
    getFilters(world).push({
      id: world.createId(),
      owner: oda.uri,
      title: "Series endings",
      context: ["home", "public", "thread"],
      expiresAtMs: null,
      action: "warn",
      keywords: [{ id: world.createId(), keyword: "last episode", isWhole: false }],
      statuses: [],
    });
    const collection = createCollection(
      world,
      oda.uri,
      "People who know the tide",
      ["ilse", "nadia", "tidewatch", "greta"].map(uri),
    );
    collection.description = "Harbours, steps, gulls, and the weather between them.";
    world.bookmarks.set(
      oda.uri,
      ["rye", "lamps"].flatMap((id) => named.get(id)?.uri ?? []),
    );
  }

  const accounts = SIGN_INS.flatMap((name) => {
    const actor = actors.get(name);
    if (!actor) return [];
    const server = world.getServer(actor.home);
    const accessToken = `practice-token-of-${name}`;
    getLogins(world).tokens.set(accessToken, { actor: actor.uri, server: actor.home, scopes: ALL_SCOPES });
    const { displayName, email, password } = actor;
    return { name, displayName, server: server.domain, email, password, accessToken };
  });
  return { accounts, posts: named };
}
