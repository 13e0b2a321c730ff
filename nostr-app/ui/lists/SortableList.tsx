import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  type Modifier,
  PointerSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import {
  arrayMove,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from "@dnd-kit/sortable";
import { GripVertical } from "lucide-react";
import type { ReactNode } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./SortableList.css";

/** A row moves up and down, as far as its list reaches. */
const keepInList: Modifier = ({ transform, draggingNodeRect: row, containerNodeRect: list }) => {
  if (!row || !list) return { ...transform, x: 0 };
  const y = Math.min(Math.max(transform.y, list.top - row.top), list.bottom - row.bottom);
  return { ...transform, x: 0, y };
};

interface SortableListProps<T extends { id: string }> {
  items: readonly T[];
  /** Gets the items in their new order, once one was dropped at another place. */
  onReorder: (items: T[]) => void;
  /** Pixels that the pointer moves before its row does. */
  dragDistance?: number;
  /** Draws a `SortableRow` for each item. */
  children: (item: T) => ReactNode;
}

/** Rows that people put in order, by pointer or with the keys. */
export function SortableList<T extends { id: string }>(props: SortableListProps<T>) {
  const { items, onReorder, dragDistance = 4, children } = props;
  const sensors = useSensors(
    useSensor(PointerSensor, { activationConstraint: { distance: dragDistance } }),
    useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
  );

  function handleDragEnd({ active, over }: DragEndEvent) {
    const from = items.findIndex(({ id }) => id === active.id);
    const to = items.findIndex(({ id }) => id === over?.id);
    if (from >= 0 && to >= 0 && from !== to) onReorder(arrayMove([...items], from, to));
  }
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={closestCenter}
      modifiers={[keepInList]}
      onDragEnd={handleDragEnd}
    >
      <SortableContext items={[...items]} strategy={verticalListSortingStrategy}>
        <div className="sortable-list">{items.map(children)}</div>
      </SortableContext>
    </DndContext>
  );
}

interface SortableRowProps {
  id: string;
  /** What a screen reader calls the handle. */
  label: string;
  className?: string;
  children: ReactNode;
}

export function SortableRow({ id, label, className, children }: SortableRowProps) {
  const { setNodeRef, attributes, listeners, transform, transition, isDragging } = useSortable({ id });
  return (
    <div
      ref={setNodeRef}
      className={joinClasses("sortable-row", className)}
      data-dragged={isDragging || undefined}
      style={{ translate: transform ? `0 ${transform.y}px` : undefined, transition }}
    >
      {/* A drawer must not close while somebody drags. */}
      <button
        type="button"
        className="sortable-handle"
        aria-label={label}
        data-drawer-swipe-lock
        {...attributes}
        {...listeners}
      >
        <GripVertical aria-hidden />
      </button>
      {children}
    </div>
  );
}
