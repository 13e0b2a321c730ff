import { Pin } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { type MouseEvent, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { usePinList } from "../../providers/contexts/PinListContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import "./PinnedLabel.css";

/** Says that a note is pinned to its author's profile; the author takes it off here. */
export function PinnedLabel({ event }: { event: NostrEvent }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  if (event.pubkey === pubkey) return <UnpinButton event={event} />;
  return (
    <div className="pinned-label">
      <Pin aria-hidden />
      {t("Pinned")}
    </div>
  );
}

function UnpinButton({ event }: { event: NostrEvent }) {
  const t = useMessages();
  const { unpin } = usePinList();
  const [isHovered, setIsHovered] = useState(false);
  const runName = `unpin ${event.id}`;
  const isUnpinning = useIsRunning(runName);

  function handleClick(click: MouseEvent) {
    click.stopPropagation();
    // It has told of its failure itself.
    runOnce(runName, () => unpin(event)).catch(() => {});
  }
  return (
    <button
      type="button"
      className="pinned-label"
      disabled={isUnpinning}
      aria-label={t("Unpin from profile")}
      onPointerEnter={() => setIsHovered(true)}
      onPointerLeave={() => setIsHovered(false)}
      onClick={handleClick}
    >
      {isUnpinning ? <Spinner /> : <Pin aria-hidden />}
      {t(isUnpinning ? "Unpinning" : isHovered ? "Unpin" : "Pinned")}
    </button>
  );
}
