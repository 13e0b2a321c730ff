/*
 * Shows a button for each group of kinds and reports a new list when one is pressed. It holds no
 * state: a press changes nothing on screen until the parent passes the new `kinds` back.
 */
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { hasGroup, kindFilterGroups, toggleGroup } from "./kindFilterGroups.ts";
import "./KindGroupToggles.css";

interface KindGroupTogglesProps {
  kinds: readonly number[];
  onChange: (kinds: number[]) => void;
}

/** Chooses what a feed shows. */
export function KindGroupToggles({ kinds, onChange }: KindGroupTogglesProps) {
  const t = useMessages();
  return (
    <div className="kind-groups">
      {kindFilterGroups.map((group) => (
        <button
          key={group.label}
          type="button"
          className="kind-group"
          aria-pressed={hasGroup(kinds, group)}
          onClick={() => onChange(toggleGroup(kinds, group))}
        >
          <b>{t(group.label)}</b>
          <small>kind {group.kinds.join(", ")}</small>
        </button>
      ))}
    </div>
  );
}
