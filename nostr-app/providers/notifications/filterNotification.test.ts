import type { NostrEvent } from "nostr-tools/core";
import { expect, test } from "vitest";
import { createPayer } from "../../services/events/testZapRequest.ts";
import { filterNotification } from "./filterNotification.ts";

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
  ["somebody answers", event(1, "friend", ["p", "me"]), true],
  ["a muted user answers", event(1, "muted", ["p", "me"]), false],
  [
    "a wallet tells of a muted user's zap",
    event(9735, "wallet", ["p", "me"], muted.describeZap("", [["p", "me"]])),
    false,
  ],
  ["somebody names a muted user too", event(1, "friend", ["p", "muted"], ["p", "me"]), false],
  ["a stranger answers", event(1, "stranger", ["p", "me"]), false],
  ["a reaction to the user's note", event(7, "friend", ["p", "other"], ["p", "me"]), true],
  ["a reaction to an answer to the user's note", event(7, "friend", ["p", "me"], ["p", "other"]), false],
  ["a reaction to what can't be shown", event(7, "friend", ["p", "me"], ["k", "31337"]), false],
  ["a reaction to something of no kind", event(7, "friend", ["p", "me"], ["k", "note"]), false],
])("%s", async (_, notification, isShown) => {
  const filter = {
    pubkey: "me",
    mutePubkeySet: new Set(["muted", muted.pubkey]),
    hideContentMentioningMutedUsers: true,
    meetsMinTrustScore: async (pubkey: string) => pubkey !== "stranger",
  };
  expect(await filterNotification(notification, filter)).toBe(isShown);
});
