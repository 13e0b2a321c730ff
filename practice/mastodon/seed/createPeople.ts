import { writeText } from "../text.ts";
import type { Actor } from "../types.ts";
import type { World } from "../world.ts";
import { listPeople } from "./people.ts";

const HOUR = 3_600_000;

export function createPeople(world: World, nowMs: number): Map<string, Actor> {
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
      avatar: `face-${person.name}-${person.picture ?? "face"}.jpg`,
      header: `scene-${["sea", "hills", "night", "town"][person.name.length % 4]}-1200x400-${person.name}.jpg`,
      isBot: person.kind === "bot",
      isGroup: person.kind === "group",
      isLocked: person.kind === "locked",
      isDiscoverable: true,
      isIndexable: person.name !== "noor",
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
        // The tiny server has no such setting.
        language: person.server === "pebble" ? null : "en",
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
    const newHome = person.movedTo ? actors.get(person.movedTo) : undefined;
    if (newHome) actor.movedTo = newHome.uri;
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
