/*
 * Edits a list of emoji rows that its parent owns. Typing, uploads, adding and removing all reach
 * the parent as functions from the current rows to new ones, so a late change doesn't bring back
 * old rows. Each row is found by its id and not by its place. Beside its fields a row shows a
 * preview, which follows the typed address only after a pause.
 */
import { Plus, Upload, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { Uploader } from "../../compose/uploads/Uploader.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Input } from "../../ui/controls/TextFields.tsx";
import { Image } from "../../ui/images/Image.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { createEmojiRow, type EmojiRow, validateEmojiImageUrl } from "./emojiRows.ts";
import "./EmojiRowsEditor.css";

interface EmojiRowsEditorProps {
  rows: EmojiRow[];
  /** Gets a step from the rows of then to new ones: an upload may end after others were changed. */
  onChange: (change: (rows: EmojiRow[]) => EmojiRow[]) => void;
}

export function EmojiRowsEditor({ rows, onChange }: EmojiRowsEditorProps) {
  const t = useMessages();
  // Where the row has been removed in the meantime, no id matches and the change has no effect on
  // the others.
  const changeRow = (id: number, changes: Partial<EmojiRow>) =>
    onChange((current) => current.map((row) => (row.id === id ? { ...row, ...changes } : row)));
  const removeRow = (id: number) =>
    onChange((current) => {
      const others = current.filter((row) => row.id !== id);
      // Removing the last row puts an empty one in its place. Its new id is also a new key, so the
      // old row's fields unmount and its upload is cancelled.
      return others.length > 0 ? others : [createEmojiRow()];
    });
  return (
    <div className="emoji-rows">
      {rows.map((row) => (
        <EmojiRowFields
          key={row.id}
          row={row}
          onChange={(changes) => changeRow(row.id, changes)}
          onRemove={() => removeRow(row.id)}
        />
      ))}
      <Button variant="outline" onClick={() => onChange((current) => [...current, createEmojiRow()])}>
        <Plus aria-hidden />
        {t("Add emoji")}
      </Button>
    </div>
  );
}

const TYPING_PAUSE_MS = 500;

/** An address that is being typed leads nowhere yet. */
function useSettled(url: string): string {
  // Starts with the given address, so a picture that is already there shows without the pause.
  const [settled, setSettled] = useState(url);
  useEffect(() => {
    // Each change of the address clears the timer before it. Keys pressed at 0 and 300 ms settle
    // once, at 800 ms; until then the previous address stays in the preview.
    const timer = setTimeout(() => setSettled(url.trim()), TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [url]);
  // The check returns a message when something is wrong, so a truthy result means there is no
  // picture to show.
  return validateEmojiImageUrl(settled) ? "" : settled;
}

interface EmojiRowFieldsProps {
  row: EmojiRow;
  onChange: (changes: Partial<EmojiRow>) => void;
  onRemove: () => void;
}

function EmojiRowFields({ row, onChange, onRemove }: EmojiRowFieldsProps) {
  const t = useMessages();
  const { shortcode, url, uploading = false } = row;
  const shownUrl = useSettled(url);
  // A ref, because the effect below is set up once and must find the latest cancel function when
  // it cleans up. Until an upload starts, it does nothing.
  const cancelUpload = useRef(() => {});
  // Where a row is gone, its picture isn't wanted any more.
  useEffect(() => () => cancelUpload.current(), []);

  return (
    <div className="emoji-row">
      <Uploader
        multiple={false}
        onUploadStart={(_, cancel) => {
          cancelUpload.current = cancel;
          // Kept in the row, so the parent can see that an upload is under way. It also disables
          // the picture button until success or the end resets it.
          onChange({ uploading: true });
        }}
        onUploadSuccess={(result) => onChange({ url: result.url, uploading: false })}
        onUploadEnd={() => onChange({ uploading: false })}
      >
        <button
          type="button"
          className="emoji-row-picture"
          title={t("Upload")}
          aria-label={t("Upload")}
          disabled={uploading}
        >
          {uploading ? (
            <Spinner />
          ) : (
            <>
              {shownUrl && (
                <Image
                  image={{ url: shownUrl }}
                  alt=""
                  errorPlaceholder={<Upload aria-hidden />}
                  className="emoji-row-image"
                />
              )}
              <Upload aria-hidden data-over={shownUrl ? true : undefined} />
            </>
          )}
        </button>
      </Uploader>
      <div className="emoji-row-fields">
        <Input
          className="emoji-row-shortcode"
          value={shortcode}
          placeholder={t("shortcode")}
          aria-label={t("shortcode")}
          autoCapitalize="off"
          spellCheck={false}
          onChange={({ target }) => onChange({ shortcode: target.value })}
        />
        <Input
          type="url"
          value={url}
          placeholder="https://..."
          aria-label={t("Image URL")}
          onChange={({ target }) => onChange({ url: target.value })}
        />
      </div>
      <Button variant="ghost" size="icon" title={t("Remove")} aria-label={t("Remove")} onClick={onRemove}>
        <X aria-hidden />
      </Button>
    </div>
  );
}
