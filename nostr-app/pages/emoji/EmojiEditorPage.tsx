import { type ReactNode, type Ref, useId, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useUnsavedForm } from "../../providers/hooks/useUnsavedForm.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Input, Label } from "../../ui/controls/TextFields.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { useIsOnTop, useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { UnsavedNotice } from "../../ui/UnsavedNotice.tsx";
import { EmojiRowsEditor } from "./EmojiRowsEditor.tsx";
import { createEmojiForm, type EmojiForm, readEmojiForm, readEmojiRows } from "./emojiRows.ts";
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
  /** Tells the form from others that wait to be saved: whose it is, and what it changes. */
  name: string;
  firstEmojis: EmojiInfo[];
  /** Of a set, which has a title and emoji. A list of one's own may become empty. */
  firstSetTitle?: string;
  /** Whether they were saved. Tells of a failure itself. */
  save: (emojis: EmojiInfo[], form: EmojiForm) => Promise<boolean>;
}

const toRunName = (name: string) => `save emoji ${name}`;

/** A page on which custom emoji are typed and uploaded. It closes once they are saved. */
export function EmojiEditorPage(props: EmojiEditorPageProps) {
  const { title, name, ref, index } = props;
  const isSaving = useIsRunning(toRunName(name));
  // Whoever has left while they were being saved and comes back would take them for unsaved ones.
  const [isWaiting, setIsWaiting] = useState(isSaving);
  if (isWaiting && !isSaving) setIsWaiting(false);
  if (!isWaiting) return <EmojiEditor {...props} />;
  return (
    <EmojiPageMessage ref={ref} index={index} title={title}>
      <Spinner />
    </EmojiPageMessage>
  );
}

function EmojiEditor(props: EmojiEditorPageProps) {
  const { title, name, firstEmojis, firstSetTitle, save, ...page } = props;
  const t = useMessages();
  const { pop } = useSecondaryPage();
  const titleId = `emoji-set-title${useId()}`;
  const editor = useRef<HTMLDivElement>(null);
  const { checkLogin } = useNostr();
  const begin = () => createEmojiForm(firstSetTitle ?? "", firstEmojis);
  const { form, isFromBefore, change, settle } = useUnsavedForm(`emoji ${name}`, readEmojiForm, begin);
  const { setTitle, rows } = form;
  const getCurrent = useLatest({ form, isOnTop: useIsOnTop(page.index) });
  // Whoever logs in to save goes on with the same form.
  const [runName] = useState(toRunName(name));
  const isSaving = useIsRunning(runName);
  const [error, setError] = useState("");
  const isUploading = rows.some(({ uploading }) => uploading);
  const isSet = firstSetTitle !== undefined;
  const isComplete =
    !isSet || (setTitle.trim() !== "" && rows.some(({ shortcode, url }) => shortcode && url));

  function handleDiscard() {
    setError("");
    settle(begin());
  }
  async function handleSave() {
    const read = readEmojiRows(rows);
    const fault = read.emojis.length === 0 && isSet ? t("At least one emoji is required") : read.error;
    if (fault) return setError(fault);
    if (!(await save(read.emojis, form))) return;
    // What was typed meanwhile is still to be saved, as a change to what was saved now. Who has left, or opened another
    // page, stays there.
    const current = getCurrent();
    if (current.form !== form) {
      const startedFrom = { title: form.setTitle.trim(), emojis: read.emojis };
      return change((all) => ({ ...all, startedFrom }));
    }
    settle(form);
    if (editor.current && current.isOnTop) pop();
  }
  return (
    <SecondaryPageLayout
      {...page}
      title={title}
      controls={
        <Button
          size="sm"
          className="emoji-save"
          disabled={isSaving || isUploading || !isComplete}
          onClick={() => checkLogin(() => runOnce(runName, handleSave))}
        >
          {isSaving && <Spinner />}
          {t("Save")}
        </Button>
      }
    >
      {isFromBefore && <UnsavedNotice onDiscard={handleDiscard} />}
      <div ref={editor} className="emoji-editor" onChange={() => setError("")}>
        {isSet && (
          <>
            <Label htmlFor={titleId}>{t("Title")}</Label>
            <Input
              id={titleId}
              dir="auto"
              value={setTitle}
              placeholder={t("My emoji set")}
              onChange={({ target }) => change((all) => ({ ...all, setTitle: target.value }))}
            />
          </>
        )}
        <Label>{t("Emojis")}</Label>
        <EmojiRowsEditor
          rows={rows}
          onChange={(changeRows) => {
            setError("");
            change((all) => ({ ...all, rows: changeRows(all.rows) }));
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
