import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useEntryState } from "../../ui/lists/useEntryState.ts";
import "./ClickToLoad.css";

/**
 * Whether a medium may load: the user's setting lets it, its owner insists, or somebody has pressed the line that stands
 * in its place. `name` tells the media of one note apart.
 */
export function useMediaPermission(name: string, mustLoad: boolean): [isAllowed: boolean, allow: () => void] {
  const { autoLoadMedia } = useContentPolicy();
  const [isWanted, setIsWanted] = useEntryState(`load ${name}`, false);
  return [mustLoad || autoLoadMedia || isWanted, () => setIsWanted(true)];
}

interface ClickToLoadProps {
  text: string;
  onLoad: () => void;
}

/** Stands in the place of a medium that doesn't load by itself. */
export function ClickToLoad({ text, onLoad }: ClickToLoadProps) {
  return (
    <button
      type="button"
      className="click-to-load"
      onClick={(event) => {
        event.stopPropagation();
        onLoad();
      }}
    >
      [{text}]
    </button>
  );
}
