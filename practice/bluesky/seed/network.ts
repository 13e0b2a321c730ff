import { drawAvatar, drawScene } from "../../shared/pictures.ts";
import { people } from "./people.ts";
import type { WrittenPost } from "./posts.ts";
import type { RecordRef, Seeder, Writer } from "./writer.ts";

/** Feeds that the practice feed generator answers, by record key. */
export const FEEDS = [
  {
    key: "whats-hot",
    by: "commons",
    name: "What's Hot",
    description: "What many people liked lately.",
    hue: 12,
  },
  {
    key: "reading",
    by: "kettle",
    name: "Reading Now",
    description: "Everybody who writes about what they read. Say #KettleClub and you are in.",
    hue: 30,
  },
  {
    key: "pictures",
    by: "wren",
    name: "Only Pictures",
    description: "posts with pictures, newest first, no discourse",
    hue: 95,
  },
  {
    key: "small-hours",
    by: "tomas",
    name: "Small Hours",
    description: "Written between midnight and five, by people on trains or at ovens.",
    hue: 230,
  },
] as const;

const LISTS = [
  {
    key: "seabirds",
    by: "marta",
    name: "Sea people",
    purpose: "curatelist",
    description: "Everyone who smells of salt.",
    members: "ferry bayweather pavel otto tomas lotte vasko",
  },
  {
    key: "makers",
    by: "marta",
    name: "Makers",
    purpose: "curatelist",
    description: "Hands first. Bread, clay, ink, code.",
    members: "jonas aiko hana wren ines reem",
  },
  {
    key: "loud",
    by: "marta",
    name: "Too loud before noon",
    purpose: "modlist",
    description: "Lovely people. Later.",
    members: "samir",
  },
  {
    key: "sellers",
    by: "ngozi",
    name: "Sellers of nothing",
    purpose: "modlist",
    description: "Spam accounts, checked by hand every Sunday.",
    members: "megadeals",
  },
  {
    key: "kitchen",
    by: "ines",
    name: "Kitchen table",
    purpose: "curatelist",
    description: "Who cooks, who bakes, who eats.",
    members: "jonas marta devika otto",
  },
] as const;

const PACKS = [
  {
    key: "windows",
    by: "marta",
    name: "People who look out of windows",
    description: "Up, down or out: all of them look at something for a living.",
    members: "ferry pavel tomas bayweather reem ngozi",
    feed: "pictures",
  },
  {
    key: "shelf",
    by: "kettle",
    name: "The Kettle Club shelf",
    description: "Regulars of our Thursdays. Bring a cup.",
    members: "marta jonas devika ines aiko",
    feed: "reading",
  },
] as const;

const LABEL_DEFINITIONS = [
  ["spoiler", "Spoiler", "Tells how a book ends.", "content", "warn"],
  ["quote-heavy", "Long quotation", "More book than post.", "none", "ignore"],
  ["unreliable", "Unreliable narrator", "Says so himself.", "none", "warn"],
] as const;

const JOINED_BY_PACK = ["mei", "devika"];

export async function writeProfiles(seeder: Seeder, records: Map<string, RecordRef>): Promise<void> {
  await Promise.all(
    people.map(async ({ name, displayName, description, avatar, banner, labels }) => {
      if (!displayName) return;
      const writer = seeder.get(name);
      const [avatarBlob, bannerBlob] = await Promise.all([
        avatar && drawAvatar(avatar, name).then((bytes) => writer.upload(bytes)),
        banner !== undefined &&
          drawScene(banner % 2 ? "hills" : "sea", 1500, 500, name, banner).then((bytes) =>
            writer.upload(bytes),
          ),
      ]);
      writer.add("app.bsky.actor.profile", "self", {
        displayName,
        description,
        ...(avatarBlob ? { avatar: avatarBlob } : {}),
        ...(bannerBlob ? { banner: bannerBlob } : {}),
        ...(labels
          ? { labels: { $type: "com.atproto.label.defs#selfLabels", values: labels.map((val) => ({ val })) } }
          : {}),
        ...(JOINED_BY_PACK.includes(name) ? { joinedViaStarterPack: records.get("pack:windows") } : {}),
        createdAt: seeder.time(60 * 24 * 400),
      });
    }),
  );
  for (const { name, chats } of people) {
    if (chats) seeder.get(name).add("chat.bsky.actor.declaration", "self", { allowIncoming: chats });
  }
}

export function writeFollows(seeder: Seeder): void {
  for (const [position, { name, follows }] of people.entries()) {
    const writer = seeder.get(name);
    for (const [order, followed] of follows.entries()) {
      // The first people came long ago; some followed Marta only lately.
      const minutesAgo =
        followed === "marta" && position > 10
          ? (position - 10) * 400
          : 60 * 24 * (300 - position * 3 - order);
      const value = { subject: seeder.get(followed).did, createdAt: seeder.time(minutesAgo) };
      writer.add("app.bsky.graph.follow", seeder.createKey(), value);
    }
  }
}

