/*
 * Gathers event kinds into labelled groups and treats a choice of kinds as a plain list of
 * numbers. The functions change no list they are given, and `toggleGroup` relies on `hasGroup` to
 * decide between adding and removing.
 */
import * as kinds from "nostr-tools/kinds";
import { AdditionalKind } from "../../services/constants/kinds.ts";

export interface KindGroup {
  /** A message key. */
  label: string;
  kinds: readonly number[];
}

/** What people choose from in place of single kinds; together all that a feed shows at first. */
export const kindFilterGroups: readonly KindGroup[] = [
  { label: "Posts", kinds: [kinds.ShortTextNote, AdditionalKind.COMMENT] },
  { label: "Reposts", kinds: [kinds.Repost, kinds.GenericRepost] },
  { label: "Articles", kinds: [kinds.LongFormArticle] },
  { label: "Highlights", kinds: [kinds.Highlights] },
  { label: "Polls", kinds: [AdditionalKind.POLL] },
  { label: "Voice Posts", kinds: [AdditionalKind.VOICE, AdditionalKind.VOICE_COMMENT] },
  { label: "Photo Posts", kinds: [AdditionalKind.PICTURE] },
  {
    label: "Video Posts",
    kinds: [
      AdditionalKind.VIDEO,
      AdditionalKind.SHORT_VIDEO,
      AdditionalKind.ADDRESSABLE_NORMAL_VIDEO,
      AdditionalKind.ADDRESSABLE_SHORT_VIDEO,
    ],
  },
];

export const listAllKinds = (): number[] => kindFilterGroups.flatMap((group) => group.kinds);

export const hasGroup = (chosen: readonly number[], group: KindGroup): boolean =>
  group.kinds.every((kind) => chosen.includes(kind));

/**
 * A group chosen in part is completed, not removed: with [1], pressing the group of 1 and 1111
 * gives [1, 1111], and pressing it again gives [].
 */
export function toggleGroup(chosen: readonly number[], group: KindGroup): number[] {
  const others = chosen.filter((kind) => !group.kinds.includes(kind));
  return hasGroup(chosen, group) ? others : [...others, ...group.kinds];
}

/**
 * Order and duplicates don't count: [1, 1, 2] equals [2, 1], since the union and both sets have
 * size 2.
 */
export function hasSameKinds(a: readonly number[], b: readonly number[]): boolean {
  return new Set([...a, ...b]).size === new Set(a).size && new Set(a).size === new Set(b).size;
}
