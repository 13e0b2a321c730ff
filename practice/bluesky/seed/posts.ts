import type { BlobRef } from "@atproto/api";
import { drawScene } from "../../shared/pictures.ts";
import { createRandom } from "../../shared/random.ts";
import { readSampleVideo } from "../../shared/sampleVideo.ts";
import { createLongConversation } from "./conversation.ts";
import { days } from "./days.ts";
import { presentPeople } from "./people.ts";
import { threads } from "./threads.ts";
import type { Picture, SeedPost } from "./types.ts";
import type { RecordRef, Seeder, Writer } from "./writer.ts";

const FEW_LIKES = 4;
const DRAWING_WIDTH = 1000;

export interface WrittenPost {
  seed: SeedPost;
  minutesAgo: number;
  ref: RecordRef;
  recordKey: string;
}

interface Place {
  seed: SeedPost;
  minutesAgo: number;
  parent?: Place;
  root?: Place;
  written?: WrittenPost;
}

/** Answers come some minutes after what they answer, and never later than now. */
function placeReplies(place: Place, random: () => number): Place[] {
  const { replies } = place.seed;
  let { minutesAgo } = place;
  return replies.flatMap((seed) => {
    minutesAgo -= minutesAgo * (0.3 / (replies.length + 2)) * (0.5 + random());
    const child = {
      seed,
      minutesAgo: seed.minutesAgo ?? minutesAgo,
      parent: place,
      root: place.root ?? place,
    };
    return [child, ...placeReplies(child, random)];
  });
}

async function createMedia(
  seeder: Seeder,
  writer: Writer,
  seed: SeedPost,
  recordKey: string,
): Promise<Record<string, unknown> | undefined> {
  const draw = async (
    { scene, width, height }: Pick<Picture, "scene" | "width" | "height">,
    name: string,
  ): Promise<BlobRef> => {
    const scale = Math.min(1, DRAWING_WIDTH / width);
    return writer.upload(await drawScene(scene, Math.round(width * scale), Math.round(height * scale), name));
  };
  if (seed.pictures) {
    const images = await Promise.all(
      seed.pictures.map(async (picture, position) => ({
        image: await draw(picture, recordKey + position),
        alt: picture.alt,
        aspectRatio: { width: picture.width, height: picture.height },
      })),
    );
    return { $type: "app.bsky.embed.images", images };
  }
  if (seed.video) {
    const { alt, width, height } = seed.video;
    const video = await writer.upload(await readSampleVideo(), "video/mp4");
    return { $type: "app.bsky.embed.video", video, alt, aspectRatio: { width, height } };
  }
  if (seed.link) {
    const { url, title, description, picture } = seed.link;
    const thumb = picture && (await draw({ scene: picture, width: 1200, height: 630 }, recordKey));
    return {
      $type: "app.bsky.embed.external",
      external: { uri: seeder.completeAddress(url), title, description, ...(thumb ? { thumb } : {}) },
    };
  }
  return undefined;
}

async function createEmbed(
  seeder: Seeder,
  writer: Writer,
  seed: SeedPost,
  recordKey: string,
  findRecord: (name: string) => RecordRef,
): Promise<Record<string, unknown> | undefined> {
  const media = await createMedia(seeder, writer, seed, recordKey);
  if (!seed.quotes) return media;
  const record = { $type: "app.bsky.embed.record", record: findRecord(seed.quotes) };
  return media ? { $type: "app.bsky.embed.recordWithMedia", media, record } : record;
}

