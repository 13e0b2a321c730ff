/*
 * Shows what stands above a note in two ways: as one-line previews of root and parent, whose fetch
 * state the caller hands in, or as a chain of full cards that each fetch their own note. Both
 * start from the same place in the thread; the chain also subscribes to the thread and takes in
 * ancestors as they become known.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { useAncestorChain } from "../../../providers/hooks/threadHooks.ts";
import { getEventKey } from "../../../services/events/coordinates.ts";
import { useThreadSubscription } from "../useThreadSubscription.ts";
import { ParentNotePreview } from "./ParentNotePreview.tsx";
import { ThreadChainItem } from "./ThreadChainItem.tsx";
import { createThreadChain, isDirectReplyToRoot, type ThreadPlace } from "./threadPlace.ts";
import "./thread.css";

interface FoundEvent {
  event: NostrEvent | undefined;
  isFetching: boolean;
  isSilent: boolean;
}

interface ParentPreviewsProps {
  place: ThreadPlace;
  root: FoundEvent;
  parent: FoundEvent;
}

/** Root and parent of a note, a line each. */
export function ParentPreviews({ place, root, parent }: ParentPreviewsProps) {
  const { rootCode, rootKey, parentCode, parentKey } = place;
  // A root code without a parent code shows nothing either.
  if (!parentCode) return null;
  return (
    <div className="parent-notes">
      {rootCode && rootKey !== parentKey && (
        <ParentNotePreview
          {...root}
          code={rootCode}
          hasGap={!parent.isFetching && !isDirectReplyToRoot(root.event, parent.event)}
        />
      )}
      <ParentNotePreview {...parent} code={parentCode} />
    </div>
  );
}

interface ThreadChainProps {
  event: NostrEvent;
  place: ThreadPlace;
  opPubkey: string | undefined;
}

/** All notes above one, in full. Those in between show once the thread has loaded. */
export function ThreadChain({ event, place, opPubkey }: ThreadChainProps) {
  // Called for its effect: the hook tries a failed load again by itself, so its state is not
  // needed here.
  useThreadSubscription(event);
  const ancestorKeys = useAncestorChain(getEventKey(event), place.rootKey ?? "");
  // `place` counts by identity, so a caller that builds it anew for each render has the chain
  // worked out again.
  const chain = useMemo(() => createThreadChain(place, ancestorKeys), [place, ancestorKeys]);
  return (
    <div className="thread-chain">
      {chain.map(({ key, id }) => (
        <ThreadChainItem key={key} id={id} opPubkey={opPubkey} />
      ))}
    </div>
  );
}
