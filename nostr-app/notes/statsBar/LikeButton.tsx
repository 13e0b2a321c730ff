/*
 * Draws the like button with its count and a panel for choosing an emoji. A press sends the emoji
 * of the settings or opens the panel, and a choice made there ends in the same `react`. The button
 * shows the account's own emoji from the statistics or, as long as they have none, the unsent one.
 * On small screens the panel is a drawer, elsewhere a popover.
 */
import { Heart } from "lucide-react";
import { useState } from "react";
import { useComposer } from "../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { usePress } from "../../ui/controls/usePress.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { Popover, PopoverAnchor, PopoverContent } from "../../ui/menus/Popover.tsx";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";
import { formatCount } from "../stats/formatCount.ts";
import { useStuff, useStuffStats } from "../stats/useStuffStats.ts";
import { useTrustedLikeCount } from "../stats/useTrustedCount.ts";
import { QuickReactionBar } from "./QuickReactionBar.tsx";
import { StatsButton } from "./StatsButton.tsx";
import { useReaction } from "./useReaction.ts";
import "./LikeButton.css";

const SPINNER_LIMIT_MS = 10_000;

/** Answers with an emoji: at once with that of the settings, or with one that is chosen. */
export function LikeButton({ stuff }: { stuff: Stuff }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { isSmallScreen } = useScreenSize();
  const { quickReaction, quickReactionEmoji } = useUserPreferences();
  const { stuffKey } = useStuff(stuff);
  const stats = useStuffStats(stuffKey);
  const count = useTrustedLikeCount(stuffKey);
  const { isReacting, unsentEmoji, react } = useReaction(stuff);
  const [isChoosing, setIsChoosing] = useState(false);
  // The statistics hold everybody's likes, so the own one is found by pubkey. It is looked up in
  // the full list, which mutes and trust scores don't shorten.
  const sentEmoji = pubkey ? stats?.likes?.find((like) => like.pubkey === pubkey)?.emoji : undefined;
  const ownReaction = sentEmoji ?? unsentEmoji;

  const like = (emoji: string | EmojiInfo) => react(emoji, { showFor: SPINNER_LIMIT_MS });
  function likeAtOnce() {
    if (typeof quickReactionEmoji === "string") return like(quickReactionEmoji);
    // All accounts of this device share it, and its set can name another one.
    const { shortcode, url } = quickReactionEmoji;
    return like({ shortcode, url });
  }
  const choose = () => setIsChoosing(true);
  // With quick reactions a press by pointer sends at once and holding opens the panel. Without
  // them, or by keyboard, a press opens it. Spreading `false` adds no `onHold`.
  const { handlers } = usePress({
    // The keyboard can't hold a button.
    onPress: ({ isByKeyboard }) => (quickReaction && !isByKeyboard ? likeAtOnce() : choose()),
    ...(quickReaction && { onHold: choose }),
  });
  // Without an emoji this just closes the panel.
  function handleChoice(emoji?: string | EmojiInfo) {
    setIsChoosing(false);
    if (emoji) like(emoji);
  }

  // The statistics don't have an unsent like yet, so it is added here: 3 becomes 4, and 99 becomes
  // "99+". The button is disabled while a reaction is under way, but not by an earlier like.
  const button = (
    <StatsButton
      title={t("Like")}
      icon={
        ownReaction ? (
          <Emoji emoji={ownReaction} classNames={{ text: "stats-emoji" }} />
        ) : (
          <Heart aria-hidden />
        )
      }
      count={formatCount(unsentEmoji ? count + 1 : count)}
      isOn={ownReaction !== undefined}
      aria-busy={isReacting}
      disabled={isReacting}
      {...handlers}
    />
  );
  if (isSmallScreen) {
    return (
      <>
        {button}
        <Drawer open={isChoosing} onOpenChange={setIsChoosing}>
          <DrawerContent title={t("React")}>
            <ReactionChoice isFull onChoice={handleChoice} />
          </DrawerContent>
        </Drawer>
      </>
    );
  }
  // The button is a mere anchor for the place of the panel; opening is left to `usePress`, which
  // has to tell a press from a hold.
  return (
    <Popover open={isChoosing} onOpenChange={setIsChoosing}>
      <PopoverAnchor>{button}</PopoverAnchor>
      <PopoverContent
        side="top"
        className="reaction-panel"
        aria-label={t("React")}
        // Otherwise no key leads into it.
        onOpenAutoFocus={() => {}}
      >
        <ReactionChoice onChoice={handleChoice} />
      </PopoverContent>
    </Popover>
  );
}

interface ReactionChoiceProps {
  /** Begins with all emoji there are. */
  isFull?: boolean;
  onChoice: (emoji?: string | EmojiInfo) => void;
}

function ReactionChoice({ isFull = false, onChoice }: ReactionChoiceProps) {
  const { ExpressionPicker } = useComposer();
  // `isFull` counts at the first render; after that the bar's button for more can expand the
  // choice, and nothing here folds it again.
  const [isExpanded, setIsExpanded] = useState(isFull);
  // The picker comes from the context and can be absent. Then the quick bar is drawn even with
  // `isFull`, and gets no handler for more.
  if (ExpressionPicker && isExpanded) return <ExpressionPicker onEmojiClick={onChoice} />;
  return (
    <div className="reaction-choice">
      <QuickReactionBar
        onEmojiClick={onChoice}
        onMoreButtonClick={ExpressionPicker && (() => setIsExpanded(true))}
      />
    </div>
  );
}
