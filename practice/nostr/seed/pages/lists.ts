/*
 * Writes personal lists, mostly juno's, and then opinions: ratings of relays, a report, and
 * comments and a reaction on a web page. Small helpers turn strings of names or ids into tags, and
 * writer.write signs them as the given author. Whatever is referred to by id must exist
 * beforehand, so the notes and writeGroups, which publishes "town-emojis", have to come before
 * writeLists.
 */
import { DOWN_RELAY_NAME } from "../../addresses.ts";
import { namePeople, publish, refer, type Seeding } from "./seeding.ts";

/** What the first person has put in order: relays, bookmarks, pins, emoji, media servers. */
export function writeLists(seeding: Seeding): void {
  const { writer, notes } = seeding;
  // Names are parted by exactly one space; a doubled space would ask for the URL of an empty name.
  const relays = (names: string) =>
    names.split(" ").map((name) => ["relay", writer.addresses.getRelayUrl(name)]);
  const servers = (names: string) =>
    names.split(" ").map((name) => ["server", writer.addresses.getOrigin(name)]);
  const entries = (ids: string) => ids.split(" ").map((id) => refer(seeding, id));
  const write = (kind: number, tags: string[][], minutesAgo = 300, author = "juno") =>
    writer.write(author, { kind, tags, minutesAgo });

  const quiet = [["d", "quiet"], ["title", "Quiet places"], ...relays("meadow readingroom")];
  // Published with an id, unlike the other lists, because the next list refers to it.
  publish(seeding, "juno", { id: "quietRelays", kind: 30002, tags: quiet, minutesAgo: 5000 });
  write(10012, [...relays(`harbour pulse minato ${DOWN_RELAY_NAME}`), refer(seeding, "quietRelays")]);
  // Such a list is replaceable per author and kind, so edda's stands beside juno's and does not
  // displace it.
  write(10012, relays("meadow cais"), 3000, "edda");
  write(10001, entries("radio57 lampLit"), 60);
  write(10003, entries("weathervane standing-on-roofs snail fog"), 5);
  write(10010, namePeople(seeding, "edda ferry"));
  write(10030, [notes.getEmojiTag("soup"), refer(seeding, "town-emojis")]);
  write(10063, servers("media depot"), 9000);
  // Petra posts the picture "street", which has moved to depot; her list is what leads a reader to
  // that server.
  write(10063, servers("depot cellar"), 9000, "petra");
}

/** What people say about relays, about a swindler, and about a page outside the network. */
export function writeOpinions(seeding: Seeding): void {
  const { writer, notes } = seeding;
  for (const [relay, author, rating, content] of [
    ["harbour", "greta", "1", "IT WORKS. I DO NOT ASK."],
    ["harbour", "dag", "0.6", "Three stars. There are never more than three stars."],
    ["harbour", "lena", "0.8", "My name fits, if one scrolls."],
    ["canal", "juno", "0.4", "Bring a book."],
    ["pulse", "sanna", "0.5", "Loud, but it knows what people read."],
    ["minato", "kiri", "1", "静かで、ちょうどいい。"],
  ] as const) {
    // The relay's URL is the "d" tag, so one author has one rating per relay, while several
    // authors can rate the same one. Ratings run from 0 to 1: dag's "0.6" is three stars of five.
    const tags = [
      ["d", writer.addresses.getRelayUrl(relay)],
      ["rating", rating],
    ];
    writer.write(author, {
      kind: 31987,
      content,
      tags,
      minutesAgo: 3000,
      onlyOn: ["harbour", "lantern", relay],
    });
  }

  const spam = notes.find("spam");
  const report = [
    ["e", spam.id, "spam"],
    ["p", spam.pubkey, "spam"],
  ];
  writer.write("pavo", { kind: 1984, content: "The sats were not free.", tags: report, minutesAgo: 700 });

  const page = "https://harbours.example/essays/endings";
  // Capital tags name the root and small ones the parent. These comments answer the page itself,
  // so both name the same page.
  const subject = [
    ["I", page],
    ["K", "web"],
    ["i", page],
    ["k", "web"],
  ];
  for (const [author, content, minutesAgo] of [
    ["hal", "It loses something in every language, and gains a comma.", 2300],
    ["sanna", "The last sentence is worth the other nine hundred.", 2200],
  ] as const) {
    writer.write(author, { kind: 1111, content, tags: subject, minutesAgo });
  }
  // A reaction to something outside the network is kind 17 and names it with small tags only, as
  // it has no thread and no root.
  writer.write("ottoline", {
    kind: 17,
    content: "+",
    tags: [
      ["i", page],
      ["k", "web"],
    ],
    minutesAgo: 2100,
  });
}
