/*
 * Writes what people say about themselves: profile, follows, relays, letter relays and letter key,
 * and juno's mute list. writeProfiles walks through people in order and skips each event for which
 * a person has no data. The helpers only build tags and fields; signing is left to writer.write
 * under the person's name. The mute list is written apart because part of it is encrypted.
 */
import { bech32 } from "@scure/base";
import { v2 as nip44 } from "nostr-tools/nip44";
import { getLetterKey } from "../letters.ts";
import { createKey, getPublicKey } from "../signing.ts";
import { type Person, people } from "./people.ts";
import type { SeedWriter } from "./writer.ts";

/** Names that somebody claims without the domain's consent. */
const FALSE_NAMES: Record<string, string> = { grump: "pavo@harbour", gold: "juno@pier" };

/** "_" stands for the only person of a domain. */
export function getDomainName({ name, domain }: Person): string {
  // A person who shares a domain goes by name, and a lone one by "_", so adding a second person to
  // a domain changes the first one's address too.
  return people.filter((person) => person.domain === domain).length > 1 ? name : "_";
}

function createProfile(writer: SeedWriter, person: Person): Record<string, string> {
  const { name, displayName, about, look, banner, domain, website, zaps } = person;
  const { addresses } = writer;
  // "pavo@harbour" splits into "pavo" and "harbour"; for anyone without a false name both stay
  // undefined.
  const [falseName, falseDomain] = FALSE_NAMES[name]?.split("@") ?? [];
  const media = addresses.getOrigin("media");
  // An address of the form name@domain resolves to this same path, so "lud16" and "lud06" lead to
  // one place. As a bech32 string the URL can pass the usual 90 characters, hence the limit is
  // switched off with false below.
  const payAddress = `${addresses.getOrigin("purse")}/.well-known/lnurlp/${name}`;
  // Missing details leave their key out instead of an empty value. Later spreads win, so a false
  // name replaces a true "nip05". The banner is compared with undefined, so a value such as 0
  // still counts as having one.
  return {
    name,
    ...(displayName ? { display_name: displayName } : {}),
    ...(about ? { about } : {}),
    ...(look ? { picture: `${media}/avatars/${name}.jpg` } : {}),
    ...(banner === undefined ? {} : { banner: `${media}/banners/${name}.jpg` }),
    ...(domain ? { nip05: `${getDomainName(person)}@${addresses.getDomain(domain)}` } : {}),
    ...(falseDomain ? { nip05: `${falseName}@${addresses.getDomain(falseDomain)}` } : {}),
    ...(website ? { website } : {}),
    ...(zaps === "address" ? { lud16: `${name}@${addresses.getDomain("purse")}` } : {}),
    ...(zaps === "lnurl"
      ? { lud06: bech32.encode("lnurl", bech32.toWords(new TextEncoder().encode(payAddress)), false) }
      : {}),
  };
}

/**
 * "harbour:read" gives a tag ending in "read"; without a marker the relay serves for both reading
 * and writing.
 */
const relayTag = (writer: SeedWriter, entry: string): string[] => {
  const [name = "", marker] = entry.split(":");
  return ["r", writer.addresses.getRelayUrl(name), ...(marker ? [marker] : [])];
};

/** Who everybody is, whom they follow and where they can be found. */
export function writeProfiles(writer: SeedWriter): void {
  const { addresses } = writer;
  for (const [position, person] of people.entries()) {
    const { name, follows, relays, letters } = person;
    // Ten days ago for the first person and 37 minutes earlier for each one after, so the third
    // stands at 14,474.
    const minutesAgo = 14_400 + position * 37;
    const write = (kind: number, tags: string[][], content = "") =>
      writer.write(name, { kind, tags, content, minutesAgo });
    if (!person.isBare) write(0, [], JSON.stringify(createProfile(writer, person)));
    // Splitting an empty string gives one empty name, which the filter drops, so nobody follows a
    // person without a name.
    const followed = follows.split(" ").filter(Boolean);
    if (followed.length > 0) {
      write(
        3,
        followed.map((each) => ["p", writer.getPubkey(each), writer.getRelayHint(each)]),
      );
    }
    if (relays)
      write(
        10002,
        relays.split(" ").map((entry) => relayTag(writer, entry)),
      );
    if (letters) {
      write(
        10050,
        letters.split(" ").map((relay) => ["relay", addresses.getRelayUrl(relay)]),
      );
      // Letters have a key of their own, and only its public half is announced here.
      write(10044, [["n", getPublicKey(getLetterKey(name))]]);
    }
  }
}

/** The lists that the first person keeps; some entries are for their own eyes only. */
export function writeMuteList(writer: SeedWriter): void {
  const key = createKey("juno");
  const hidden = [
    ["p", writer.getPubkey("gold")],
    ["p", writer.getPubkey("gold2")],
    ["word", "free sats"],
  ];
  // Secret and public key are both juno's, so only she can derive this key again and read the
  // hidden entries. They have the same shape as the open tags and travel as JSON in the content.
  const ownKey = nip44.utils.getConversationKey(key, writer.getPubkey("juno"));
  writer.write("juno", {
    kind: 10000,
    content: nip44.encrypt(JSON.stringify(hidden), ownKey),
    tags: [
      ["p", writer.getPubkey("grump")],
      ["word", "spoiler"],
    ],
    minutesAgo: 7000,
  });
}
