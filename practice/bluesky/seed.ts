import { getServicesDid } from "./ports.ts";
import {
  backdate,
  keepAllNotifications,
  writeEditorial,
  writeLabels,
  writeVerifications,
} from "./seed/appView.ts";
import { writeChats } from "./seed/chats.ts";
import { writeCollections, writeFollows, writePrivateState, writeProfiles } from "./seed/network.ts";
import { people } from "./seed/people.ts";
import { type WrittenPost, writePosts, writeReactions } from "./seed/posts.ts";
import { Seeder } from "./seed/writer.ts";
import { type ReferenceServers, suspendAccount } from "./servers.ts";
import type { ChatStore } from "./services/chat/store.ts";

export interface PracticeAccount {
  did: string;
  handle: string;
  password: string;
  displayName: string;
}

export interface SeededNetwork {
  accounts: PracticeAccount[];
  /** Addresses of the posts that have a name in the seed. */
  posts: Record<string, string>;
}

const PASSWORD = "practice";
const BLOCKS = [
  ["marta", "megadeals"],
  ["aiko", "megadeals"],
  ["nadia", "marta"],
] as const;

/** Blocks and deletions come last: they happen to what was there before. */
async function writeConflicts(seeder: Seeder, posts: WrittenPost[]): Promise<void> {
  for (const [by, blocked] of BLOCKS) {
    const value = { subject: seeder.get(blocked).did, createdAt: seeder.time(3000) };
    seeder.get(by).add("app.bsky.graph.block", seeder.createKey(), value);
  }
  for (const { seed, recordKey } of posts) {
    if (!seed.isDeleted) continue;
    const { agent, did } = seeder.get(seed.by);
    await agent.com.atproto.repo.deleteRecord({
      repo: did,
      collection: "app.bsky.feed.post",
      rkey: recordKey,
    });
  }
  await seeder.flush();
}

/** Last of all: nothing more can be written to these accounts, and others hardly see a trace of them. */
async function writeFates(seeder: Seeder, servers: ReferenceServers): Promise<void> {
  for (const { name, fate } of people) {
    const { agent, did } = seeder.get(name);
    if (fate === "deactivated") await agent.com.atproto.server.deactivateAccount({});
    if (fate === "suspended") await suspendAccount(servers, did);
  }
  await servers.processAll();
}

async function pinPost(seeder: Seeder, name: string, id: string, posts: WrittenPost[]): Promise<void> {
  const pinnedPost = posts.find(({ seed }) => seed.id === id)?.ref;
  await seeder.get(name).agent.upsertProfile((profile) => ({ ...profile, pinnedPost }));
}

/** Fills an empty network with people and posts; the same at every start. */
export async function seedNetwork(servers: ReferenceServers, chats: ChatStore): Promise<SeededNetwork> {
  const seeder = new Seeder(servers);
  await keepAllNotifications(servers);
  await Promise.all(people.map(({ name }) => seeder.createAccount(name, PASSWORD)));
  const records = await writeCollections(seeder, getServicesDid(servers.ports));
  await writeProfiles(seeder, records);
  writeFollows(seeder);
  await seeder.flush();
  const posts = await writePosts(seeder, records);
  await writeReactions(seeder, posts);
  await pinPost(seeder, "marta", "pinned", posts);
  await pinPost(seeder, "aiko", "bowl", posts);
  await writeVerifications(seeder, servers);
  await writeConflicts(seeder, posts);
  await writeLabels(seeder, posts, servers);
  await backdate(seeder, servers);
  await writeEditorial(seeder, posts, records, servers);
  await writePrivateState(seeder, posts, records);
  writeChats(seeder, posts, chats);
  await writeFates(seeder, servers);
  return {
    accounts: people.map(({ name, displayName = "" }) => {
      const { did, handle } = seeder.get(name);
      return { did, handle, password: PASSWORD, displayName };
    }),
    posts: Object.fromEntries(posts.flatMap(({ seed, ref }) => (seed.id ? [[seed.id, ref.uri]] : []))),
  };
}
