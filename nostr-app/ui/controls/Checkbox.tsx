/*
 * Dresses the Radix checkbox and puts a check mark inside.
 */
import { Check } from "lucide-react";
import { Checkbox as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./Checkbox.css";

/** `data-state` tells siblings whether it is checked. */
export function Checkbox({ className, ...props }: ComponentProps<typeof Kit.Root>) {
  // The kit draws the indicator only while the box is checked or indeterminate, so both show the
  // same mark.
  return (
    <Kit.Root className={joinClasses("checkbox", className)} {...props}>
      <Kit.Indicator>
        <Check aria-hidden />
      </Kit.Indicator>
    </Kit.Root>
  );
}
