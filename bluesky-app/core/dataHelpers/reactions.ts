/*
 * Collapses a flat list of reactions into one group per distinct value, in order of first
 * appearance, keeping each sender; a null or undefined list gives an empty array.
 */
import type { ReactionView } from "../wire.ts";

export interface ReactionGroup {
  value: string;
  senders: ReactionView["sender"][];
  count: number;
}

export function groupReactions(reactions: readonly ReactionView[] | null | undefined): ReactionGroup[] {
  const groups = new Map<string, ReactionGroup>();
  for (const { value, sender } of reactions ?? []) {
    const group = groups.get(value) ?? { value, senders: [], count: 0 };
    group.senders.push(sender);
    group.count += 1;
    groups.set(value, group);
  }
  return [...groups.values()];
}
