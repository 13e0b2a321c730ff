import { Trash2 } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { ConversationItemProps } from "./ConversationList.tsx";
import { ConversationPreview } from "./ConversationPreview.tsx";
import { PointerMenu } from "./PointerMenu.tsx";

/** A conversation that a right click offers to delete. */
export function ContextMenuConversationItem({ conversation, onClick, onDelete }: ConversationItemProps) {
  const t = useMessages();
  const [point, setPoint] = useState<{ x: number; y: number } | null>(null);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the key for menus fires this on the button within
    <div
      onContextMenu={(event) => {
        event.preventDefault();
        setPoint({ x: event.clientX, y: event.clientY });
      }}
    >
      <ConversationPreview conversation={conversation} onClick={onClick} />
      {point && (
        <PointerMenu point={point} onClose={() => setPoint(null)}>
          <button type="button" role="menuitem" data-destructive onClick={onDelete}>
            <Trash2 aria-hidden />
            {t("Delete conversation")}
          </button>
        </PointerMenu>
      )}
    </div>
  );
}
