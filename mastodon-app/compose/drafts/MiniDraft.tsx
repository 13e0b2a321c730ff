/*
 * Shows a draft as a small preview: its warning and text, beside icons for a poll, media and a
 * quote. That row of icons is left out when the draft has none of the three, and takes the first
 * image among the attachments as its background. The image address comes in a later render,
 * because the kept bytes are read asynchronously.
 */
import { useEffect, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { readAttachments, readPoll } from "../form/fields.ts";
import { createFile } from "../send/uploadMedia.ts";
import type { DraftRecord } from "./DraftKeeper.ts";
import { readKeptFile } from "./draftFiles.ts";

/** The address of a draft's first picture, for as long as it is shown. */
function usePicture({ key, draftStatus }: DraftRecord): string | undefined {
  const [address, setAddress] = useState<string>();

  useEffect(() => {
    const picture = readAttachments(draftStatus.mediaAttachments).find(({ type }) => type.includes("image"));
    // Cleanup can run while the file is still being read. Without this flag the read would go on
    // to make an object URL that no cleanup revokes.
    let isShown = true;
    let made: string | undefined;
    async function show() {
      const kept = picture && (await readKeptFile(key, picture));
      if (!isShown) return;
      const file = kept && createFile(kept);
      made = file && URL.createObjectURL(file);
      // An address made from a file wins over the attachment's own url. With neither, undefined
      // clears the picture of the draft shown before.
      setAddress(made ?? kept?.url ?? undefined);
    }
    void show();
    return () => {
      isShown = false;
      // An object URL keeps its bytes in memory until it is revoked; a plain url holds nothing, so
      // it is left alone.
      if (made) URL.revokeObjectURL(made);
    };
  }, [draftStatus]);

  return address;
}

/** A draft at a glance. */
export function MiniDraft({ draft }: { draft: DraftRecord }) {
  const { draftStatus, quote } = draft;
  const { status, spoilerText, mediaAttachments = [] } = draftStatus;
  const picture = usePicture(draft);
  const hasPoll = readPoll(draftStatus.poll) !== null;
  const hasMedia = mediaAttachments.length > 0;
  return (
    <span class="mini-draft">
      {(hasPoll || hasMedia || quote?.id) && (
        <span
          class={`mini-draft-aside ${picture ? "has-image" : ""}`}
          style={picture ? { "--bg-image": `url("${CSS.escape(picture)}")` } : undefined}
        >
          {hasPoll && <Icon icon="poll" alt={t("Poll")} />}
          {hasMedia && (
            <span>
              <Icon icon="attachment" alt={t("Media")} /> <small>{mediaAttachments.length}</small>
            </span>
          )}
          {quote?.id && <Icon icon="quote" alt={t("Quote")} />}
        </span>
      )}
      <span class="mini-draft-main">
        {spoilerText && <span class="mini-draft-warning">{spoilerText}</span>}
        {status && <span class="mini-draft-text">{status}</span>}
      </span>
    </span>
  );
}
