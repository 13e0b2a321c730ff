import { X } from "lucide-react";
import { Dialog as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../controls/Button.tsx";
import { joinClasses } from "../joinClasses.ts";
import { FocusReturn } from "./FocusReturn.tsx";
import { DialogKitContext } from "./kits.ts";
import { createClosingHandlers } from "./OverlayParts.tsx";
import { OpenerStandIn, type PanelProps } from "./PanelOpener.ts";

export interface DialogContentProps extends ComponentProps<typeof Kit.Content> {
  withoutClose?: boolean;
}

/** The window of a dialog, with the kit around it. */
export function DialogPanel({
  opener,
  isOpen,
  onClose: _,
  withoutClose = false,
  className,
  children,
  onInteractOutside,
  onEscapeKeyDown,
  ...props
}: DialogContentProps & PanelProps) {
  const t = useMessages();
  return (
    <Kit.Root open={isOpen} onOpenChange={opener.changeOpen}>
      <Kit.Trigger asChild>
        <OpenerStandIn opener={opener} />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Overlay className="overlay" />
        <Kit.Content
          className={joinClasses("dialog", className)}
          {...createClosingHandlers({ onInteractOutside, onEscapeKeyDown })}
          {...props}
        >
          <DialogKitContext value={Kit}>
            <FocusReturn />
            {children}
            {!withoutClose && (
              <Kit.Close asChild>
                <Button variant="ghost" size="icon" className="dialog-close" aria-label={t("Close")}>
                  <X aria-hidden />
                </Button>
              </Kit.Close>
            )}
          </DialogKitContext>
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
