import { useState } from "react";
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

/** The same for frames of other sites, which would begin anew: one that is there stays when the network changes. */
export function useLastingMediaPermission(
  name: string,
  mustLoad: boolean,
): [isAllowed: boolean, allow: () => void] {
  const [isAllowed, allow] = useMediaPermission(name, mustLoad);
  const [wasAllowed, setWasAllowed] = useState(isAllowed);
  if (isAllowed && !wasAllowed) setWasAllowed(true);
  return [isAllowed || wasAllowed, allow];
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
