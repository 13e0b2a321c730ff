/*
 * Lets the user choose a skin tone from a row of hands that is folded to the current one until it
 * is pressed. The value belongs to the parent; only the folding is state here.
 */
import { useEffect, useRef, useState } from "react";
import "./SkinToneSelect.css";

/**
 * The place in the list is the tone: 0 is the hand without a tone, 5 the darkest.
 */
const HANDS = ["✋", "✋🏻", "✋🏼", "✋🏽", "✋🏾", "✋🏿"];

interface SkinToneSelectProps {
  /** From 0, which is none, to 5. */
  value: number;
  onChange: (tone: number) => void;
}

/** One hand, and all six when it is pressed. */
export function SkinToneSelect({ value, onChange }: SkinToneSelectProps) {
  const [isExpanded, setIsExpanded] = useState(false);
  const box = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (!isExpanded) return;
    // Listens in the capture phase, so a handler further in that stops the event can't keep the
    // row open. Presses inside the box are left to handleClick.
    const collapse = ({ target }: PointerEvent) => {
      if (!(target instanceof Node) || !box.current?.contains(target)) setIsExpanded(false);
    };
    document.addEventListener("pointerdown", collapse, true);
    return () => document.removeEventListener("pointerdown", collapse, true);
  }, [isExpanded]);

  // The first press only unfolds. The second folds again and reports its hand, even if that is the
  // current one.
  function handleClick(tone: number) {
    setIsExpanded(!isExpanded);
    if (isExpanded) onChange(tone);
  }
  return (
    <div ref={box} className="skin-tones" data-expanded={isExpanded || undefined}>
      {HANDS.map((hand, tone) => (
        <button
          key={hand}
          type="button"
          hidden={!isExpanded && tone !== value}
          aria-label={hand}
          {...(isExpanded ? { "aria-pressed": tone === value } : { "aria-expanded": false })}
          onClick={() => handleClick(tone)}
        >
          {hand}
        </button>
      ))}
    </div>
  );
}
