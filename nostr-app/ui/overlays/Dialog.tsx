import type { Dialog as Kit } from "radix-ui";
import type { ComponentProps, ReactNode } from "react";
import { joinClasses } from "../joinClasses.ts";
import type { DialogContentProps } from "./DialogPanel.tsx";
import { DialogKitContext, useKit } from "./kits.ts";
import { lazyDialog } from "./lazyDialog.tsx";
import { OverlayFooter, OverlayHeader } from "./OverlayParts.tsx";
import { PanelOpenerContext, usePanelProps } from "./PanelOpener.ts";
import { PanelTrigger } from "./PanelTrigger.tsx";
import { useModalEntry } from "./useModalEntry.ts";
import { useOpenState } from "./useOpenState.ts";
import { usePanelOpening } from "./usePanelOpening.ts";
import "./Dialog.css";

const DialogPanel = lazyDialog(async () => (await import("./DialogPanel.tsx")).DialogPanel);
export const loadDialogCode = DialogPanel.load;

export interface DialogProps {
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (isOpen: boolean) => void;
  children?: ReactNode;
}

/** Back closes it. An owner may keep it open, and hears false once more after each closing. */
export function Dialog({ open, defaultOpen, onOpenChange, children }: DialogProps) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: false });
  return <PanelOpenerContext value={usePanelOpening(isOpen, changeOpen)}>{children}</PanelOpenerContext>;
}

export const DialogTrigger = PanelTrigger;
export const DialogHeader = OverlayHeader;
export const DialogFooter = OverlayFooter;

export function DialogContent(props: DialogContentProps) {
  const panel = usePanelProps();
  return panel && <DialogPanel {...props} {...panel} />;
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Kit.Title>) {
  const { Title } = useKit(DialogKitContext);
  return <Title className={joinClasses("overlay-title", className)} {...props} />;
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Kit.Description>) {
  const { Description } = useKit(DialogKitContext);
  return <Description className={joinClasses("overlay-description", className)} {...props} />;
}
