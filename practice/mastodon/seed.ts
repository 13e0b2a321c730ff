import { ALL_SCOPES, getLogins } from "./api/oauth.ts";
import { createBelongings } from "./seed/belongings.ts";
import { createPeople } from "./seed/createPeople.ts";
import { createPosts } from "./seed/createPosts.ts";
import { createNightThread, createSmallTalk } from "./seed/createTalk.ts";
import { createNews } from "./seed/news.ts";
import { SIGN_INS } from "./seed/people.ts";
import type { Post } from "./types.ts";
import type { World } from "./world.ts";

export interface PracticeAccount {
  name: string;
  displayName: string;
  server: string;
  email: string;
  password: string;
  accessToken: string;
}

/** Fills the servers, and gives the people who can sign in. */
export async function seedWorld(
  world: World,
): Promise<{ accounts: PracticeAccount[]; posts: Map<string, Post> }> {
  const nowMs = Date.now();
  const actors = createPeople(world, nowMs);
  createSmallTalk(world, actors, nowMs);
  const named = await createPosts(world, actors, nowMs);
  const night = named.get("night");
  if (night) createNightThread(world, actors, night);
  const seeded = { world, actors, posts: named, nowMs };
  createNews(seeded);

  createBelongings(seeded);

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
