/*
 * Puts the composer together: head, previews, the form with its fields, foot and sheets, all
 * around one form object that outlives single renders. The outer component picks the post by a
 * key, and a new key throws the inner one away along with its state. Keys, triggers from the text
 * and submits meet in the inner component, which passes them on to the sheets, the quote
 * suggestion or the sending. Effects close the composer by itself where there is nothing left to
 * write.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../core/api/clients.ts";
import { t } from "../core/i18n/t.ts";
import { Loader } from "../core/kit/Loader.tsx";
import type { ComposeProps } from "../core/start/sheets.ts";
import type { ComposeRequest } from "../core/state/sheetRequests.ts";
import { isComposingKey } from "../core/util/isComposingKey.ts";
import { CloseRequests } from "./CloseRequests.tsx";
import { ComposeFields } from "./ComposeFields.tsx";
import { ComposeFoot } from "./ComposeFoot.tsx";
import { ComposeHead } from "./ComposeHead.tsx";
import { EditPreview, ReplyPreview } from "./ComposePreviews.tsx";
import { ComposeSheets, useComposeSheets } from "./ComposeSheets.tsx";
import { useForm } from "./form/ComposeForm.ts";
import { attachFiles } from "./media/prepareMediaFiles.ts";
import { useFileDrops } from "./media/useFileDrops.ts";
import type { Trigger } from "./text/triggers.ts";
import { useQuoteSuggestion } from "./text/useQuoteSuggestion.ts";
import { useTextFocus } from "./text/useTextFocus.ts";
import { useComposerLife } from "./useComposerLife.ts";
import { useNewestVersion } from "./useNewestVersion.ts";
import { useWaysOut } from "./useWaysOut.ts";
import "./Compose.css";

/** Writes posts, answers, quotes and edits. Another post or draft gets a composer of its own. */
export function Compose(props: ComposeProps) {
  const { replyToStatus, editStatus, replyMode, draftStatus } = props;
  const [newest, setNewest] = useState<{ version: number; props?: Partial<ComposeProps> }>({ version: 0 });
  // Missing parts become empty strings, so an answer to post 5 without a mode has the key "  5
  // 0". Any change in it mounts a fresh composer.
  const key = [draftStatus?.uid, editStatus?.id, replyToStatus?.id, replyMode, newest.version].join(" ");
  // The version makes the key differ even when the ids stay the same. What was shared is left out,
  // or the new composer would add the same text and files again.
  const onNewest = (request: ComposeRequest) =>
    setNewest({ version: newest.version + 1, props: { ...request, sharedData: null } });
  return <Composer key={key} {...props} {...newest.props} onNewest={onNewest} />;
}

/** From the warning to the text, and from choice to choice of a poll */
function focusNextText(field: HTMLInputElement): void {
  const fields = [...(field.form?.querySelectorAll<HTMLElement>("[data-takes-emoji]") ?? [])];
  // A field outside the list has the index -1, and without the check the first field would get the
  // keyboard. After the last field nothing happens.
  if (fields.includes(field)) fields[fields.indexOf(field) + 1]?.focus();
}

interface ComposerProps extends ComposeProps {
  /** Takes what another page has made of the post, for a composer of its own. */
  onNewest: (request: ComposeRequest) => void;
}

