import { ChevronDown, ChevronUp } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useMemo, useRef, useState } from "react";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useFilteredAllReplies } from "../../../providers/hooks/useFilteredReplies.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { generateBech32IdFromETag } from "../../../services/events/bech32Ids.ts";
import { getEventKey } from "../../../services/events/coordinates.ts";
import { getParentTag } from "../../../services/events/references.ts";
import { toNote } from "../../../services/links.ts";
import { useEntryState } from "../../../ui/lists/useEntryState.ts";
import { useStepwiseItems } from "../../../ui/lists/useStepwiseItems.tsx";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import { ThreadedReply } from "./ThreadedReply.tsx";
import "./replies.css";

const HIGHLIGHT_MS = 1500;
/** More than most threads have. To draw thousands at once would stop the page. */
const SHOWN_STEP = 100;

interface SubReply {
  key: string;
  event: NostrEvent;
  parentKey: string;
  /** Of what it answers, unless that is the reply above the whole list. */
  parentCode: string | undefined;
}

function readSubReplies(events: readonly NostrEvent[], topKey: string): SubReply[] {
  return events.flatMap((event) => {
    const { type, tag = [] } = getParentTag(event) ?? {};
    const parentKey = tag[1];
    if (type !== "e" || !parentKey) return [];
    const parentCode = parentKey === topKey ? undefined : generateBech32IdFromETag(tag);
    return [{ key: getEventKey(event), event, parentKey, parentCode }];
  });
}

interface SubRepliesProps {
  /** The reply that they stand under. */
  parentKey: string;
  opPubkey: string | undefined;
  /** Whether the thread is just being loaded. */
  isStarting: boolean;
}

/** All that an answer has led to, in the order of time. Several hide behind a button. */
export function SubReplies({ parentKey, opPubkey, isStarting }: SubRepliesProps) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { autoLoadProfilePicture } = useContentPolicy();
  const { replies, isUpdating } = useFilteredAllReplies(parentKey);
  const [isExpanded, setIsExpanded] = useEntryState("replies", false);
  const { highlightedKey, addRow, jumpTo } = useJumps();
  const subReplies = useMemo(() => readSubReplies(replies, parentKey), [replies, parentKey]);
  const { visibleItems, restMark } = useStepwiseItems(subReplies, SHOWN_STEP);
  // Whoever reads the only one, or answers it, goes on reading when others join it.
  const isReading = subReplies.length === 1 && !isStarting && !isUpdating;
  if (isReading && !isExpanded) setIsExpanded(true);
  if (subReplies.length === 0) return null;

  function handleParentClick({ parentKey: answeredKey, parentCode }: SubReply) {
    if (!jumpTo(answeredKey) && parentCode) push(toNote(parentCode));
  }
  return (
    <div className="sub-replies">
      {subReplies.length > 1 && (
        <button
          type="button"
          className="sub-replies-toggle"
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {isExpanded ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
          {t(isExpanded ? "Hide replies" : "Show replies")} ({subReplies.length})
        </button>
      )}
      {(isExpanded || subReplies.length === 1) &&
        visibleItems.map((reply) => (
          <div key={reply.key} className="sub-reply" ref={(row) => addRow(reply.key, row)}>
            <ThreadedReply
              event={reply.event}
              opPubkey={opPubkey}
              parentCode={reply.parentCode}
              onParentClick={() => handleParentClick(reply)}
              isHighlighted={reply.key === highlightedKey}
              hideThreadGuide={!autoLoadProfilePicture}
            />
          </div>
        ))}
      {isExpanded && restMark}
    </div>
  );
}

/** Brings a row of the list into view, and marks it for a moment. */
function useJumps() {
  const rows = useRef(new Map<string, HTMLElement>());
  const [highlightedKey, setHighlightedKey] = useState<string>();
  useEffect(() => {
    if (highlightedKey === undefined) return;
    const timer = setTimeout(() => setHighlightedKey(undefined), HIGHLIGHT_MS);
    return () => clearTimeout(timer);
  }, [highlightedKey]);

  return {
    highlightedKey,
    addRow(key: string, row: HTMLElement | null) {
      if (row) rows.current.set(key, row);
      else rows.current.delete(key);
    },
    /** False when there is no such row. */
    jumpTo(key: string): boolean {
      const row = rows.current.get(key);
      row?.scrollIntoView({ behavior: "smooth", block: "nearest" });
      if (row) setHighlightedKey(key);
      return row !== undefined;
    },
  };
}