/** Feed generators, lists, starter packs and the community's labeler; answers them by "feed:…", "list:…" and "pack:…". */
export async function writeCollections(
  seeder: Seeder,
  feedGeneratorDid: string,
): Promise<Map<string, RecordRef>> {
  const records = new Map<string, RecordRef>();
  const createdAt = seeder.time(60 * 24 * 90);
  const avatar = async (writer: Writer, hue: number, name: string) =>
    writer.upload(await drawAvatar({ hue, shape: "hills" }, name));

  await Promise.all(
    FEEDS.map(async ({ key, by, name, description, hue }) => {
      const writer = seeder.get(by);
      writer.add(
        "app.bsky.feed.generator",
        key,
        {
          did: feedGeneratorDid,
          displayName: name,
          description,
          avatar: await avatar(writer, hue, key),
          acceptsInteractions: key === "whats-hot",
          createdAt,
        },
        (ref) => records.set(`feed:${key}`, ref),
      );
    }),
  );
  for (const { key, by, name, purpose, description } of LISTS) {
    const value = { name, purpose: `app.bsky.graph.defs#${purpose}`, description, createdAt };
    seeder
      .get(by)
      .add("app.bsky.graph.list", seeder.createKey(), value, (ref) => records.set(`list:${key}`, ref));
  }
  for (const { key, by, name } of PACKS) {
    const value = { name, purpose: "app.bsky.graph.defs#referencelist", createdAt };
    seeder
      .get(by)
      .add("app.bsky.graph.list", seeder.createKey(), value, (ref) => records.set(`members:${key}`, ref));
  }
  seeder.get("spoilers").add("app.bsky.labeler.service", "self", {
    policies: {
      labelValues: LABEL_DEFINITIONS.map(([identifier]) => identifier),
      labelValueDefinitions: LABEL_DEFINITIONS.map(
        ([identifier, name, description, blurs, defaultSetting]) => ({
          identifier,
          blurs,
          severity: blurs === "none" ? "inform" : "alert",
          defaultSetting,
          locales: [{ lang: "en", name, description }],
        }),
      ),
    },
    createdAt,
  });
  await seeder.flush();

  const members = [
    ...LISTS.map((list) => ({ ...list, ref: records.get(`list:${list.key}`) })),
    ...PACKS.map((pack) => ({ ...pack, ref: records.get(`members:${pack.key}`) })),
  ];
  for (const { by, members: names, ref } of members) {
    for (const name of names.split(" ")) {
      seeder.get(by).add("app.bsky.graph.listitem", seeder.createKey(), {
        subject: seeder.get(name).did,
        list: ref?.uri,
        createdAt,
      });
    }
  }
  for (const { key, by, name, description, feed } of PACKS) {
    const list = records.get(`members:${key}`)?.uri;
    const feeds = [{ uri: records.get(`feed:${feed}`)?.uri }];
    seeder
      .get(by)
      .add(
        "app.bsky.graph.starterpack",
        seeder.createKey(),
        { name, description, list, feeds, createdAt },
        (ref) => records.set(`pack:${key}`, ref),
      );
  }
  await seeder.flush();
  return records;
}

/** What only the app view or the data server knows of Marta: mutes, bookmarks, drafts and settings. */
export async function writePrivateState(
  seeder: Seeder,
  posts: WrittenPost[],
  records: Map<string, RecordRef>,
): Promise<void> {
  const marta = seeder.get("marta");
  const { app } = marta.agent;
  const find = (id: string) => posts.find(({ seed }) => seed.id === id)?.ref;
  const uri = (name: string) => records.get(name)?.uri ?? "";
  await app.bsky.graph.muteActor({ actor: seeder.get("samir").did });
  await app.bsky.graph.muteActorList({ list: uri("list:sellers") });
  for (const id of ["bowl", "sleeper", "measures", "boots", "glaze", "seal"]) {
    const ref = find(id);
    if (ref) await app.bsky.bookmark.createBookmark(ref);
  }
  for (const text of ["Things the pigeon has seen:", "Dear gull who has my sandwich, I hope"]) {
    await app.bsky.draft.createDraft({ draft: { posts: [{ text }] } });
  }
  await app.bsky.notification.updateSeen({ seenAt: seeder.time(95) });
  const saved = [
    { type: "timeline", value: "following", pinned: true },
    { type: "feed", value: uri("feed:whats-hot"), pinned: true },
    { type: "feed", value: uri("feed:reading"), pinned: true },
    { type: "list", value: uri("list:makers"), pinned: true },
    { type: "feed", value: uri("feed:pictures"), pinned: false },
  ];
  await app.bsky.actor.putPreferences({
    preferences: [
      {
        $type: "app.bsky.actor.defs#savedFeedsPrefV2",
        items: saved.map((item) => ({ id: seeder.createKey(), ...item })),
      },
      { $type: "app.bsky.actor.defs#labelersPref", labelers: [{ did: seeder.get("spoilers").did }] },
      { $type: "app.bsky.actor.defs#adultContentPref", enabled: true },
      {
        $type: "app.bsky.actor.defs#mutedWordsPref",
        items: [
          { id: seeder.createKey(), value: "mattress", targets: ["content", "tag"], actorTarget: "all" },
        ],
      },
    ],
  });
  for (const { name } of people) {
    if (name === "marta") continue;
    const items = saved.slice(0, 2).map((item) => ({ id: seeder.createKey(), ...item }));
    await seeder.get(name).agent.app.bsky.actor.putPreferences({
      preferences: [{ $type: "app.bsky.actor.defs#savedFeedsPrefV2", items }],
    });
  }
}
