import { Switch as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./Switch.css";

export function Switch({ className, ...props }: ComponentProps<typeof Kit.Root>) {
  return (
    <Kit.Root className={joinClasses("switch", className)} {...props}>
      <Kit.Thumb className="switch-knob" />
    </Kit.Root>
  );
}
