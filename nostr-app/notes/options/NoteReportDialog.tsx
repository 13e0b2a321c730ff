/*
 * Asks for a reason and publishes a report about an event. The dialog passes on the wish to close,
 * while the form holds the chosen reason and sends the report as a named run. That name links the
 * run to the button, which is disabled and shows a spinner until the run ends.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { toast } from "../../providers/toast.ts";
import { createReportDraftEvent } from "../../services/events/actionDrafts.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { RadioGroup, RadioGroupItem } from "../../ui/controls/RadioGroup.tsx";
import { ResponsiveDialog } from "../../ui/overlays/ResponsiveDialog.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import "./NoteReportDialog.css";

interface NoteReportFormProps {
  event: NostrEvent;
  onClose: () => void;
}

/** Both the value that is published and the key of its text. */
const REASONS = ["nudity", "malware", "profanity", "illegal", "spam", "other"];

/** Tells the relays that hold an event what is wrong with it. */
export function NoteReportDialog({ event, isOpen, onClose }: NoteReportFormProps & { isOpen: boolean }) {
  // `onOpenChange` is heeded only when it asks to close, since opening is up to the owner of
  // `isOpen`.
  const t = useMessages();
  return (
    <ResponsiveDialog
      open={isOpen}
      onOpenChange={(isAskedOpen) => !isAskedOpen && onClose()}
      title={t("Report")}
    >
      <NoteReportForm event={event} onClose={onClose} />
    </ResponsiveDialog>
  );
}

function NoteReportForm({ event, onClose }: NoteReportFormProps) {
  const t = useMessages();
  const { pubkey, publish } = useNostr();
  // Empty until something is chosen, which keeps the button disabled.
  const [reason, setReason] = useState("");
  // runOnce and useIsRunning must get the same name, or the button wouldn't notice its own run.
  // With the account and the event in it, a report under way doesn't hold up one on another event
  // or from another account.
  const runName = `report ${pubkey} ${event.id}`;
  const isSending = useIsRunning(runName);

  const handleReport = () =>
    runOnce(runName, async () => {
      // Success is told and the dialog closed only after `publish` has resolved. A failure leaves
      // the form open with its reason, so the user can press again.
      try {
        await publish(createReportDraftEvent(event, reason));
        toast.success(t("Successfully report"));
        onClose();
      } catch (error) {
        showFailure(t("Failed to report"), error);
      }
    });
  return (
    <div className="note-report">
      <RadioGroup value={reason} onValueChange={setReason} aria-label={t("Report")}>
        {REASONS.map((value) => (
          // biome-ignore lint/a11y/noLabelWithoutControl: the item inside is one
          <label key={value} className="note-report-reason">
            <RadioGroupItem value={value} />
            {t(value)}
          </label>
        ))}
      </RadioGroup>
      <Button
        variant="destructive"
        size="lg"
        disabled={!reason || !pubkey || isSending}
        aria-busy={isSending}
        onClick={handleReport}
      >
        {isSending && <Spinner />}
        {t("Report")}
      </Button>
    </div>
  );
}
