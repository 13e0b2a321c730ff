import { createCipheriv, createHash } from "node:crypto";
import { getCorrespondent, type Letter, wrapLetter } from "../letters.ts";
import { type SeededFile, toSha256 } from "../media/files.ts";
import { toMinutes } from "./types.ts";
import type { SeedWriter } from "./writer.ts";

interface SeedMessage {
  from: string;
  ago: string;
  text: string;
  /** Counts back from the end of what is written so far: 1 is the message right before. */
  answers?: number;
  /** Reactions of the other one. */
  reaction?: string;
  isPicture?: boolean;
}

const say = (from: string, ago: string, text: string, more: Partial<SeedMessage> = {}): SeedMessage => ({
  from,
  ago,
  text,
  ...more,
});

/** What the first person has written with others, oldest first. */
const talks: Record<string, SeedMessage[]> = {
  edda: [
    say("edda", "6d 3h", "Are you the lamp?"),
    say("juno", "6d 2h", "I look after the lamp. Are you the roof?"),
    say("edda", "6d 2h", "Most days."),
    say("juno", "4d 5h", "Somebody left a spirit level here. It says that I lean."),
    say("edda", "4d 4h", "That is the pier. You are fine.", { reaction: "😂" }),
    say("edda", "1d 2h", "Found the missing arrow."),
    say("edda", "1d 2h", "It was in the gutter, pointing at me.", { reaction: "😂" }),
    say("juno", "1d 1h", "Bring it on Thursday? I have the copper rivets.", { answers: 1 }),
    say("edda", "1d 1h", "And soup."),
    say("edda", "1d", "The arrow, on my kitchen table:", { isPicture: true }),
    say("juno", "3h", "Which soup? This affects how early I arrive."),
    say("edda", "2h 40m", "The one from the storm.", { answers: 1, reaction: "❤️" }),
    say("edda", "14m", "The school's arrow turns! Come and look before it gets used to it."),
  ],
  greta: [
    say("greta", "5d", "IS THIS THE PRIVATE ONE."),
    say("juno", "5d", "Yes, Greta. Only we two can read it."),
    say("greta", "5d", "GOOD. THE GOAT ATE THE FLAG. TELL NOBODY."),
    say("juno", "4d 23h", "I saw nothing."),
    say("greta", "2h", "HOW DO I MAKE THE LETTERS SMALL."),
    say("greta", "1h 55m", "NEVER MIND."),
  ],
  noor: [
    say("juno", "3d 8h", "مساء الخير! Is it true that you mend lamps by post?"),
    say("noor", "3d 7h", "نعم، لكن الضوء يصل دائمًا قبل الطرد."),
    say("juno", "3d 7h", "Then I will send the lamp and keep the light."),
    say("noor", "3d 6h", "اتفقنا. 🕯️", { reaction: "🕯️" }),
  ],
  amara: [
    say("amara", "8h", "Can you bring the long lamp on Thursday? https://ladderclub.example/thursday"),
    say("juno", "7h 30m", "Already on the cart."),
  ],
  hal: [
    say(
      "hal",
      "9h",
      "Good evening. May I translate your note about the gull? It deserves to be misunderstood in Portuguese, too.",
    ),
  ],
  grump: [say("grump", "10h", "Actually, a pier has no end. It has two.")],
  gold: [say("gold", "11h", "🚀 your 2000 sats are waiting 🚀 https://free-sats.example")],
};

