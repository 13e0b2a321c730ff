import { neventEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { getPinnedNoteCodes } from "./pinnedNoteCodes.ts";

const [pubkey = "", stranger = ""] = ["a", "b"].map((letter) => letter.repeat(64));
const createId = (number: number) => number.toString(16).padStart(64, "0");
const getCode = (number: number) => neventEncode({ id: createId(number), relays: [], author: pubkey });

test("of the last ten pins those of one's own notes show, each once, the last one first", () => {
  const old = Array.from({ length: 5 }, (_, number) => ["e", createId(number)]);
  const last = [
    ["e", createId(10)],
    ["e", createId(11), "", stranger],
    ["e", "no id"],
    ["e", createId(12), "wss://relay.example", pubkey],
    ["e", createId(12)],
    ["e"],
    ["p", stranger],
  ];
  const codes = getPinnedNoteCodes({ tags: [...old, ...last] }, pubkey);
  expect(codes).toEqual([12, 10, 4, 3, 2, 1].map(getCode));
  expect(getPinnedNoteCodes(null, pubkey)).toEqual([]);
});
