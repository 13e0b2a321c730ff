import { isSameValue } from "./isSameValue.ts";

/**
 * Stands in the built client for the package with which the memoiser compares arguments, and which knows much more than
 * ours ever are.
 */
export const deepEqual = isSameValue;

export function shallowEqual(a: unknown, b: unknown): boolean {
  const [members, others] = [Object.entries(Object(a)), new Map(Object.entries(Object(b)))];
  const isShared = members.every(([name, member]) => others.has(name) && Object.is(member, others.get(name)));
  return Object.is(a, b) || (members.length > 0 && members.length === others.size && isShared);
}
