import { type ReactNode, type Ref, useId, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Label } from "../../ui/controls/TextFields.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { useIsOnTop, useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { EmojiRowsEditor } from "./EmojiRowsEditor.tsx";
import { createEmojiRows, type EmojiRow, readEmojiRows } from "./emojiRows.ts";
import "./EmojiEditorPage.css";

export interface EmojiPageProps {
  /** Both come from the page manager. */
  ref: Ref<PageHandle>;
  index: number;
}

export function EmojiPageMessage({
  title,
  children,
  ...page
}: EmojiPageProps & { title: string; children: ReactNode }) {
  return (
    <SecondaryPageLayout {...page} title={title}>
      <div className="emoji-page-message">{children}</div>
    </SecondaryPageLayout>
  );
}

interface EmojiEditorPageProps extends EmojiPageProps {
  title: string;
  firstEmojis: EmojiInfo[];
  /** Fields above the emoji. */
  children?: ReactNode;
  /** A list of one's own may become empty. */
  canBeEmpty?: boolean;
  canSave?: (rows: EmojiRow[]) => boolean;
  /** Whether they were saved. Tells of a failure itself. */
  save: (emojis: EmojiInfo[]) => Promise<boolean>;
}

/** A page on which custom emoji are typed and uploaded. It closes once they are saved. */
export function EmojiEditorPage(props: EmojiEditorPageProps) {
  const { title, firstEmojis, children, canBeEmpty = false, canSave = () => true, save, ...page } = props;
  const t = useMessages();
  const { pop } = useSecondaryPage();
  const isOnTop = useLatest(useIsOnTop(page.index));
  const form = useRef<HTMLDivElement>(null);
  const { checkLogin } = useNostr();
  const [rows, setRows] = useState(() => createEmojiRows(firstEmojis));
  const runName = `save emoji ${useId()}`;
  const isSaving = useIsRunning(runName);
  const [error, setError] = useState("");
  const isUploading = rows.some(({ uploading }) => uploading);

  async function handleSave() {
    const read = readEmojiRows(rows);
    const fault = read.emojis.length === 0 && !canBeEmpty ? t("At least one emoji is required") : read.error;
    if (fault) return setError(fault);
    // Who has left meanwhile, or opened another page, stays there.
    if ((await save(read.emojis)) && form.current && isOnTop()) pop();
  }
  return (
    <SecondaryPageLayout
      {...page}
      title={title}
      controls={
        <Button
          size="sm"
          className="emoji-save"
          disabled={isSaving || isUploading || !canSave(rows)}
          onClick={() => checkLogin(() => runOnce(runName, handleSave))}
        >
          {isSaving && <Spinner />}
          {t("Save")}
        </Button>
      }
    >
      <div ref={form} className="emoji-editor" onChange={() => setError("")}>
        {children}
        <Label>{t("Emojis")}</Label>
        <EmojiRowsEditor
          rows={rows}
          onChange={(change) => {
            setError("");
            setRows(change);
          }}
        />
        {error && (
          <p className="emoji-editor-error" role="alert">
            {error}
          </p>
        )}
      </div>
    </SecondaryPageLayout>
  );
}
