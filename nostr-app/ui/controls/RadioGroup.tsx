/*
 * Dresses the Radix radio group and its items; the group holds the value.
 */
import { RadioGroup as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./RadioGroup.css";

export function RadioGroup({ className, ...props }: ComponentProps<typeof Kit.Root>) {
  return <Kit.Root className={joinClasses("radio-group", className)} {...props} />;
}

/**
 * Must stand in a `RadioGroup`. The dot is drawn only while this item's value is the chosen one.
 */
export function RadioGroupItem({ className, ...props }: ComponentProps<typeof Kit.Item>) {
  return (
    <Kit.Item className={joinClasses("radio-item", className)} {...props}>
      <Kit.Indicator className="radio-dot" />
    </Kit.Item>
  );
}