function Composer({ onClose, onNewest, standalone = false, hasOpener = false, ...props }: ComposerProps) {
  const { sharedData, ...request } = props;
  const composer = useComposerLife(request, standalone);
  const { form, isOpen, end } = composer;
  const { loadState } = useForm(form);
  const [detected, setDetected] = useState<string[]>([]);
  const section = useRef<HTMLElement>(null);
  const formElement = useRef<HTMLFormElement>(null);
  const text = useRef<HTMLTextAreaElement>(null);
  // Given as a function because the text field doesn't exist yet during the first render.
  const sheets = useComposeSheets(() => text.current);
  const quoting = useQuoteSuggestion(form, text, isOpen);
  const { isGivenUp, send, ...waysOut } = useWaysOut(composer, { onClose, standalone });
  useFileDrops(form, section);
  useTextFocus(text, form);
  const { editStatus, replyToStatus, isResumed } = request;
  const { isFilled } = form;
  const isLoading = loadState === "loading";
  const isUsable = isFilled && !isLoading;

  // Runs once for each composer, so shared text and files go in a single time and later renders
  // don't overwrite what has been written.
  useEffect(() => {
    if (!sharedData) return;
    if (sharedData.initialText) form.change({ status: sharedData.initialText });
    if (sharedData.files.length > 0) void attachFiles(form, sharedData.files);
  }, []);

  // The text of the post that is edited can't be had.
  useEffect(() => {
    // An error after the form has been filled leaves the composer open, with everything that was
    // written.
    if (loadState !== "error" || isFilled) return;
    end();
    onClose();
  }, [loadState]);

  // It was sent before the page ended, and only its answer was lost.
  useEffect(() => {
    // Only for an edit taken up again that has nothing left to lose. It closes as a finished edit
    // and hands over the post as it now stands.
    if (!editStatus || !isResumed || !form.hasPost || !form.isDiscardable()) return;
    end();
    onClose({ type: "edit", newStatus: editStatus, instance: clientApi().instance });
  }, [form.hasPost]);

  useNewestVersion(composer, onClose, onNewest);

  async function handleSubmit(event: Event) {
    event.preventDefault();
    await send();
    // What was being sent couldn't be written in, and so lost the keyboard.
    if (isOpen() && document.activeElement === document.body) sheets.refocus();
  }

  function handleKeyDown(event: KeyboardEvent) {
    // Whether a field has already handled the key is read here, before this handler prevents the
    // default itself; read later it would be true every time.
    const { key, ctrlKey, metaKey, target, defaultPrevented } = event;
    if (key !== "Enter" || isComposingKey(event)) return;
    if (ctrlKey || metaKey) {
      event.preventDefault();
      // Goes through the form's submit event, and so through the same path as the button. The load
      // state is read from the form itself, so a second press during sending does nothing even
      // before the next render.
      if (isFilled && form.state.loadState !== "loading") formElement.current?.requestSubmit();
    } else if (target instanceof HTMLInputElement && target.form === formElement.current) {
      // The browser would press the button that sends.
      event.preventDefault();
      // Otherwise it has chosen an emoji.
      if (!defaultPrevented) focusNextText(target);
    }
  }

  function handleTrigger(trigger: Trigger) {
    if (trigger.name === "auto-detect-language") setDetected(trigger.languages);
    else if (trigger.name === "pasted-link") void quoting.look(trigger.url);
    else sheets.open(trigger);
  }

  if (isGivenUp) return <Loader aria-label={t("Loading…")} />;
  return (
    <section
      ref={section}
      class={`composer ${standalone ? "standalone" : ""}`}
      role={standalone ? undefined : "dialog"}
      aria-label={t("Compose")}
      tabIndex={-1}
      data-behind-sheets={standalone || undefined}
      onFocusIn={sheets.noteFocus}
      onKeyDown={handleKeyDown}
    >
      {!standalone && <CloseRequests anchor={section} onRequest={waysOut.close} />}
      <ComposeHead {...{ standalone, hasOpener, isLoading }} {...waysOut} />
      <div class="composer-body">
        {replyToStatus && <ReplyPreview post={replyToStatus} />}
        {editStatus && !replyToStatus && <EditPreview post={editStatus} />}
        <form
          ref={formElement}
          id="compose-form"
          class={isUsable ? undefined : "is-busy"}
          inert={!isUsable}
          onSubmit={handleSubmit}
        >
          <ComposeFields {...{ form, text, sheets, quoting }} onTrigger={handleTrigger} />
        </form>
      </div>
      <ComposeFoot
        form={form}
        detected={detected}
        focus={(selector) => setTimeout(() => section.current?.querySelector<HTMLElement>(selector)?.focus())}
        openSheet={(name) => sheets.open({ name })}
      />
      <ComposeSheets form={form} sheets={sheets} />
    </section>
  );
}
