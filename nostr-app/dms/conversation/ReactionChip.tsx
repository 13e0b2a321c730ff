/*
 * Draws a reaction as a button that has to be held before it does anything. Pressing by mouse,
 * touch or key starts a timer, and letting go once it has run out sends the same emoji through
 * onReact. Letting go earlier, leaving the chip or losing focus returns it to rest without
 * sending. The phase is also written to the element as data-phase.
 */
import { type TouchEvent, useEffect, useRef, useState } from "react";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import type { DmReactionSummary } from "./messageGroups.ts";
import "./ReactionChip.css";

/**
 * Let go after 500 ms, the chip does nothing; after 900 ms it reacts.
 */
const ARMED_AFTER_MS = 800;

interface ReactionChipProps {
  summary: DmReactionSummary;
  onReact: (emoji: string | EmojiInfo) => void;
}

/** A reaction with its number. Held for a moment, it adds the same one. */
export function ReactionChip({ summary, onReact }: ReactionChipProps) {
  const { emoji: text, count, hasOwn, emojiTag } = summary;
  const [phase, setPhase] = useState<"rest" | "pressed" | "armed">("rest");
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const [custom] = getEmojiInfosFromEmojiTags(emojiTag ? [emojiTag] : []);
  // The tag is used only if its shortcode matches the text: ":goat:" with a tag for goat gives the
  // custom emoji, with any other tag the bare text.
  const emoji = custom && `:${custom.shortcode}:` === text ? custom : text;

  // Clears the old timer first, so that two presses in a row can't leave one running that nobody
  // can stop. Repeated keydown events of a held key don't get here, or they would start the wait
  // again and again.
  function press() {
    clearTimeout(timer.current);
    setPhase("pressed");
    timer.current = setTimeout(() => setPhase("armed"), ARMED_AFTER_MS);
  }
  function rest() {
    clearTimeout(timer.current);
    setPhase("rest");
  }
  // After a move off the chip the phase is "rest", so letting go there sends nothing.
  function release() {
    if (phase === "armed") onReact(emoji);
    rest();
  }
  function handleTouchMove({ touches, currentTarget }: TouchEvent) {
    // A touch keeps reporting to the element it began on, even when the finger has left it. There
    // is no leave event as with the mouse, hence the comparison with the chip's edges.
    const touch = touches[0];
    const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
    const isInside =
      touch &&
      touch.clientX >= left &&
      touch.clientX <= right &&
      touch.clientY >= top &&
      touch.clientY <= bottom;
    if (!isInside) rest();
  }
  return (
    <button
      type="button"
      className="reaction-chip"
      data-own={hasOwn || undefined}
      data-phase={phase}
      aria-label={`${text} ${count}`}
      onKeyDown={({ key, repeat }) => (key === "Enter" || key === " ") && !repeat && press()}
      onKeyUp={release}
      onBlur={rest}
      onMouseDown={(event) => event.button === 0 && press()}
      onMouseUp={release}
      onMouseLeave={rest}
      onTouchStart={press}
      onTouchEnd={(event) => {
        // Otherwise the mouse events that follow would begin anew.
        if (event.cancelable) event.preventDefault();
        release();
      }}
      onTouchCancel={rest}
      onTouchMove={handleTouchMove}
      onClick={(event) => event.stopPropagation()}
    >
      <span>
        <Emoji emoji={emoji} />
      </span>
      {count > 1 && count}
    </button>
  );
}
