import { HoverCard as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./Panel.css";

export const HoverCard = Kit.Root;
export const HoverCardTrigger = Kit.Trigger;

export function HoverCardContent({
  className,
  align = "center",
  sideOffset = 4,
  ...props
}: ComponentProps<typeof Kit.Content>) {
  return (
    <Kit.Content
      className={joinClasses("panel hover-card-panel", className)}
      align={align}
      sideOffset={sideOffset}
      collisionPadding={10}
      {...props}
    />
  );
}
