import type { PostTargetItem, WrittenDraft } from "../../services/database/records.ts";
import type { PollCreateData } from "../../services/events/noteDrafts.ts";
import { localStorageService } from "../../services/singletons.ts";
import { suggestsProtection } from "../options/postTargets.ts";

/** What can be set for a post besides its text. */
export interface ComposerSettings {
  isNsfw: boolean;
  isPoll: boolean;
  addClientTag: boolean;
  pollCreateData: PollCreateData;
  minPow: number;
  targets: PostTargetItem[];
  /** What the user has switched by hand. Otherwise the choice of relays decides. */
  protection: boolean | undefined;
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
      protection: undefined,
    };
  }
  const { isNsfw, isPoll, addClientTag, pollCreateData, minPow, postTargetItems, isProtectedEvent } = draft;
  const targets = postTargetItems.length > 0 ? postTargetItems : firstTargets;
  const isAsSuggested = isProtectedEvent === suggestsProtection(targets);
  const protection = isAsSuggested ? undefined : isProtectedEvent;
  return { isNsfw, isPoll, addClientTag, pollCreateData, minPow, targets, protection };
}
