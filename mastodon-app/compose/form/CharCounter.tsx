/*
 * Shows the room left as a ring and a number, from the count that ComposeForm writes into the
 * shared states whenever its text or warning changes.
 */
import { useSnapshot } from "valtio";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { getNumberFormat } from "../../core/kit/numbers.ts";
import { states } from "../../core/state/states.ts";
import "./CharCounter.css";

export interface CharCounterProps {
  maxCharacters?: number;
  hidden?: boolean;
}

/**
 * The bounds are tried from the lowest up. Of 500 characters, 480 used leave 20 and give
 * "warning", 500 leave 0 and give "danger", 510 leave -10 and give "explode".
 */
function getLevel(remaining: number): string {
  if (remaining <= -10) return "explode";
  if (remaining <= 0) return "danger";
  return remaining <= 20 ? "warning" : "";
}

/** How much room is left, as a ring that fills and a number. */
export function CharCounter({ maxCharacters = 500, hidden }: CharCounterProps) {
  const { composerCharacterCount: count = 0 } = useSnapshot(states);
  // This return stands after useSnapshot because a hook has to run in every drawing, hidden or
  // not.
  if (hidden) return <span class="char-counter" hidden />;
  const remaining = maxCharacters - count;
  return (
    <span
      class={`char-counter ${getLevel(remaining)}`}
      title={`${remaining}/${maxCharacters}`}
      style={{ "--percentage": (count / maxCharacters) * 100 }}
    >
      <meter value={count} max={maxCharacters} />
      <span class="counter">
        {getNumberFormat(getInterfaceLanguage(), { useGrouping: false }).format(remaining)}
      </span>
    </span>
  );
}
