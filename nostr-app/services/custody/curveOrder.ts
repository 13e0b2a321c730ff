import { invert, mod } from "@noble/curves/abstract/modular.js";
import { secp256k1 } from "@noble/curves/secp256k1.js";

export const { Point } = secp256k1;
export type Point = InstanceType<typeof Point>;
const ORDER = Point.Fn.ORDER;

/** The integer modulo the order of the curve, never negative. */
export function modCurveOrder(integer: bigint): bigint {
  return mod(integer, ORDER);
}

export function invertModCurveOrder(integer: bigint): bigint {
  if (modCurveOrder(integer) === 0n) throw new Error("value has no modular inverse");
  return invert(integer, ORDER);
}

/** What a shard's secret is multiplied with when these shards are joined. */
export function lagrangeCoefficientAtZero(id: number, ids: number[]): bigint {
  let [numerator, denominator] = [1n, 1n];
  for (const other of ids) {
    if (other === id) continue;
    numerator = modCurveOrder(numerator * BigInt(other));
    denominator = modCurveOrder(denominator * BigInt(other - id));
  }
  return modCurveOrder(numerator * invertModCurveOrder(denominator));
}

/** Coefficients of a random polynomial through the secret, which any `threshold` of its other points determine. */
export function generateSharePolynomial(secret: bigint, threshold: number): bigint[] {
  const randomCoefficients = Array.from({ length: threshold - 1 }, () =>
    Point.Fn.fromBytes(secp256k1.utils.randomSecretKey()),
  );
  return [secret, ...randomCoefficients];
}

export function commitPolynomial(coefficients: bigint[]): Point[] {
  return coefficients.map((coefficient) => Point.BASE.multiply(coefficient));
}

export function evaluatePolynomial(coefficients: bigint[], x: number): bigint {
  return coefficients.reduceRight((sum, coefficient) => modCurveOrder(sum * BigInt(x) + coefficient), 0n);
}
