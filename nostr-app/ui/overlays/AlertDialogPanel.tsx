import { AlertDialog as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import { FocusReturn } from "./FocusReturn.tsx";
import { AlertDialogKitContext } from "./kits.ts";
import { OpenerStandIn, type PanelProps } from "./PanelOpener.ts";

/** The window of a question, with the kit around it. */
export function AlertDialogPanel({
  opener,
  isOpen,
  onClose: _,
  className,
  children,
  ...props
}: ComponentProps<typeof Kit.Content> & PanelProps) {
  return (
    <Kit.Root open={isOpen} onOpenChange={opener.changeOpen}>
      <Kit.Trigger asChild>
        <OpenerStandIn opener={opener} />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Overlay className="overlay" />
        <Kit.Content className={joinClasses("dialog", className)} {...props}>
          <AlertDialogKitContext value={Kit}>
            <FocusReturn />
            {children}
          </AlertDialogKitContext>
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