/** A game of chess by letters: long enough to scroll back for a while. */
const MOVES =
  "e4 d6 d4 Nf6 Nc3 g6 Be3 Bg7 Qd2 c6 f3 b5 Nge2 Nbd7 Bh6 Bxh6 Qxh6 Bb7 a3 e5 O-O-O Qe7 Kb1 a6 Nc1 O-O-O Nb3 exd4 Rxd4 c5 Rd1 Nb6 g3 Kb8 Na5 Ba8 Bh3 d5 Qf4+ Ka7 Rhe1 d4 Nd5 Nbxd5 exd5 Qd6 Rxd4 cxd4 Re7+ Kb6 Qxd4+ Kxa5 b4+ Ka4 Qc3 Qxd5 Ra7 Bb7 Rxb7 Qc4 Qxf6 Kxa3 Qxa6+ Kxb4 c3+ Kxc3 Qa1+ Kd2 Qb2+ Kd1 Bf1 Rd2 Rd7 Rxd7 Bxc4 bxc4 Qxh8 Rd3 Qa8 c3 Qa4+ Ke1 f4 f5 Kc1 Rd2 Qa7".split(
    " ",
  );
const chess = MOVES.map((move, position) => {
  const minutesAgo = (MOVES.length - position) * 100 + 300;
  const number = Math.floor(position / 2) + 1;
  return position % 2 === 0
    ? say("rafi", `${minutesAgo}m`, `${number}. ${move}`)
    : say("juno", `${minutesAgo}m`, `${number}. … ${move}`);
});

/** Locks a picture as clients do before they put it on a server, where anybody could read it. */
function lockPicture(picture: Buffer, nowSeconds: number): { file: SeededFile; tags: string[][] } {
  const key = createHash("sha256").update("picture key").digest();
  const nonce = key.subarray(0, 12);
  const cipher = createCipheriv("aes-256-gcm", key, nonce);
  const bytes = Buffer.concat([cipher.update(picture), cipher.final(), cipher.getAuthTag()]);
  return {
    file: {
      bytes,
      sha256: toSha256(bytes),
      type: "application/octet-stream",
      uploadedAtSeconds: nowSeconds,
      servers: ["media"],
    },
    tags: [
      ["file-type", "image/jpeg"],
      ["encryption-algorithm", "aes-gcm"],
      ["decryption-key", key.toString("hex")],
      ["decryption-nonce", nonce.toString("hex")],
      ["x", toSha256(bytes)],
      ["ox", toSha256(picture)],
      ["size", String(picture.length)],
    ],
  };
}

/** Writes the talks, and gives back the locked files that they point to. */
export function writeMessages(
  writer: SeedWriter,
  picture: Buffer,
  getFileUrl: (file: SeededFile) => string,
): SeededFile[] {
  const locked = lockPicture(picture, writer.nowSeconds);
  let count = 0;
  for (const [other, messages] of Object.entries({ ...talks, rafi: chess })) {
    const ids: string[] = [];
    const send = (from: string, letter: Letter) => {
      const to = from === "juno" ? other : "juno";
      const letters = wrapLetter(getCorrespondent(from), getCorrespondent(to), letter, count++);
      const place = (name: string, events: typeof letters.forWriter) => {
        const relays = writer.getPerson(name).letters?.split(" ") ?? [];
        for (const event of events) writer.place(event, undefined, relays);
      };
      place(to, letters.forAddressee);
      place(from, letters.forWriter);
      return letters.id;
    };
    for (const [position, { from, ago, text, answers, reaction, isPicture }] of messages.entries()) {
      const createdAtSeconds = writer.nowSeconds - toMinutes(ago) * 60 + position;
      const answered = answers === undefined ? undefined : ids.at(-answers);
      const id = send(from, { content: text, createdAtSeconds, tags: answered ? [["e", answered]] : [] });
      ids.push(id);
      if (isPicture) {
        send(from, {
          kind: 15,
          content: getFileUrl(locked.file),
          tags: locked.tags,
          createdAtSeconds: createdAtSeconds + 5,
        });
      }
      if (reaction) {
        const reader = from === "juno" ? other : "juno";
        send(reader, {
          kind: 7,
          content: reaction,
          tags: [["e", id, ""]],
          createdAtSeconds: createdAtSeconds + 60,
        });
      }
    }
  }
  return [locked.file];
}
