import type { AlertDialog as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { type ButtonLook, buttonVariants } from "../controls/buttonVariants.ts";
import { joinClasses } from "../joinClasses.ts";
import { Dialog, type DialogProps } from "./Dialog.tsx";
import { AlertDialogKitContext, useKit } from "./kits.ts";
import { lazyDialog } from "./lazyDialog.tsx";
import { OverlayFooter, OverlayHeader } from "./OverlayParts.tsx";
import { usePanelProps } from "./PanelOpener.ts";

const AlertDialogPanel = lazyDialog(async () => (await import("./AlertDialogPanel.tsx")).AlertDialogPanel);

/** A question that a press beside it doesn't close. Back means no. */
export const AlertDialog = (props: DialogProps) => <Dialog {...props} />;

export function AlertDialogContent(props: ComponentProps<typeof Kit.Content>) {
  const panel = usePanelProps();
  return panel && <AlertDialogPanel {...props} {...panel} />;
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
  const { Title } = useKit(AlertDialogKitContext);
  return <Title className={joinClasses("overlay-title", className)} {...props} />;
}

export function AlertDialogDescription({ className, ...props }: ComponentProps<typeof Kit.Description>) {
  const { Description } = useKit(AlertDialogKitContext);
  return <Description className={joinClasses("overlay-description", className)} {...props} />;
}

export function AlertDialogAction({
  className,
  variant,
  size,
  ...props
}: ComponentProps<typeof Kit.Action> & ButtonLook) {
  const { Action } = useKit(AlertDialogKitContext);
  return <Action className={joinClasses(buttonVariants({ variant, size }), className)} {...props} />;
}

export function AlertDialogCancel({
  className,
  variant = "outline",
  size,
  ...props
}: ComponentProps<typeof Kit.Cancel> & ButtonLook) {
  const { Cancel } = useKit(AlertDialogKitContext);
  return <Cancel className={joinClasses(buttonVariants({ variant, size }), className)} {...props} />;
}
