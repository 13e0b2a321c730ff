/*
 * Publishes each poll and then lets a fixed row of people vote on it. The polls are plain data;
 * writePolls turns options into numbered ids, publishes the question, and hands out the choices in
 * votes by turns to everyone but the poll's author. Votes use the same option ids and go to the
 * same relays that the poll names, so these must change together.
 */
import type { SeedNote } from "../types.ts";
import { publish, type Seeding } from "./seeding.ts";

interface Poll {
  id: string;
  author: string;
  question: string;
  options: string[];
  /**
   * Left out, the poll counts as single choice, and each entry in votes should then hold one
   * number.
   */
  isMultiple?: boolean;
  minutesAgo: number;
  /** Minutes from now; before now it is over. */
  endsIn?: number;
  /** The choices, counted from 1, that people make by turns. */
  votes: number[][];
  response?: Partial<SeedNote>;
}

/**
 * The order decides who votes what and when: moving a name shifts the choices of those after it.
 */
const VOTERS =
  "edda teo sanna greta dag marlow ottoline pavo wilma petra luc amara sten ivo lena rafi hal noor hikaru mio bento goat grump".split(
    " ",
  );
const POLL_RELAYS = ["harbour", "lantern"];

const polls: Poll[] = [
  {
    id: "benchPoll",
    author: "kiri",
    question: "One bench, one allotment, three opinions. Where does it go?",
    options: ["Facing the sun", "Facing the gate", "Facing the kettle"],
    minutesAgo: 190,
    endsIn: 1400,
    votes: [[3], [1], [3], [2], [3], [1]],
    response: { likes: 9, zaps: ["hikaru 300 やかんの方へ"] },
  },
  {
    id: "soupPoll",
    author: "amara",
    question: "What goes into the soup on Thursday? Choose as many as you can carry. #ladderclub",
    options: ["Leeks", "Beans from allotment 14", "Whatever Greta brings", "Courage"],
    isMultiple: true,
    minutesAgo: 400,
    votes: [[1, 2, 3], [3, 4], [3]],
    response: { likes: 6 },
  },
  {
    id: "bellPoll",
    author: "juno",
    question: "Should the bell ring at noon?",
    options: ["Yes", "Yes, but quietly", "It is already noon somewhere"],
    minutesAgo: 4300,
    endsIn: -2800,
    votes: [[1], [2], [3], [2]],
  },
  {
    id: "emptyPoll",
    author: "dag",
    question: "Is this a good question?",
    options: ["Yes", "No", "I am Dag"],
    minutesAgo: 8000,
    votes: [],
  },
];

export function writePolls(seeding: Seeding): void {
  const { writer, notes } = seeding;
  for (const { id, author, question, options, isMultiple, minutesAgo, endsIn, votes, response } of polls) {
    const { content, tags } = notes.format(question);
    // Without endsIn there is no tag and the poll stays open. The bell poll, asked 4300 minutes
    // ago with -2800, was open for 1500 minutes.
    const endsAt = endsIn === undefined ? [] : [["endsAt", String(writer.nowSeconds + endsIn * 60)]];
    const poll = publish(
      seeding,
      author,
      {
        id,
        kind: 1068,
        content,
        tags: [
          ...options.map((label, position) => ["option", `option${position + 1}`, label]),
          ...POLL_RELAYS.map((relay) => ["relay", writer.addresses.getRelayUrl(relay)]),
          ["polltype", isMultiple ? "multiplechoice" : "singlechoice"],
          ...endsAt,
          ...tags,
        ],
        minutesAgo,
      },
      response,
    );
    const subject = [
      ["e", poll.id, writer.getRelayHint(author)],
      ["p", poll.pubkey],
    ];
    // The author is filtered out before counting, so positions have no gaps. The bench poll has 23
    // voters for six entries, which gives 7, 4 and 12 votes for its three options.
    for (const [position, voter] of VOTERS.filter((name) => name !== author).entries()) {
      // With no votes the remainder is NaN and the lookup undefined, so an empty poll gets no
      // answers.
      const choices = votes[position % votes.length];
      if (!choices) continue;
      const responses = choices.map((choice) => ["response", `option${choice}`]);
      // Votes follow the poll, each 1% of its age later than the last. For the bell poll they run
      // from 4085 to 3139 minutes ago, before its end at 2800; a much longer row of voters could
      // pass that end.
      const votedAgo = minutesAgo * (0.95 - position * 0.01);
      writer.write(voter, {
        kind: 1018,
        tags: [...subject, ...responses],
        minutesAgo: votedAgo,
        onlyOn: POLL_RELAYS,
      });
    }
  }
}
