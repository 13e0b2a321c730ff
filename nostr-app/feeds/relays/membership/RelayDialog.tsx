import type { ReactNode } from "react";
import { DialogHeader } from "../../../ui/overlays/Dialog.tsx";
import { ResponsiveDialog } from "../../../ui/overlays/ResponsiveDialog.tsx";
import "./RelayMembership.css";

export interface RelayDialogState {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
}

interface RelayDialogProps extends RelayDialogState {
  title: string;
  description: string;
  children: ReactNode;
}

/** A dialog that says what it is for. */
export function RelayDialog({ title, description, children, ...state }: RelayDialogProps) {
  return (
    <ResponsiveDialog title={title} {...state}>
      <div className="relay-dialog">
        <DialogHeader>
          <p className="overlay-title" aria-hidden>
            {title}
          </p>
          <p className="overlay-description">{description}</p>
        </DialogHeader>
        {children}
      </div>
    </ResponsiveDialog>
  );
}
