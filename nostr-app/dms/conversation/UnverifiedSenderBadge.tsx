/*
 * A button with a warning sign that opens a dialog, which explains why the sender of a message
 * could not be verified. Whether the dialog is open is the only state, and both the button and the
 * dialog set it. All texts are looked up by key.
 */
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import "./UnverifiedSenderBadge.css";

/**
 * Each one ends a message key, as in `dm verification reason not found`, so a new one needs its
 * text too.
 */
const REASONS = ["rotated", "not found", "impersonated"];

/** Warns that a message may not be from whom it names, and explains why when it is pressed. */
export function UnverifiedSenderBadge() {
  const t = useMessages();
  const [isOpen, setIsOpen] = useState(false);
  const title = t("Sender could not be verified");
  return (
    <>
      <button
        type="button"
        className="unverified-badge"
        title={title}
        aria-label={title}
        onClick={(event) => {
          // The press ends here, or a click handler around the badge would act on it as well.
          event.stopPropagation();
          setIsOpen(true);
        }}
      >
        <TriangleAlert aria-hidden />
      </button>
      <Dialog open={isOpen} onOpenChange={setIsOpen}>
        <DialogContent className="unverified-dialog">
          <DialogTitle>
            <TriangleAlert aria-hidden />
            {title}
          </DialogTitle>
          <p>{t("dm verification dialog body")}</p>
          <ul>
            {REASONS.map((reason) => (
              <li key={reason}>{t(`dm verification reason ${reason}`)}</li>
            ))}
          </ul>
          <p>{t("dm verification dialog footer")}</p>
        </DialogContent>
      </Dialog>
    </>
  );
}
