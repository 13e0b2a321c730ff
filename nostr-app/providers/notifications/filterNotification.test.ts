import type { NostrEvent } from "nostr-tools/core";
import { expect, test } from "vitest";
import { createPayer } from "../../services/events/testZapRequest.ts";
import { filterNotification } from "./filterNotification.ts";

const [ME, OTHER] = ["a".repeat(64), "b".repeat(64)] as const;
const muted = createPayer();

const event = (kind: number, pubkey: string, ...tags: string[][]): NostrEvent => ({
  id: "",
  sig: "",
  content: "",
  created_at: 0,
  kind,
  pubkey,
  tags,
});

test.each([
  ["somebody answers", event(1, "friend", ["p", ME]), true],
  ["a muted user answers", event(1, "muted", ["p", ME]), false],
  [
    "a wallet tells of a muted user's zap",
    event(9735, "wallet", ["p", ME], muted.describeZap("", [["p", ME]])),
    false,
  ],
  ["a zap", event(9735, "wallet", ["bolt11", "lnbc1"], ["p", ME]), true],
  ["somebody else's zap", event(9735, "wallet", ["bolt11", "lnbc1"], ["p", ME], ["p", OTHER]), false],
  ["somebody names a muted user too", event(1, "friend", ["p", "muted"], ["p", ME]), false],
  ["a stranger answers", event(1, "stranger", ["p", ME]), false],
  ["a reaction to the user's note", event(7, "friend", ["p", "other"], ["p", ME]), true],
  ["a reaction to an answer to the user's note", event(7, "friend", ["p", ME], ["p", "other"]), false],
  ["a reaction to what can't be shown", event(7, "friend", ["p", ME], ["k", "31337"]), false],
  ["a reaction to something of no kind", event(7, "friend", ["p", ME], ["k", "note"]), false],
])("%s", async (_, notification, isShown) => {
  const filter = {
    pubkey: ME,
    mutePubkeySet: new Set(["muted", muted.pubkey]),
    hideContentMentioningMutedUsers: true,
    meetsMinTrustScore: async (pubkey: string) => pubkey !== "stranger",
  };
  expect(await filterNotification(notification, filter)).toBe(isShown);
});
