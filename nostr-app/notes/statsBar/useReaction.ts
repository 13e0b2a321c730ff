import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { guardAccount } from "../../providers/guardAccount.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import {
  createExternalContentReactionDraftEvent,
  createReactionDraftEvent,
} from "../../services/events/actionDrafts.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { clientService } from "../../services/singletons.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { useStuff } from "../stats/useStuffStats.ts";

interface ReactionOptions {
  /** How long people see that it is under way. */
  showFor: number;
  /** Whether relays are asked first what others have done, where they were not yet. */
  isStatsFetchSkipped?: boolean;
}

/** Reactions of the user to something, one at a time: while one is being published others are dropped. */
export function useReaction(stuff: Stuff) {
  const t = useMessages();
  const { pubkey, publish, checkLogin, followAccount } = useNostr();
  const { event, stuffKey } = useStuff(stuff);
  const runName = `react ${pubkey} ${stuffKey}`;

  async function publishReaction(emoji: string | EmojiInfo, isStatsFetchSkipped: boolean): Promise<void> {
    const checkAccount = guardAccount(followAccount);
    try {
      if (!isStatsFetchSkipped && stuffStatsService.getStuffStats(stuffKey)?.updatedAt === undefined) {
        await stuffStatsService.fetchStuffStats(stuff, pubkey);
        checkAccount();
      }
      const reaction = event
        ? await publish(createReactionDraftEvent(event, emoji), {
            additionalRelayUrls: clientService.getSeenEventRelayUrls(event.id),
          })
        : await publish(createExternalContentReactionDraftEvent(stuffKey, emoji), {
            additionalRelayUrls: getDefaultRelayUrls(),
          });
      stuffStatsService.updateStuffStatsByEvents([reaction]);
    } catch (error) {
      showFailure(t("Failed to like"), error);
    }
  }

  return {
    isReacting: useIsRunning(runName),
    react: (emoji: string | EmojiInfo, { showFor, isStatsFetchSkipped = false }: ReactionOptions) =>
      checkLogin(() => runOnce(runName, () => publishReaction(emoji, isStatsFetchSkipped), { showFor })),
  };
}
