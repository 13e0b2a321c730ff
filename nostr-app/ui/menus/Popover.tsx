import { type Popover as Kit, Slot } from "radix-ui";
import type { ComponentProps, ReactNode } from "react";
import type { DialogProps } from "../overlays/Dialog.tsx";
import { lazyDialog } from "../overlays/lazyDialog.tsx";
import { PanelOpenerContext, usePanelOpener, usePanelProps } from "../overlays/PanelOpener.ts";
import { PanelTrigger } from "../overlays/PanelTrigger.tsx";
import { useModalEntry } from "../overlays/useModalEntry.ts";
import { useOpenState } from "../overlays/useOpenState.ts";
import { usePanelOpening } from "../overlays/usePanelOpening.ts";
import { OutsideLayer } from "./OutsideLayer.tsx";
import "./Panel.css";

const PopoverPanel = lazyDialog(async () => (await import("./PopoverPanel.tsx")).PopoverPanel);

/** Back closes it, and so does a press beside it, which does nothing else. The page can still be scrolled. */
export function Popover({ open, defaultOpen, onOpenChange, children }: DialogProps) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: true });
  return (
    <PanelOpenerContext value={usePanelOpening(isOpen, changeOpen)}>
      {isOpen && <OutsideLayer onClose={() => changeOpen(false)} />}
      {children}
    </PanelOpenerContext>
  );
}

export const PopoverTrigger = PanelTrigger;

/** Beside it the panel opens, when its owner says so. */
export function PopoverAnchor({ children }: { children: ReactNode }) {
  const { element } = usePanelOpener();
  return <Slot.Root ref={element}>{children}</Slot.Root>;
}

/** Takes the focus only when a key has opened it. */
export function PopoverContent(props: ComponentProps<typeof Kit.Content>) {
  const panel = usePanelProps();
  return panel && <PopoverPanel {...props} {...panel} />;
}
