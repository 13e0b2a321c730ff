/*
 * Writes the events of shared places: a community, two live shows, packs of people, a badge with
 * its award, emoji sets, and at the end two events signed by relays. People's events go through
 * publish when a later event has to find them by id, and straight to writer.write otherwise. Since
 * refer looks an event up by its id, the order of calls matters: show before chat, badge before
 * award, award before the badges worn. The relays' own events bypass both ways and are signed and
 * placed by hand.
 */
import { RELAYS } from "../../relays/network.ts";
import { getRelayKey } from "../../relays/relay.ts";
import { signWhenRead } from "../../signing.ts";
import { EMOJIS } from "../notes.ts";
import { MEMBERS } from "../writer.ts";
import { pagePictures } from "./pagePictures.ts";
import { namePeople, publish, refer, type Seeding } from "./seeding.ts";

/** What people do together: a community, shows, packs of people, badges and emoji. */
export function writeGroups(seeding: Seeding): void {
  const { writer, notes, media } = seeding;
  const getImage = (name: keyof typeof pagePictures) => ["image", media.getPicture(pagePictures[name]).url];
  // The id serves twice: as the "d" tag of the event and as the name under which refer finds it.
  // Each field becomes one tag, so { title: "Tools" } gives ["title", "Tools"]; tags that repeat a
  // name, such as "p", have to come through more.
  const write = (
    id: string,
    author: string,
    kind: number,
    minutesAgo: number,
    fields: Record<string, string>,
    more: string[][] = [],
  ) =>
    publish(seeding, author, { id, kind, tags: [["d", id], ...Object.entries(fields), ...more], minutesAgo });
  // Tag values are strings, so the seconds are too; getTime(30) lies 1800 seconds before now.
  const getTime = (minutesAgo: number) => String(writer.nowSeconds - minutesAgo * 60);

  const club = { name: "Ladder Club", description: "Things that go up, and the soup that follows." };
  write("ladder-club", "amara", 34550, 9000, club, [
    getImage("pots"),
    ...namePeople(seeding, "amara edda", "moderator"),
  ]);

  const arrow = {
    title: "The arrow goes up",
    summary: "One arrow, one customs house, eleven gloves. Live from the ladder.",
    status: "live",
    starts: getTime(30),
    streaming: "https://live.example/arrow.m3u8",
    t: "ladderclub",
  };
  const cast = [...namePeople(seeding, "edda", "Host"), ...namePeople(seeding, "teo greta", "Speaker")];
  write("arrow-live", "amara", 30311, 30, arrow, [getImage("roofs"), ...cast]);
  const rain = {
    title: "Uma hora de chuva",
    summary: "Sem comentários.",
    status: "ended",
    starts: getTime(1500),
    ends: getTime(1440),
    t: "radio",
  };
  // The show ran from 1500 to 1440 minutes ago, one hour, and the event is dated at its end, when
  // "ended" became true.
  write("rain-hour", "lurdes", 30311, 1440, rain);
  for (const [author, content, minutesAgo] of [
    ["greta", "I CAN SEE MY HOUSE.", 25],
    ["dag", "It will not fit.", 21],
    ["juno", "It fits.", 17],
  ] as const) {
    // Chat lines point at the show by its address, so it must be published first. Their 25, 21 and
    // 17 minutes all fall after its start 30 minutes ago.
    writer.write(author, { kind: 1311, content, tags: [refer(seeding, "arrow-live", "root")], minutesAgo });
  }

  const roofPeople = { title: "People who are up there", description: "Vanes, roofs, ladders, one goat." };
  const climbers = namePeople(seeding, "edda teo sanna amara greta goat ivo marlow wilma juno");
  write("roof-people", "edda", 39089, 4000, roofPeople, [getImage("roofs"), ...climbers]);
  const lightPeople = {
    title: "Light and fog",
    description: "Lamps, lighthouses and those who look after them.",
  };
  write("light-and-fog", "juno", 39089, 2000, lightPeople, [
    getImage("lamps"),
    ...namePeople(seeding, "noor hikaru ferry petra"),
  ]);

  const badge = { name: "Steady Hand", description: "Held the ladder for a whole evening." };
  const badgeImage = ["image", `${writer.addresses.getOrigin("media")}/emoji/ladder.svg`, "512x512"];
  write("steady-hand", "ladderclub", 30009, 9500, badge, [badgeImage]);
  const holders = namePeople(seeding, "juno teo greta");
  // An award is not addressable and carries no "d" tag, so it cannot go through write, which adds
  // one to everything.
  publish(seeding, "ladderclub", {
    id: "award",
    kind: 8,
    tags: [refer(seeding, "steady-hand"), ...holders],
    minutesAgo: 9000,
  });
  // Worn badges are read in pairs, the definition first and its award right after it, so these two
  // references must stay adjacent and in this order. Juno has to be among the holders above for
  // the pair to count.
  const worn = [["d", "profile_badges"], refer(seeding, "steady-hand"), refer(seeding, "award")];
  writer.write("juno", { kind: 30008, tags: worn, minutesAgo: 8900 });

  const emojis = EMOJIS.map((emoji) => notes.getEmojiTag(emoji));
  write("town-emojis", "edda", 30030, 6000, { title: "The town, small" }, emojis);
  // The end of slice is excluded, so this set holds the fourth and fifth emoji; reordering EMOJIS
  // changes what is in it.
  write("tools", "teo", 30030, 6000, { title: "Tools" }, emojis.slice(3, 5));

  writeRelayGroups(seeding);
}

/** What relays say under their own names: who their members are, and which groups meet there. */
function writeRelayGroups({ writer }: Seeding): void {
  const created_at = writer.nowSeconds - 600_000;
  const { members, ordinary } = RELAYS;
  const memberTags = MEMBERS.map((name) => ["member", writer.getPubkey(name)]);
  // The "-" tag marks the event as protected: a relay should take it only from its author, here
  // the relay itself.
  const list = { kind: 13534, content: "", tags: [["-"], ...memberTags], created_at };
  // The author is a relay and not a person, so the event is signed with the relay's key and placed
  // under that relay's name alone.
  writer.place(signWhenRead(list, getRelayKey(members.name)), undefined, [members.name]);
  const tags = Object.entries({ d: "soup", name: "Soup night", about: "Recipes, rumours, spoons." });
  // For a relay group "d" is the group's id, while "public" and "open" are flags that have no
  // value.
  const group = { kind: 39000, content: "", tags: [...tags, ["public"], ["open"]], created_at };
  writer.place(signWhenRead(group, getRelayKey(ordinary.name)), undefined, [ordinary.name]);
}
