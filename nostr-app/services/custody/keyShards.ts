import { bytesToHex, concatBytes } from "@noble/hashes/utils.js";
import {
  commitPolynomial,
  evaluatePolynomial,
  generateSharePolynomial,
  lagrangeCoefficientAtZero,
  modCurveOrder,
  Point,
} from "./curveOrder.ts";

/** What anybody may know of a shard. */
export interface PubShard {
  /** From 1 to 65535. */
  id: number;
  /** The shard's secret times the base point. */
  pubkey: Point;
  /** Commitments to the polynomial; shards made here have none. */
  vssCommit: Point[];
}

export interface KeyShard {
  secret: bigint;
  /** That of the whole key. */
  pubkey: Point;
  pubShard: PubShard;
}

const HEAD_LENGTH = 6;
const POINT_LENGTH = 33;
const SECRET_LENGTH = 32;
const MIN_PUBLIC_LENGTH = HEAD_LENGTH + POINT_LENGTH;

function encodePublicPart({ id, pubkey, vssCommit }: PubShard): Uint8Array {
  const head = new DataView(new ArrayBuffer(HEAD_LENGTH));
  head.setUint16(0, id, true);
  head.setUint32(2, vssCommit.length, true);
  return concatBytes(new Uint8Array(head.buffer), ...[pubkey, ...vssCommit].map((point) => point.toBytes()));
}

export function encodePubShard(pubShard: PubShard): string {
  return bytesToHex(encodePublicPart(pubShard));
}

/** The text begins with that of the public part. */
export function encodeKeyShard({ secret, pubkey, pubShard }: KeyShard): string {
  return bytesToHex(concatBytes(encodePublicPart(pubShard), Point.Fn.toBytes(secret), pubkey.toBytes()));
}

function readPoint(bytes: Uint8Array, start: number): Point {
  const point = bytes.subarray(start, start + POINT_LENGTH);
  if (point.length !== POINT_LENGTH) throw new Error("invalid point length");
  return Point.fromBytes(point);
}

/** Also gives where the public part ends. */
export function decodePubShard(bytes: Uint8Array): { pubShard: PubShard; nextOffset: number } {
  if (bytes.length < MIN_PUBLIC_LENGTH) throw new Error("invalid shard length");
  const head = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const commitmentCount = head.getUint32(2, true);
  const nextOffset = MIN_PUBLIC_LENGTH + POINT_LENGTH * commitmentCount;
  if (bytes.length < nextOffset) {
    throw new Error(`invalid shard length: got ${bytes.length}, need at least ${nextOffset}`);
  }
  const vssCommit = Array.from({ length: commitmentCount }, (_, index) =>
    readPoint(bytes, MIN_PUBLIC_LENGTH + POINT_LENGTH * index),
  );
  return {
    pubShard: { id: head.getUint16(0, true), pubkey: readPoint(bytes, HEAD_LENGTH), vssCommit },
    nextOffset,
  };
}

export function decodeKeyShard(bytes: Uint8Array): KeyShard {
  const { pubShard, nextOffset } = decodePubShard(bytes);
  const length = nextOffset + SECRET_LENGTH + POINT_LENGTH;
  if (bytes.length !== length) {
    throw new Error(`invalid shard length: got ${bytes.length}, expected ${length}`);
  }
  const secretEnd = nextOffset + SECRET_LENGTH;
  const secret = BigInt(`0x${bytesToHex(bytes.subarray(nextOffset, secretEnd))}`);
  return { secret, pubkey: readPoint(bytes, secretEnd), pubShard };
}

/** Whether the halves of a shard belong together. */
export function isGenuineShard({ secret, pubShard }: KeyShard): boolean {
  return Point.Fn.isValidNot0(secret) && Point.BASE.multiply(secret).equals(pubShard.pubkey);
}

/** Splits a key so that any `threshold` of the `count` shards give it back, and fewer tell nothing. */
export function splitSecretKey(secretKey: bigint, threshold: number, count: number) {
  // The public key of an account has no sign: of the two keys behind it the one with an even point is split.
  const isEven = Point.BASE.multiply(secretKey).toAffine().y % 2n === 0n;
  const secret = isEven ? secretKey : modCurveOrder(-secretKey);
  if (threshold > count || threshold <= 0) throw new Error("invalid number of signers or threshold");
  const coefficients = generateSharePolynomial(secret, threshold);
  const pubkey = Point.BASE.multiply(secret);
  const shards = Array.from({ length: count }, (_, index): KeyShard => {
    const id = index + 1;
    const share = evaluatePolynomial(coefficients, id);
    return { secret: share, pubkey, pubShard: { id, pubkey: Point.BASE.multiply(share), vssCommit: [] } };
  });
  return { shards, pubkey, commits: commitPolynomial(coefficients) };
}

/** Joins shards. Too few of them, or false ones, give another key without a word: the caller compares it. */
export function recoverSecretFromShards(shards: KeyShard[]): bigint {
  if (shards.length === 0) throw new Error("no secret key shards provided");
  for (const [position, { secret, pubShard }] of shards.entries()) {
    if (pubShard.id === 0) throw new Error(`secret key shard ${position} has zero identifier`);
    if (secret === 0n) throw new Error(`secret key shard ${position} is nil or zero`);
  }
  const ids = shards.map(({ pubShard }) => pubShard.id);
  if (new Set(ids).size < ids.length) throw new Error("value has no modular inverse");
  const sum = shards.reduce(
    (total, { secret, pubShard }) => total + secret * lagrangeCoefficientAtZero(pubShard.id, ids),
    0n,
  );
  const recovered = modCurveOrder(sum);
  if (recovered === 0n) throw new Error("recovered secret key is zero");
  return recovered;
}
