/*
 * Edits the user's note on one account in a sheet and saves it to the server. The field starts
 * from `note`, while a fresh relationship is fetched on opening in case that note is out of date.
 * Both the fetched and the saved relationship go up through `onRelationshipChange`, so the owner
 * of `note` can pass the newer one back down.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { writeForCertain } from "../../core/api/writeForCertain.ts";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { useKeptTexts } from "../../core/kit/sheets/useKeptTexts.ts";
import "../../core/kit/sheets/sheetForm.css";

const FOCUS_DELAY_MS = 100;

export interface PrivateNoteSheetProps {
  /** As the user's own server knows it */
  account: { id: string };
  note?: string;
  onRelationshipChange: (relationship: Relationship) => void;
  onClose: () => void;
}

/** What the user notes about an account, for nobody else. */
export function PrivateNoteSheet({
  account,
  note = "",
  onRelationshipChange,
  onClose,
}: PrivateNoteSheetProps) {
  const [isBusy, setBusy] = useState(false);
  // The account's id is part of the key, so text kept for one account doesn't turn up under
  // another.
  const form = useKeptTexts(`note ${account.id}`);
  const field = useRef<HTMLTextAreaElement>(null);

  useEffect(() => {
    // Only an empty note takes the focus. The timer is cleared on unmount, so a sheet closed at
    // once doesn't run it.
    if (note) return;
    const timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);

  // Another tab or device may have changed the note since it was read. The field shows it unless somebody has written.
  useEffect(() => {
    void fetchRelationships([account]).then((found) => {
      const newest = found?.[account.id];
      // The ref is empty once the sheet has closed, and a late answer is then dropped.
      if (!newest || !field.current) return;
      const isOther = newest.note && newest.note !== note;
      // If the field differs from the `note` it started with, the newer note goes on a line above
      // and the user's text stays: with "b" typed and "c" on the server, the field reads "c", then
      // "b". This comparison has to precede `onRelationshipChange`, which can bring a new `note`
      // into the field.
      if (isOther && field.current.value !== note) {
        field.current.setRangeText(`${newest.note}\n`, 0, 0, "preserve");
      }
      onRelationshipChange(newest);
    });
  }, []);

  async function handleSubmit(event: Event) {
    event.preventDefault();
    const comment = field.current?.value ?? "";
    if (comment.trim() === note.trim()) return;
    setBusy(true);
    try {
      const notes = clientApi().masto.v1.accounts.$select(account.id).note;
      // Closing comes after the awaited write, so a failure shows its reason and leaves the sheet
      // open with the text still in it.
      onRelationshipChange(await writeForCertain(() => notes.create({ comment })));
      onClose();
    } catch (error) {
      alert(getReason(error) ?? t("Unable to update private note."));
    } finally {
      setBusy(false);
    }
  }

  return (
    <Sheet id="private-note-container" title={t("Notes")} onClose={onClose} isSaving={isBusy}>
      <form ref={form} class="sheet-form" onSubmit={handleSubmit}>
        <label>
          <small class="insignificant">{t("Only visible to you")}</small>
          <textarea ref={field} name="note" rows={5} defaultValue={note} disabled={isBusy} dir="auto" />
        </label>
        <footer>
          <button type="button" class="btn plain" disabled={isBusy} onClick={onClose}>
            {t("Cancel")}
          </button>
          <span>
            {isBusy && <Loader abrupt />}{" "}
            <button type="submit" class="btn primary" disabled={isBusy}>
              {t("Save & close")}
            </button>
          </span>
        </footer>
      </form>
    </Sheet>
  );
}
