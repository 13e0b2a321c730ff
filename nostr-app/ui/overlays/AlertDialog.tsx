import { AlertDialog as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { type ButtonLook, buttonVariants } from "../controls/buttonVariants.ts";
import { joinClasses } from "../joinClasses.ts";
import { FocusReturn } from "./FocusReturn.tsx";
import { OverlayFooter, OverlayHeader } from "./OverlayParts.tsx";
import { useModalEntry } from "./useModalEntry.ts";
import { useOpenState } from "./useOpenState.ts";
import "./Dialog.css";

/** A question that a press beside it doesn't close. Back means no. */
export function AlertDialog({ open, defaultOpen, onOpenChange, ...props }: ComponentProps<typeof Kit.Root>) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: false });
  return <Kit.Root open={isOpen} onOpenChange={changeOpen} {...props} />;
}

export const AlertDialogTrigger = Kit.Trigger;

export function AlertDialogContent({ className, children, ...props }: ComponentProps<typeof Kit.Content>) {
  return (
    <Kit.Portal>
      <Kit.Overlay className="overlay" />
      <Kit.Content className={joinClasses("dialog", className)} {...props}>
        <FocusReturn />
        {children}
      </Kit.Content>
    </Kit.Portal>
  );
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<"div">) {
  return <OverlayHeader className={joinClasses("alert-dialog-header", className)} {...props} />;
}
AlertDialogHeader.displayName = "AlertDialogHeader";

export function AlertDialogFooter(props: ComponentProps<"div">) {
  return <OverlayFooter {...props} />;
}
AlertDialogFooter.displayName = "AlertDialogFooter";

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof Kit.Title>) {
  return <Kit.Title className={joinClasses("overlay-title", className)} {...props} />;
}

export function AlertDialogDescription({ className, ...props }: ComponentProps<typeof Kit.Description>) {
  return <Kit.Description className={joinClasses("overlay-description", className)} {...props} />;
}

export function AlertDialogAction({
  className,
  variant,
  size,
  ...props
}: ComponentProps<typeof Kit.Action> & ButtonLook) {
  return <Kit.Action className={joinClasses(buttonVariants({ variant, size }), className)} {...props} />;
}

export function AlertDialogCancel({
  className,
  variant = "outline",
  size,
  ...props
}: ComponentProps<typeof Kit.Cancel> & ButtonLook) {
  return <Kit.Cancel className={joinClasses(buttonVariants({ variant, size }), className)} {...props} />;
}
