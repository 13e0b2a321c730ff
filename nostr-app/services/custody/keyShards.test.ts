/*
 * Checks the path of a key through splitting, text and joining, with a fresh random key on each
 * run. Shards made by splitSecretKey go either straight into recoverSecretFromShards or through
 * the encoder and decoder. The expected key is the one whose point has an even y, whichever of the
 * pair was split. Lengths and offsets are written out as numbers, so a change of the byte layout
 * fails here.
 */
import { secp256k1 } from "@noble/curves/secp256k1.js";
import { hexToBytes } from "@noble/hashes/utils.js";
import { describe, expect, test } from "vitest";
import { lagrangeCoefficientAtZero, modCurveOrder, Point } from "./curveOrder.ts";
import {
  decodeKeyShard,
  decodePubShard,
  encodeKeyShard,
  encodePubShard,
  isGenuineShard,
  recoverSecretFromShards,
  splitSecretKey,
} from "./keyShards.ts";

/** One key with an even point, one with an odd one. */
const isEven = (key: bigint) => Point.BASE.multiply(key).toAffine().y % 2n === 0n;
const someKey = Point.Fn.fromBytes(secp256k1.utils.randomSecretKey());
/**
 * Negating a key mirrors its point, which flips whether y is even, so these two cover both
 * branches of the split.
 */
const [evenKey, oddKey] = isEven(someKey)
  ? [someKey, modCurveOrder(-someKey)]
  : [modCurveOrder(-someKey), someKey];

test.each([evenKey, oddKey])("any three of five shards give the key back, two don't", (key) => {
  const { shards, pubkey } = splitSecretKey(key, 3, 5);
  for (const ids of [
    [1, 2, 3],
    [5, 1, 4],
    [2, 4, 5],
  ]) {
    // Ids count from 1 and the array from 0, so id 5 is shards[4].
    const chosen = ids.flatMap((id) => shards[id - 1] ?? []);
    expect(recoverSecretFromShards(chosen)).toBe(evenKey);
    // Two shards still give a number without an error, only a wrong one.
    expect(recoverSecretFromShards(chosen.slice(1))).not.toBe(evenKey);
  }
  expect(pubkey.equals(Point.BASE.multiply(evenKey))).toBe(true);
});

test.each([0, -1, 6])("a threshold of %i for five shards is refused", (threshold) => {
  expect(() => splitSecretKey(evenKey, threshold, 5)).toThrow("invalid number of signers or threshold");
});

test("shards that can't be joined", () => {
  const { shards } = splitSecretKey(evenKey, 2, 3);
  const [first] = shards;
  if (!first) throw new Error("No shard");
  const withId = (id: number) => ({ ...first, pubShard: { ...first.pubShard, id } });
  expect(() => recoverSecretFromShards([])).toThrow("no secret key shards provided");
  // The same id twice would make a divisor of zero: 1 - 1.
  expect(() => recoverSecretFromShards([first, first])).toThrow("value has no modular inverse");
  // The number in this message is the position in the list, not the id.
  expect(() => recoverSecretFromShards([first, withId(0)])).toThrow("secret key shard 1 has zero identifier");
  expect(() => recoverSecretFromShards([{ ...first, secret: 0n }])).toThrow(
    "secret key shard 0 is nil or zero",
  );
  // For ids 1 and 2 the weights at zero are 2 / (2 - 1) = 2 and 1 / (1 - 2) = -1, so the secret is
  // twice the first share minus the second.
  expect(lagrangeCoefficientAtZero(1, [1, 2])).toBe(2n);
  expect(lagrangeCoefficientAtZero(2, [1, 2])).toBe(modCurveOrder(-1n));
});

describe("the text of a shard", () => {
  const [shard] = splitSecretKey(oddKey, 2, 2).shards;
  if (!shard) throw new Error("No shard");
  const text = encodeKeyShard(shard);

  test("begins with its public part, and is read again", () => {
    // Id 1 is 0100 because the low byte comes first, and four zero bytes count no commitments. The
    // 194 digits are 64 of the point, 64 of the secret and 66 of the whole key's point.
    expect(text).toMatch(/^0100000000000[23][0-9a-f]{194}$/);
    expect(text.slice(0, 78)).toBe(encodePubShard(shard.pubShard));
    const read = decodeKeyShard(hexToBytes(text));
    expect([read.secret, read.pubkey.toHex(), read.pubShard.id]).toEqual([
      shard.secret,
      shard.pubkey.toHex(),
      1,
    ]);
    expect(isGenuineShard(read)).toBe(true);
    expect(isGenuineShard({ ...read, secret: read.secret + 1n })).toBe(false);
  });

  test("may hold commitments", () => {
    // 300 doesn't fit into one byte, so both bytes of the id are put to use.
    const pubShard = { ...shard.pubShard, id: 300, vssCommit: [shard.pubkey, shard.pubShard.pubkey] };
    const bytes = hexToBytes(encodeKeyShard({ ...shard, pubShard }));
    expect(bytes).toHaveLength(104 + 66);
    expect(decodePubShard(bytes).nextOffset).toBe(39 + 66);
    expect(encodePubShard(decodeKeyShard(bytes).pubShard)).toBe(encodePubShard(pubShard));
  });

  // In turn: 38 bytes where 39 are the least, one byte too many, two commitments announced (39 + 2
  // * 33 = 105) but only 60 bytes present, and a point with the first byte 09. The pattern has one
  // group, so "$109" means that group followed by 09.
  test.each([
    [text.slice(0, 76), "invalid shard length"],
    [`${text}00`, "invalid shard length: got 105, expected 104"],
    [`010002000000${text.slice(12, 120)}`, "invalid shard length: got 60, need at least 105"],
    [text.replace(/^(.{12})../, "$109"), "bad point"],
  ])("is refused when it is malformed (%#)", (malformed, message) => {
    expect(() => decodeKeyShard(hexToBytes(malformed))).toThrow(message);
  });
});