/** Writes all posts in the order of their references; `others` are the feeds, lists and packs that posts quote. */
export async function writePosts(seeder: Seeder, others: Map<string, RecordRef>): Promise<WrittenPost[]> {
  const random = createRandom("replies");
  const roots = [...threads, ...days, createLongConversation()];
  let open = roots.flatMap((seed) => {
    const place: Place = { seed, minutesAgo: seed.minutesAgo ?? 0 };
    return [place, ...placeReplies(place, random)];
  });
  const byId = new Map<string, WrittenPost>();
  const done: WrittenPost[] = [];
  const findRecord = (name: string) => {
    const record = byId.get(name)?.ref ?? others.get(name);
    if (!record) throw new Error(`No record is called "${name}"`);
    return record;
  };
  while (open.length > 0) {
    const isReady = ({ seed, parent }: Place) =>
      (!parent || parent.written) && (!seed.quotes || others.has(seed.quotes) || byId.has(seed.quotes));
    const ready = open.filter(isReady);
    if (ready.length === 0) throw new Error("Posts of the practice network wait for each other");
    open = open.filter((place) => !ready.includes(place));
    const keyed = ready.map((place) => ({ place, recordKey: seeder.createKey() }));
    await Promise.all(
      keyed.map(async ({ place, recordKey }) => {
        const { seed, parent, root, minutesAgo } = place;
        const writer = seeder.get(seed.by);
        const embed = await createEmbed(seeder, writer, seed, recordKey, findRecord);
        const facets = seeder.findFacets(seed.text);
        const value = {
          text: seed.text,
          createdAt: seeder.time(minutesAgo),
          langs: seed.langs ?? ["en"],
          ...(facets ? { facets } : {}),
          ...(embed ? { embed } : {}),
          ...(parent?.written && root?.written
            ? { reply: { parent: parent.written.ref, root: root.written.ref } }
            : {}),
          ...(seed.selfLabels
            ? {
                labels: {
                  $type: "com.atproto.label.defs#selfLabels",
                  values: seed.selfLabels.map((val) => ({ val })),
                },
              }
            : {}),
        };
        writer.add("app.bsky.feed.post", recordKey, value, (ref) => {
          const written = { seed, minutesAgo, ref, recordKey };
          place.written = written;
          done.push(written);
          if (seed.id) byId.set(seed.id, written);
        });
      }),
    );
    await seeder.flush();
  }
  addGates(seeder, done, byId);
  return done;
}

const REPLY_RULES = {
  mentioned: [{ $type: "app.bsky.feed.threadgate#mentionRule" }],
  following: [{ $type: "app.bsky.feed.threadgate#followingRule" }],
  nobody: [],
};

function addGates(seeder: Seeder, posts: WrittenPost[], byId: Map<string, WrittenPost>): void {
  for (const { seed, ref, recordKey, minutesAgo } of posts) {
    if (!seed.repliesFrom && !seed.hiddenReplies) continue;
    seeder.get(seed.by).add("app.bsky.feed.threadgate", recordKey, {
      post: ref.uri,
      ...(seed.repliesFrom ? { allow: REPLY_RULES[seed.repliesFrom] } : {}),
      hiddenReplies: (seed.hiddenReplies ?? []).flatMap((id) => byId.get(id)?.ref.uri ?? []),
      createdAt: seeder.time(minutesAgo),
    });
  }
}

/** Likes and reposts; some likes of Marta's posts come by way of a repost. */
export async function writeReactions(seeder: Seeder, posts: WrittenPost[]): Promise<void> {
  const random = createRandom("reactions");
  const readers = presentPeople
    .map(({ name }) => name)
    .filter((name) => !/megadeals|commons|bayweather|lars/.test(name));
  const reposts = new Map<string, RecordRef>();
  for (const { seed, ref, minutesAgo } of posts) {
    for (const name of seed.repostedBy?.split(" ") ?? []) {
      const value = { subject: ref, createdAt: seeder.time(minutesAgo * (0.35 + random() * 0.5)) };
      seeder
        .get(name)
        .add("app.bsky.feed.repost", seeder.createKey(), value, (repost) =>
          reposts.set(`${name} ${ref.uri}`, repost),
        );
    }
  }
  await seeder.flush();
  for (const { seed, ref, minutesAgo } of posts) {
    const order = readers
      .filter((name) => name !== seed.by)
      .map((name) => ({ name, place: random() }))
      .sort((a, b) => a.place - b.place);
    const via = reposts.get(`marta ${ref.uri}`);
    for (const [position, { name }] of order
      .slice(0, seed.likes ?? Math.floor(random() * FEW_LIKES))
      .entries()) {
      seeder.get(name).add("app.bsky.feed.like", seeder.createKey(), {
        subject: ref,
        createdAt: seeder.time(minutesAgo * (0.1 + random() * 0.85)),
        ...(via && name !== "marta" && position === 1 && seed.by !== "marta" ? { via } : {}),
      });
    }
    // A repost of what Marta reposted.
    if (via && seed.id === "lost") {
      seeder.get("mei").add("app.bsky.feed.repost", seeder.createKey(), {
        subject: ref,
        via,
        createdAt: seeder.time(minutesAgo / 4),
      });
    }
  }
  await seeder.flush();
}
