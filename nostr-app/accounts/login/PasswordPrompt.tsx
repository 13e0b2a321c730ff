/*
 * Puts a password question into a dialog and reports the answer through callbacks: onConfirm with
 * a password that isn't empty, or onCancel. It doesn't close itself, because open belongs to the
 * caller, who has to change it or stop rendering the prompt after either callback.
 */
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../ui/overlays/Dialog.tsx";
import { TextField } from "../forms/TextField.tsx";

export interface PasswordPromptProps {
  open: boolean;
  title?: string;
  description?: string;
  onConfirm: (password: string) => void;
  onCancel: () => void;
}

/**
 * Keeps the typed password in its own state, so a newly mounted form starts empty.
 */
function PasswordForm({ title, description, onConfirm, onCancel }: Omit<PasswordPromptProps, "open">) {
  const t = useMessages();
  const [password, setPassword] = useState("");
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        // React passes a submit event up the component tree, even out of a portal. Without this, a
        // login form that has the prompt among its children would be submitted too.
        event.stopPropagation();
        if (password) onConfirm(password);
      }}
    >
      <DialogHeader>
        <DialogTitle>{title ?? t("Enter Password")}</DialogTitle>
        {description && <DialogDescription>{description}</DialogDescription>}
      </DialogHeader>
      <TextField
        isSecret
        autoFocus
        autoComplete="current-password"
        placeholder={t("Password")}
        value={password}
        onChange={setPassword}
      />
      <DialogFooter>
        <Button variant="secondary" onClick={onCancel}>
          {t("Cancel")}
        </Button>
        <Button type="submit" disabled={!password}>
          {t("Confirm")}
        </Button>
      </DialogFooter>
    </form>
  );
}

/** Asks for a password; closing it in any way is a no. */
export function PasswordPrompt({ open, ...form }: PasswordPromptProps) {
  // Only a change to closed counts as a cancel; a report that the dialog is open is ignored.
  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && form.onCancel()}>
      <DialogContent>
        <PasswordForm {...form} />
      </DialogContent>
    </Dialog>
  );
}
