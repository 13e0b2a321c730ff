import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  MouseSensor,
  TouchSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import {
  arrayMove,
  horizontalListSortingStrategy,
  SortableContext,
  sortableKeyboardCoordinates,
} from "@dnd-kit/sortable";
import { AttachmentThumbnail } from "./AttachmentThumbnail.tsx";
import type { DmAttachment } from "./useAttachments.ts";
import "./AttachmentStrip.css";

interface AttachmentStripProps {
  attachments: DmAttachment[];
  onReorder: (attachments: DmAttachment[]) => void;
  onRemove: (id: string) => void;
}

/** The files of the message, in the order in which they are sent. */
export function AttachmentStrip({ attachments, onReorder, onRemove }: AttachmentStripProps) {
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 5 } }),
    // A finger that doesn't wait scrolls the strip.
    useSensor(TouchSensor, { activationConstraint: { delay: 250, tolerance: 5 } }),
    useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
  );

  function handleDragEnd({ active, over }: DragEndEvent) {
    const [from, to] = [active.id, over?.id].map((id) => attachments.findIndex((entry) => entry.id === id));
    if (from !== undefined && to !== undefined && from >= 0 && to >= 0) {
      onReorder(arrayMove(attachments, from, to));
    }
  }
  return (
    <DndContext sensors={sensors} collisionDetection={closestCenter} onDragEnd={handleDragEnd}>
      <SortableContext items={attachments} strategy={horizontalListSortingStrategy}>
        <ul className="attachment-strip">
          {attachments.map((attachment) => (
            <AttachmentThumbnail key={attachment.id} attachment={attachment} onRemove={onRemove} />
          ))}
        </ul>
      </SortableContext>
    </DndContext>
  );
}
