/*
 * Lets a conversation row be dragged left by touch to uncover a delete button. A touch start notes
 * the finger and the row's offset, moves first settle on a direction and then drag the row, and
 * the end snaps it open or shut. The gesture lives in a ref because it changes without a render;
 * the offset is state because it is drawn.
 */
import { Trash2 } from "lucide-react";
import { type TouchEvent, useRef, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isPageEnlarged } from "../../services/util/viewport.ts";
import type { ConversationItemProps } from "./ConversationList.tsx";
import { ConversationPreview } from "./ConversationPreview.tsx";
import "./SwipeableConversationItem.css";

const BUTTON_WIDTH = 80;
/**
 * The row can be pulled to -120, past the -80 at which it rests open.
 */
const MAX_OFFSET = 1.5 * BUTTON_WIDTH;
/** A finger that has moved no further may still mean to press. */
const SLOP = 5;

interface Gesture {
  x: number;
  y: number;
  /**
   * A drag on an open row goes on from where it rests: -80 with the finger 30 to the right gives
   * -50.
   */
  startOffset: number;
  /**
   * Unset until the finger leaves the slop, then fixed until the gesture ends.
   */
  direction?: "horizontal" | "vertical";
}

/** A conversation that slides aside under the finger, to the left, and shows what deletes it. */
export function SwipeableConversationItem(props: ConversationItemProps) {
  const { conversation, onClick, onDelete, onSwipeStateChange } = props;
  const t = useMessages();
  const gesture = useRef<Gesture>(undefined);
  const [row, setRow] = useState({ offset: 0, isMoving: false });
  const moveTo = (offset: number, isMoving = false) => setRow({ offset, isMoving });

  function handleStart({ touches }: TouchEvent) {
    const touch = touches[0];
    if (touch && !isPageEnlarged())
      gesture.current = { x: touch.clientX, y: touch.clientY, startOffset: row.offset };
  }

  function handleMove({ touches }: TouchEvent) {
    const touch = touches[0];
    const { current } = gesture;
    if (!touch || !current) return;
    const [dx, dy] = [touch.clientX - current.x, touch.clientY - current.y];
    if (!current.direction) {
      if (Math.max(Math.abs(dx), Math.abs(dy)) <= SLOP) return;
      // A tie counts as vertical, which leaves the row where it is.
      current.direction = Math.abs(dx) > Math.abs(dy) ? "horizontal" : "vertical";
      // False goes out when a horizontal swipe begins, true when it ends; presses and vertical
      // moves report nothing.
      if (current.direction === "horizontal") onSwipeStateChange?.(false);
      return;
    }
    if (current.direction === "vertical") return;
    moveTo(Math.max(-MAX_OFFSET, Math.min(0, current.startOffset + dx)), true);
  }

  function handleEnd() {
    const wasHorizontal = gesture.current?.direction === "horizontal";
    gesture.current = undefined;
    // A plain press must not move the row here, since the click that follows reads the offset to
    // choose between opening the conversation and sliding back.
    if (!wasHorizontal) return;
    onSwipeStateChange?.(true);
    // More than half the button has to show: -41 snaps to -80, -40 goes back to 0.
    moveTo(row.offset < -BUTTON_WIDTH / 2 ? -BUTTON_WIDTH : 0);
  }

  return (
    <div className="swipe-row">
      <div
        className="swipe-row-content"
        data-moving={row.isMoving || undefined}
        style={{ translate: `${row.offset}px` }}
        onTouchStart={handleStart}
        onTouchMove={handleMove}
        onTouchEnd={handleEnd}
        onTouchCancel={handleEnd}
      >
        <ConversationPreview
          conversation={conversation}
          onClick={() => (row.offset === 0 ? onClick() : moveTo(0))}
        />
      </div>
      {/* The keys and screen readers find it without a swipe. */}
      <button
        type="button"
        aria-label={t("Delete conversation")}
        onFocus={({ currentTarget }) => currentTarget.matches(":focus-visible") && moveTo(-BUTTON_WIDTH)}
        onBlur={() => moveTo(0)}
        onClick={() => {
          moveTo(0);
          onDelete();
        }}
      >
        <Trash2 aria-hidden />
        {t("Delete")}
      </button>
    </div>
  );
}
