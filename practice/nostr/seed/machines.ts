import { createRandom } from "../../shared/random.ts";
import { note, reply, type SeedNote } from "./types.ts";

const MACHINES = [
  "A sundial",
  "My uncle's metronome",
  "The freezer, since Tuesday",
  "A tin opener",
  "An abacus with one bead missing",
  "The typewriter without a ribbon",
  "A compass",
  "My bicycle, downhill",
  "The second-best kettle",
  "A barometer from 1911",
  "The lift in our house",
  "A slide rule",
  "A music box in a drawer",
  "The pulley over the loft door",
  "My hearing aid",
];
const REMARKS = [
  "Out of order since October, and not one complaint.",
  "It was a gift from somebody who likes to sleep.",
  "We have an understanding.",
  "I oil it on Sundays, out of respect.",
  "It hums only when the ferry passes.",
  "My neighbour asked me to mention it.",
  "I can hear it thinking.",
  "It has never interrupted anybody.",
  "Ask it anything. It will not answer.",
  "I moved it once. It did not move back.",
  "It stops when you look at it.",
  "Inherited, together with the silence.",
];
/** One sentence each; whoever comes next goes on where the last one stopped. */
const STORY = [
  "Then I'll begin a story about it. Once there was a machine so quiet that nobody had noticed it being built.",
  "It stood in the cellar of the customs house, between two umbrellas.",
  "The umbrellas noticed, but umbrellas do not talk in dry weather.",
  "So everyone waited for rain.",
  "It rained on a Thursday.",
  '"Good evening," said the first umbrella. "There is a machine."',
  "Nobody was in the cellar to hear it.",
  "Except the clock, which was there to be repaired.",
  "The clock said that it was nearly nine, which was true somewhere.",
  "At nine the machine did something.",
  "What it did, nobody can say, because it did it quietly.",
  "But the next morning all the doors in Mill Street were a little more open.",
  "And the baker had one loaf too many, which had never happened.",
  "He gave it to the goat.",
  "The goat carried it up to the roof, as goats do with good news.",
  "From the roof one could see that the ferry had turned around.",
  '"We forgot something," said the captain, and would not say what.',
  "It was Greta.",
  "Greta had been on time. It was the time that had been wrong.",
  "So they went down to the cellar to have a word with the clock.",
  "The clock blamed the machine.",
  "The machine said nothing, and it said it very well.",
  "Edda put an ear to it.",
  '"It is ticking backwards," she said, "but politely."',
  "Somebody suggested to switch it off.",
  "There was no switch. There was a small brass plate.",
  "On the plate stood: PLEASE KNOCK.",
  "They knocked.",
  "From inside, somebody knocked back.",
  "That was when the second umbrella left.",
];

const WRITERS =
  "teo kiri greta dag marlow ottoline pavo wilma petra luc amara sten ivo lena rafi hal yusuf noor hikaru mio bento lurdes caio salma goat clock ferry newcomer quiet grump".split(
    " ",
  );

/** Replies one below the other: the story, told by turns. */
function tellStory(position = 0): SeedNote[] {
  const sentence = STORY[position];
  const author = WRITERS[(position * 7) % WRITERS.length];
  if (!sentence || !author) return [];
  return [reply(author, sentence, { likes: position % 5 === 0 ? 5 : 1 }, ...tellStory(position + 1))];
}

/** A question that the whole town answers: some hundred and seventy answers beside each other, thirty below each other. */
function createQuestion(): SeedNote {
  const random = createRandom("machines");
  const answers = MACHINES.flatMap((machine) => REMARKS.map((remark) => `${machine}. ${remark}`));
  const replies = answers
    .map((text) => ({ text, order: random() }))
    .sort((a, b) => a.order - b.order)
    .slice(0, 172)
    .map(({ text }, position) => {
      const author = WRITERS[position % WRITERS.length] ?? "sten";
      const answer =
        position % 9 === 4
          ? [reply("ferry", "Noted."), reply("juno", "I would like to hear it. Or not.")]
          : [];
      return reply(author, text, { likes: Math.floor(random() ** 3 * 9) }, ...answer);
    });
  const first = reply(
    "edda",
    "A sundial. Out of order since October, and not one complaint.",
    {
      id: "sundial",
      likes: 16,
      reactions: "☀️ ☀️ ☀️ 😂 😂 🫡",
      zaps: ["juno 21000 for the sundial fund", "noor 500"],
    },
    reply("kiri", "Ours runs on summer time all year. We just stand somewhere else.", { likes: 9 }),
  );
  return note(
    "ferry",
    "2h 50m",
    "What is the quietest machine you own?",
    { id: "machines", likes: 20, repostedBy: "juno edda sanna" },
    first,
    ...tellStory(),
    ...replies,
  );
}

export const machines: SeedNote[] = [createQuestion()];
