import { useLayoutEffect, useRef } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { ListEntry } from "../../../ui/lists/ListEntry.tsx";
import { useDeepBrowsing } from "../../../ui/navigation/DeepBrowsing.tsx";
import { isNewNotification } from "../service/countNewNotifications.ts";
import type { TimeGroup } from "./groupNotificationsByTime.ts";
import { NotificationEntry } from "./NotificationEntry.tsx";
import "./NotificationGroup.css";

/** The heading of a stretch of time. It stays in view while one reads what belongs to it. */
export function NotificationGroupHeader({ label }: { label: string }) {
  const t = useMessages();
  const { deepBrowsing } = useDeepBrowsing();
  return (
    <h2 className="notification-group-header" data-high={deepBrowsing || undefined}>
      {t(label)}
    </h2>
  );
}

interface NotificationGroupProps {
  group: TimeGroup;
  /** Seconds. */
  lastReadAt: number;
}

export function NotificationGroup({ group, lastReadAt }: NotificationGroupProps) {
  const entries = useRef<HTMLDivElement>(null);
  // Each row finds out by itself whether there is something to show, and one far out of view keeps its height.
  useLayoutEffect(() => {
    const element = entries.current;
    if (!element) return;
    const observer = new ResizeObserver(() => {
      // While another page is on view nothing has a height. Without its heading the list would come back too short.
      if (!element.checkVisibility()) return;
      element.parentElement?.toggleAttribute("data-empty", element.offsetHeight === 0);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return (
    <section className="notification-group">
      <NotificationGroupHeader label={group.label} />
      <div ref={entries}>
        {group.items.map((event) => (
          <ListEntry key={event.id} name={event.id}>
            <NotificationEntry notification={event} isNew={isNewNotification(event, lastReadAt)} />
          </ListEntry>
        ))}
      </div>
    </section>
  );
}
