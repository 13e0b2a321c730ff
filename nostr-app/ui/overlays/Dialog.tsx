import { X } from "lucide-react";
import { Dialog as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../controls/Button.tsx";
import { joinClasses } from "../joinClasses.ts";
import { FocusReturn } from "./FocusReturn.tsx";
import {
  keepOpenForOtherPresses,
  keepOpenWhileComposing,
  OverlayFooter,
  OverlayHeader,
} from "./OverlayParts.tsx";
import { useModalEntry } from "./useModalEntry.ts";
import { useOpenState } from "./useOpenState.ts";
import "./Dialog.css";

/** Back closes it. An owner may keep it open, and hears false once more after each closing. */
export function Dialog({ open, defaultOpen, onOpenChange, ...props }: ComponentProps<typeof Kit.Root>) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: false });
  return <Kit.Root open={isOpen} onOpenChange={changeOpen} {...props} />;
}

export const DialogTrigger = Kit.Trigger;
export const DialogClose = Kit.Close;
export const DialogHeader = OverlayHeader;
export const DialogFooter = OverlayFooter;

export function DialogOverlay({ className, ...props }: ComponentProps<typeof Kit.Overlay>) {
  return <Kit.Overlay className={joinClasses("overlay", className)} {...props} />;
}

interface DialogContentProps extends ComponentProps<typeof Kit.Content> {
  withoutClose?: boolean;
}

export function DialogContent({
  withoutClose = false,
  className,
  children,
  onInteractOutside,
  onEscapeKeyDown,
  ...props
}: DialogContentProps) {
  const t = useMessages();
  return (
    <Kit.Portal>
      <DialogOverlay />
      <Kit.Content
        className={joinClasses("dialog", className)}
        aria-describedby={undefined}
        onInteractOutside={(event) => {
          keepOpenForOtherPresses(event);
          onInteractOutside?.(event);
        }}
        onEscapeKeyDown={(event) => {
          keepOpenWhileComposing(event);
          onEscapeKeyDown?.(event);
        }}
        {...props}
      >
        <FocusReturn />
        {children}
        {!withoutClose && (
          <Kit.Close asChild>
            <Button variant="ghost" size="icon" className="dialog-close" aria-label={t("Close")}>
              <X aria-hidden />
            </Button>
          </Kit.Close>
        )}
      </Kit.Content>
    </Kit.Portal>
  );
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Kit.Title>) {
  return <Kit.Title className={joinClasses("overlay-title", className)} {...props} />;
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Kit.Description>) {
  return <Kit.Description className={joinClasses("overlay-description", className)} {...props} />;
}
