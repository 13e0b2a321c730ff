/*
 * Works out the settings with which a composer opens. A new post takes the stored defaults, and a
 * draft brings its own values. Targets and protection depend on each other, so they are settled
 * together.
 */
import type { PostTargetItem, WrittenDraft } from "../../services/database/records.ts";
import type { PollCreateData } from "../../services/events/noteDrafts.ts";
import { localStorageService } from "../../services/singletons.ts";
import { type Protection, suggestsProtection } from "../options/postTargets.ts";

/** What can be set for a post besides its text. */
export interface ComposerSettings {
  isNsfw: boolean;
  isPoll: boolean;
  addClientTag: boolean;
  pollCreateData: PollCreateData;
  minPow: number;
  targets: PostTargetItem[];
  protection: Protection;
}

export function createSettings(
  draft: WrittenDraft | undefined,
  firstTargets: PostTargetItem[],
): ComposerSettings {
  if (!draft) {
    return {
      isNsfw: false,
      isPoll: false,
      addClientTag: localStorageService.getAddClientTag() ?? false,
      pollCreateData: { isMultipleChoice: false, options: ["", ""], relays: [] },
      minPow: localStorageService.getDefaultMinPow() ?? 0,
      targets: firstTargets,
      protection: { isOn: suggestsProtection(firstTargets), isByHand: false },
    };
  }
  const { isNsfw, isPoll, addClientTag, pollCreateData, minPow, postTargetItems, isProtectedEvent } = draft;
  const hasTargets = postTargetItems.length > 0;
  const targets = hasTargets ? postTargetItems : firstTargets;
  const isSuggested = suggestsProtection(targets);
  // With stored targets the draft's choice stands, and differing from the suggestion marks it as
  // made by hand: protected where none is suggested gives `isByHand: true`. Without them
  // `firstTargets` step in, and their suggestion can turn protection on but not off.
  const protection = hasTargets
    ? { isOn: isProtectedEvent, isByHand: isProtectedEvent !== isSuggested }
    : { isOn: isProtectedEvent || isSuggested, isByHand: false };
  return { isNsfw, isPoll, addClientTag, pollCreateData, minPow, targets, protection };
}
