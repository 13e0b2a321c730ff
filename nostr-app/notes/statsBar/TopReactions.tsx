/*
 * Shows the reactions to a note as chips with an emoji and a number of people, and lets the user
 * add the same reaction. Likes from the stats are filtered and grouped, and a chip reports a
 * choice to the list, which publishes it through useReaction. Since one reaction at a time can be
 * under way, the list remembers which chip was chosen and puts the spinner there.
 */
import { useMemo, useState } from "react";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { usePress } from "../../ui/controls/usePress.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import type { StuffLike } from "../stats/stuffStats.ts";
import { useStuff, useStuffStats } from "../stats/useStuffStats.ts";
import { useReaction } from "./useReaction.ts";
import "./TopReactions.css";

/**
 * Letting go earlier counts as a press, which does nothing when made with a pointer.
 */
const HOLD_DELAY_MS = 800;
const SPINNER_LIMIT_MS = 5000;

interface TopReactionsProps {
  stuff: Stuff;
  scrollAreaClassName?: string | undefined;
  contentClassName?: string | undefined;
}

interface ReactionGroup {
  key: string;
  emoji: string | EmojiInfo;
  /**
   * A set, so somebody who sent the same emoji twice counts once.
   */
  pubkeys: Set<string>;
}

/** One group an emoji, that with most people first. */
export function groupLikes(likes: StuffLike[] = []): ReactionGroup[] {
  const groups = new Map<string, ReactionGroup>();
  for (const { emoji, pubkey } of likes) {
    // Custom emojis are told apart by their picture, so two with the same name but different
    // addresses get a chip each.
    const key = typeof emoji === "string" ? emoji : emoji.url;
    const group = groups.get(key) ?? { key, emoji, pubkeys: new Set() };
    groups.set(key, group);
    group.pubkeys.add(pubkey);
  }
  // Sorting is stable, so groups of equal size keep the order in which their emoji first came. If
  // A sends 🫡 and then A and B send ❤️, the result is ❤️ with 2 and 🫡 with 1.
  return [...groups.values()].toSorted((a, b) => b.pubkeys.size - a.pubkeys.size);
}

/**
 * All reactions by emoji. Each can be any words, and those of muted people are left out. Who holds one for a moment
 * joins in.
 */
export function TopReactions({ stuff, scrollAreaClassName, contentClassName }: TopReactionsProps) {
  const { pubkey } = useNostr();
  const { stuffKey } = useStuff(stuff);
  const stats = useStuffStats(stuffKey);
  const { mutePubkeySet } = useMuteList();
  const groups = useMemo(
    () => groupLikes(stats?.likes?.filter((like) => !mutePubkeySet.has(like.pubkey))),
    [stats, mutePubkeySet],
  );
  const { isReacting, react } = useReaction(stuff);
  // isReacting tells that a reaction to this note is under way, but not which. This key says which
  // chip gets the spinner.
  const [chosenKey, setChosenKey] = useState("");
  // Has to stay below the hooks, which React needs in the same order at each render, also when the
  // first reaction arrives later.
  if (groups.length === 0) return null;

  function handleChoice({ key, emoji }: ReactionGroup) {
    // A second reaction would be dropped anyway. Without this the spinner would still jump to the
    // other chip.
    if (isReacting) return;
    setChosenKey(key);
    // A chip exists only once likes are known, so the reaction goes out without asking relays
    // first.
    react(emoji, { showFor: SPINNER_LIMIT_MS, isStatsFetchSkipped: true });
  }
  return (
    <div className={joinClasses("top-list", scrollAreaClassName)}>
      <div className={joinClasses("top-list-content", contentClassName)}>
        {groups.map((group) => (
          <ReactionChip
            key={group.key}
            group={group}
            isOwn={pubkey !== null && group.pubkeys.has(pubkey)}
            isBusy={isReacting && chosenKey === group.key}
            onChoice={() => handleChoice(group)}
          />
        ))}
      </div>
    </div>
  );
}

interface ReactionChipProps {
  group: ReactionGroup;
  isOwn: boolean;
  isBusy: boolean;
  onChoice: () => void;
}

function ReactionChip({ group: { emoji, pubkeys }, isOwn, isBusy, onChoice }: ReactionChipProps) {
  const { phase, handlers } = usePress({
    // With a pointer a short press is too easily made by mistake.
    onPress: ({ isByKeyboard }) => isByKeyboard && onChoice(),
    // Reaching the delay does nothing yet. The reaction is sent when the user lets go.
    onHold: () => {},
    onHeldRelease: onChoice,
    holdDelay: HOLD_DELAY_MS,
  });
  return (
    <button
      type="button"
      className="chip reaction-chip"
      aria-pressed={isOwn}
      disabled={isOwn}
      data-phase={phase}
      {...handlers}
    >
      {isBusy ? <Spinner /> : <Emoji emoji={emoji} classNames={{ text: "reaction-chip-emoji" }} />}
      <span>{pubkeys.size}</span>
    </button>
  );
}
