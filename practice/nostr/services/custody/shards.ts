/*
 * Splits a secp256k1 key into shards and joins them again by Shamir's scheme. The key is the
 * constant term of a random polynomial, each shard is its value at the shard's id, and joining
 * interpolates the value at 0. Shards travel as hex, with a public part in front that can be shown
 * without the secret.
 */
import { secp256k1 } from "@noble/curves/secp256k1.js";

const { Point } = secp256k1;
const { Fn: Scalar } = Point;
/**
 * Two bytes of id, four for the number of commitments and 33 for the compressed point of the
 * share.
 */
const PUBLIC_LENGTH = 39;

export interface Shard {
  id: number;
  secret: bigint;
}

/** Checks and reads one shard as clients hand it over, in hex. */
export function readShard(text: string): Shard {
  const bytes = Buffer.from(text, "hex");
  // A text too short for the header counts as having no commitments, and then fails the length
  // check.
  const commitments = bytes.length >= PUBLIC_LENGTH ? bytes.readUInt32LE(2) : 0;
  const secretStart = PUBLIC_LENGTH + 33 * commitments;
  // After the public part come 32 bytes of secret and a 33-byte point, so a shard without
  // commitments has 104 bytes.
  if (bytes.length !== secretStart + 65) throw new Error("this is no shard");
  const secret = Scalar.fromBytes(bytes.subarray(secretStart, secretStart + 32));
  const own = Point.fromBytes(bytes.subarray(6, PUBLIC_LENGTH));
  if (!Point.BASE.multiply(secret).equals(own))
    throw new Error("the halves of this shard don't belong together");
  return { id: bytes.readUInt16LE(0), secret };
}

export const getPublicPart = (text: string): string => {
  // Twelve hex digits are the six bytes of id and commitment count; the doubling below turns bytes
  // into hex digits.
  const commitments = Buffer.from(text.slice(0, 12), "hex").readUInt32LE(2);
  return text.slice(0, 2 * (PUBLIC_LENGTH + 33 * commitments));
};

/** Joins enough shards to the key that they were made of. */
export function joinShards(shards: Shard[]): Uint8Array {
  let key = 0n;
  for (const { id, secret } of shards) {
    let share = secret;
    for (const other of shards) {
      if (other.id === id) continue;
      // Lagrange's factor at 0. For the key 5 and slope 3, shards 1 and 2 hold 8 and 11; their
      // factors are 2 and -1, and 16 - 11 gives 5.
      share = Scalar.mul(share, Scalar.div(BigInt(other.id), Scalar.create(BigInt(other.id) - BigInt(id))));
    }
    key = Scalar.add(key, share);
  }
  return Scalar.toBytes(key);
}

/** Splits a key so that any `threshold` of the shards give it back. */
export function splitKey(key: Uint8Array, threshold: number, count: number): string[] {
  const first = Scalar.fromBytes(key);
  const isEven = Point.BASE.multiply(first).toAffine().y % 2n === 0n;
  // Nostr pubkeys hold only x, which a key and its negation share. The one with even y is split,
  // so joining may give the negated key, but with the same pubkey.
  const secret = isEven ? first : Scalar.neg(first);
  const rest = Array.from({ length: threshold - 1 }, () =>
    Scalar.fromBytes(secp256k1.utils.randomSecretKey()),
  );
  const coefficients = [secret, ...rest];
  return Array.from({ length: count }, (_, index) => {
    // Ids start at 1, since the value at 0 is the key itself.
    const id = BigInt(index + 1);
    // Horner's rule from the highest coefficient down: for [5, 3] and id 2, 3 * 2 + 5 = 11.
    const share = coefficients.reduceRight((sum, each) => Scalar.add(Scalar.mul(sum, id), each), 0n);
    const head = Buffer.alloc(6);
    head.writeUInt16LE(index + 1, 0);
    const parts = [
      head,
      Point.BASE.multiply(share).toBytes(),
      Scalar.toBytes(share),
      Point.BASE.multiply(secret).toBytes(),
    ];
    return Buffer.concat(parts).toString("hex");
  });
}
