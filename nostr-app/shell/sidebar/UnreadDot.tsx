import type { ReactNode } from "react";
import "./UnreadDot.css";

/** Marks an icon behind which something unread waits. */
export const UnreadDot = ({ isShown, children }: { isShown: boolean; children: ReactNode }) => (
  <i className="unread-dot" data-shown={isShown || undefined}>
    {children}
  </i>
);
