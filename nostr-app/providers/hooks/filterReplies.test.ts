import type { NostrEvent } from "nostr-tools/core";
import { expect, test } from "vitest";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { filterReplies } from "./filterReplies.ts";

const [FRIEND = "", STRANGER = "", MUTED = ""] = ["a", "b", "c"].map((letter) => letter.repeat(64));

const friendly = createFakeEvent({ pubkey: FRIEND });
const strange = createFakeEvent({ pubkey: STRANGER });
const answered = createFakeEvent({ pubkey: STRANGER });
const muted = createFakeEvent({ pubkey: MUTED });
const naming = createFakeEvent({ pubkey: FRIEND, tags: [["p", MUTED]] });
const answer = createFakeEvent({ pubkey: FRIEND });

const CASES: [name: string, filter: object, replies: NostrEvent[]][] = [
  ["strangers only with an answer of somebody trusted", {}, [friendly, answered, naming]],
  ["nobody who names a muted person", { hideContentMentioningMutedUsers: true }, [friendly, answered]],
  [
    "what they have written themselves, whomever it names",
    { hideContentMentioningMutedUsers: true, ownPubkey: FRIEND },
    [friendly, answered, naming],
  ],
  ["everybody who isn't muted", { isTrusted: async () => true }, [friendly, strange, answered, naming]],
];

test.each(CASES)("readers see %s", async (_name, filter, expected) => {
  const replies = [friendly, strange, answered, muted, naming];
  const keys = [...replies.map(({ id }) => id), "not loaded", friendly.id];
  const eventsById = new Map([...replies, answer].map((event) => [event.id, event]));
  const threads = new Map([[answered.id, ["not loaded", answer.id]]]);
  const shown = await filterReplies(keys, threads, eventsById, {
    ownPubkey: null,
    mutePubkeySet: new Set([MUTED]),
    hideContentMentioningMutedUsers: false,
    isTrusted: async (pubkey) => pubkey === FRIEND,
    ...filter,
  });
  expect(shown).toEqual(expected);
});
