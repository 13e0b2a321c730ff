import { createRandom } from "../../shared/random.ts";
import { presentPeople } from "./people.ts";
import { readingAnswers } from "./readingAnswers.ts";
import { post, reply, type SeedPost } from "./types.ts";

const SCRIPTS: [RegExp, string, string][] = [
  [/\p{Script=Hiragana}|\p{Script=Katakana}/u, "ja", "aiko"],
  [/\p{Script=Arabic}/u, "ar", "reem"],
  [/\p{Script=Devanagari}/u, "hi", "devika"],
  [/^Woof|^Correct\.$/, "en", "otto"],
];

/** A question that two hundred answers were given to. */
export function createLongConversation(): SeedPost {
  const random = createRandom("reading");
  const readers = presentPeople
    .map(({ name }) => name)
    .filter((name) => !/megadeals|commons|spoilers|bayweather|kettle/.test(name));
  const question = post(
    "kettle",
    "1d 20h",
    "What did you finish reading this week? One sentence, no spoilers. #KettleClub",
    { id: "reading", likes: 19, repostedBy: "marta jonas aiko ines devika" },
  );
  let previous = question;
  for (const line of readingAnswers) {
    const text = line.replace(/^↳ /, "");
    const script = SCRIPTS.find(([pattern]) => pattern.test(text));
    const others = readers.filter((name) => name !== previous.by);
    const by = script?.[2] ?? others[Math.floor(random() * others.length)] ?? "marta";
    const answer = reply(by, text, { langs: [script?.[1] ?? "en"], likes: Math.floor(random() ** 4 * 6) });
    (text === line ? question : previous).replies.push(answer);
    previous = answer;
  }
  return question;
}
