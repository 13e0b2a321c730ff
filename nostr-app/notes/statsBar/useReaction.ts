import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { guardAccount } from "../../providers/guardAccount.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import {
  createExternalContentReactionDraftEvent,
  createReactionDraftEvent,
} from "../../services/events/actionDrafts.ts";
import { type EmojiInfo, getEmojiKey } from "../../services/events/emojis.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { clientService } from "../../services/singletons.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { useStuff } from "../stats/useStuffStats.ts";
import { learnOwnActions } from "./learnOwnActions.ts";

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
  const isReacting = useIsRunning(runName);
  const [unsentEmoji, setUnsentEmoji] = useState<string | EmojiInfo>();

  const findOwnReactions = () =>
    stuffStatsService.getStuffStats(stuffKey)?.likes?.filter((like) => like.pubkey === pubkey) ?? [];

  /** Whether the user has reacted like this already, on another device, and this page didn't know it. */
  async function hasReactedElsewhere(emoji: string | EmojiInfo): Promise<boolean> {
    if (findOwnReactions().length > 0) return false;
    await learnOwnActions(stuff, pubkey);
    return findOwnReactions().some((like) => getEmojiKey(like.emoji) === getEmojiKey(emoji));
  }

  async function publishReaction(emoji: string | EmojiInfo, isStatsFetchSkipped: boolean): Promise<void> {
    const checkAccount = guardAccount(followAccount);
    setUnsentEmoji(emoji);
    try {
      if (!isStatsFetchSkipped && (await hasReactedElsewhere(emoji))) return;
      checkAccount();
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
    } finally {
      setUnsentEmoji(undefined);
    }
  }

  return {
    isReacting,
    /** What is on its way shows already, unless that takes long. */
    unsentEmoji: isReacting ? unsentEmoji : undefined,
    react: (emoji: string | EmojiInfo, { showFor, isStatsFetchSkipped = false }: ReactionOptions) =>
      checkLogin(() => runOnce(runName, () => publishReaction(emoji, isStatsFetchSkipped), { showFor })),
  };
}
