import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../core/api/clients.ts";
import { getCurrentInstanceConfiguration } from "../core/api/instance.ts";
import { msg, t } from "../core/i18n/t.ts";
import { pulse } from "../core/kit/haptics.ts";
import { Loader } from "../core/kit/Loader.tsx";
import { withViewTransition } from "../core/kit/view/withViewTransition.ts";
import { describeOutcome } from "../core/shell/composeOutcome.ts";
import { openComposeWindow } from "../core/shell/openComposer.ts";
import type { ComposeProps, ComposeResult } from "../core/start/sheets.ts";
import { states } from "../core/state/states.ts";
import { askUntilKnown } from "../core/util/askUntilKnown.ts";
import { StatusView } from "../reading/post/StatusView.tsx";
import { AddTools } from "./AddTools.tsx";
import { CloseRequests } from "./CloseRequests.tsx";
import { ComposeHead } from "./ComposeHead.tsx";
import { EditPreview, ReplyPreview } from "./ComposePreviews.tsx";
import { ComposeSheets, useComposeSheets } from "./ComposeSheets.tsx";
import { createHandOver, isTakenOver, preparePopIn } from "./drafts/handOver.ts";
import { AudienceSelects } from "./form/AudienceSelects.tsx";
import { CharCounter } from "./form/CharCounter.tsx";
import { type ComposeForm, useForm } from "./form/ComposeForm.ts";
import { LanguageSelect } from "./form/LanguageSelect.tsx";
import { ScheduleBar } from "./form/ScheduleBar.tsx";
import { WarningField } from "./form/WarningField.tsx";
import { ComposeMedia } from "./media/ComposeMedia.tsx";
import { attachFiles } from "./media/prepareMediaFiles.ts";
import { useFileDrops } from "./media/useFileDrops.ts";
import { PollEditor } from "./poll/PollEditor.tsx";
import { findSubmitted, submitForm } from "./send/submitForm.ts";
import { ComposeTextarea } from "./text/ComposeTextarea.tsx";
import { canHaveQuote, type FoundQuote, findQuote } from "./text/findQuote.ts";
import { replaceText } from "./text/insertTextAtCursor.ts";
import { isComposingKey } from "./text/isComposingKey.ts";
import { QuoteSuggestion } from "./text/QuoteSuggestion.tsx";
import type { Trigger } from "./text/triggers.ts";
import { useComposerLife } from "./useComposerLife.ts";
import "./Compose.css";

const FOCUS_DELAY_MS = 300;
/** How long a window stays to find out whether a post that was given up is out */
const LONGEST_LOOK_MS = 10_000;

/** Writes posts, answers, quotes and edits. Another post or draft gets a composer of its own. */
export function Compose(props: ComposeProps) {
  const { replyToStatus, editStatus, replyMode, draftStatus } = props;
  const key = [draftStatus?.uid, editStatus?.id, replyToStatus?.id, replyMode].join(" ");
  return <Composer key={key} {...props} />;
}

function getPlaceholder({ request: { replyToStatus, editStatus }, state }: ComposeForm): string {
  if (replyToStatus) return t("Post your reply");
  if (editStatus) return t("Edit your post");
  return state.poll ? t("Ask a question") : t("What are you doing?");
}

/** From the warning to the text, and from choice to choice of a poll */
function focusNextText(field: HTMLInputElement): void {
  const fields = [...(field.form?.querySelectorAll<HTMLElement>("[data-takes-emoji]") ?? [])];
  if (fields.includes(field)) fields[fields.indexOf(field) + 1]?.focus();
}

/** To post, the verb: other languages have another word for it than for a post. */
const POST_IT = msg("Post", "GMe2XV");

function getSubmitLabel({ request: { replyToStatus, editStatus }, state }: ComposeForm): string {
  if (state.scheduledAt) return t("Schedule");
  if (replyToStatus) return t("Reply");
  return editStatus ? t("Update") : t(POST_IT);
}

function Composer({ onClose, standalone = false, hasOpener = false, sharedData, ...request }: ComposeProps) {
  const { form, keeper, isOpen, end } = useComposerLife(request, standalone);
  const { loadState, language, status, mediaAttachments, poll, sourceText } = useForm(form);
  const { minimized } = useSnapshot(states).composerState;
  const { masto, instance } = clientApi();
  const { statuses: limits, polls } = getCurrentInstanceConfiguration();
  // The one of an edited post comes with its text.
  const initialLanguage = useMemo(() => form.state.language, [sourceText]);
  const [detected, setDetected] = useState<string[]>([]);
  const [isGivenUp, setGivenUp] = useState(false);
  const [foundQuote, setFoundQuote] = useState<FoundQuote | null>(null);
  const section = useRef<HTMLElement>(null);
  const formElement = useRef<HTMLFormElement>(null);
  const text = useRef<HTMLTextAreaElement>(null);
  const sheets = useComposeSheets(() => text.current);
  useFileDrops(form, section);
  const { editStatus, replyToStatus } = request;
  const isLoading = loadState === "loading";
  const { isFilled, activeQuote: quote } = form;
  const isUsable = isFilled && !isLoading;
  const focusText = () => text.current?.focus();
  const sending = { masto, instance, keeper, isOpen };

  useEffect(() => {
    if (!sharedData) return;
    if (sharedData.initialText) form.change({ status: sharedData.initialText });
    if (sharedData.files.length > 0) void attachFiles(form, sharedData.files);
  }, []);

  // The text of the post that is edited can't be had.
  useEffect(() => {
    if (loadState !== "error" || isFilled) return;
    end();
    onClose();
  }, [loadState]);

  useLayoutEffect(() => {
    const caret = form.caret ?? form.state.status.length;
    text.current?.setSelectionRange(caret, caret);
  }, [isFilled]);

  // Once the form has its text, and whenever it comes back into view: at once, because people type on, and again when
  // the sheet has come to rest.
  useLayoutEffect(() => {
    if (minimized || !isFilled) return;
    const takeKeyboard = () => {
      // Whoever already writes into another field goes on there.
      if (!document.activeElement?.matches("input, textarea, select")) focusText();
    };
    takeKeyboard();
    // A minimised sheet can be written in a moment later.
    const timers = [0, FOCUS_DELAY_MS].map((delay) => setTimeout(takeKeyboard, delay));
    return () => timers.forEach(clearTimeout);
  }, [minimized, isFilled]);

  async function close() {
    if (!isOpen()) return;
    if (!form.isDiscardable() && !confirm(t("You have unsaved changes. Discard this post?"))) return;
    const isBeingSent = states.composerState.publishing;
    end();
    await keeper.remove();
    // A window can say what became of its post only while it is there.
    if (standalone) {
      setGivenUp(true);
      setTimeout(onClose, LONGEST_LOOK_MS);
    } else onClose();
    if (!isBeingSent) tellIfSent();
  }

  /** A post that was given up may be out all the same. */
  const tellIfSent = () =>
    askUntilKnown(async () => {
      const result = await findSubmitted(form, sending);
      if (result) finish(result);
      else if (standalone) onClose();
    });

  function finish(result: ComposeResult) {
    if (standalone && !isOpen()) globalThis.__nativeAlert?.(describeOutcome(result));
    end();
    onClose(result);
  }

  async function popOut() {
    const opened = openComposeWindow(createHandOver(form));
    if (!opened) return;
    // The record of a new post stays until the window has taken over; that of an edit belongs to this tab.
    if (editStatus) {
      const { loadState: before } = form.state;
      form.change({ loadState: "loading" });
      const isGone = await isTakenOver(opened);
      form.change({ loadState: before });
      if (!isGone || !isOpen()) return;
      await keeper.remove();
    }
    end();
    onClose();
  }

  function popIn() {
    const fn = preparePopIn(form);
    if (fn) onClose({ fn });
  }

  function minimize() {
    void keeper.saveComposerDraft();
    states.composerState.minimized = true;
  }

  async function handleSubmit(event: Event) {
    event.preventDefault();
    const result = await submitForm(form, sending);
    if (result) finish(result);
    else if (!isOpen()) tellIfSent();
    // What was being sent couldn't be written in, and so lost the keyboard.
    else if (document.activeElement === document.body) sheets.refocus();
  }

  function handleKeyDown(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, target, defaultPrevented } = event;
    if (key !== "Enter" || isComposingKey(event)) return;
    if (ctrlKey || metaKey) {
      event.preventDefault();
      if (isFilled && form.state.loadState !== "loading") formElement.current?.requestSubmit();
    } else if (target instanceof HTMLInputElement && target.form === formElement.current) {
      // The browser would press the button that sends.
      event.preventDefault();
      // Otherwise it has chosen an emoji.
      if (!defaultPrevented) focusNextText(target);
    }
  }

  async function handleTrigger(trigger: Trigger) {
    if (trigger.name === "auto-detect-language") setDetected(trigger.languages);
    else if (trigger.name === "pasted-link") {
      const found = await findQuote(form, trigger.url);
      if (found && isOpen()) setFoundQuote(found);
    } else sheets.open(trigger);
  }

  function acceptQuote() {
    setFoundQuote(null);
    if (!foundQuote || !canHaveQuote(form)) return;
    const field = text.current;
    const start = field?.value.lastIndexOf(foundQuote.url, field.selectionStart) ?? -1;
    if (field && start >= 0) replaceText(field, start, start + foundQuote.url.length, "");
    const take = () => form.change({ quote: foundQuote.status, quoteLink: null });
    if (quote) take();
    else withViewTransition(take);
    focusText();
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
      {!standalone && <CloseRequests anchor={section} onRequest={close} />}
      <ComposeHead {...{ standalone, hasOpener, isLoading, popIn, popOut, minimize, close }} />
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
          <WarningField form={form} focusText={focusText} onTrigger={handleTrigger} />
          <ComposeTextarea
            ref={text}
            value={status}
            maxCharacters={limits.maxCharacters}
            placeholder={getPlaceholder(form)}
            aria-label={getPlaceholder(form)}
            required={mediaAttachments.length === 0}
            lang={language}
            data-takes-emoji
            onInput={({ currentTarget }) => form.change({ status: currentTarget.value })}
            onTrigger={handleTrigger}
          />
          <ComposeMedia form={form} />
          {poll && (
            <PollEditor
              {...polls}
              poll={poll}
              lang={language}
              disabled={isLoading}
              onInput={(changed) => {
                form.change({ poll: changed ?? null });
                if (!changed) sheets.refocus();
              }}
            />
          )}
          {quote && (
            <div class="quote-preview">
              <StatusView status={quote} size="s" readOnly />
            </div>
          )}
          <ScheduleBar form={form} onCancel={sheets.refocus} />
          <QuoteSuggestion
            quoteSuggestion={foundQuote}
            hasCurrentQuoteStatus={Boolean(quote)}
            onAccept={acceptQuote}
            onCancel={() => setFoundQuote(null)}
          />
        </form>
      </div>
      <footer class="composer-foot">
        <AddTools
          form={form}
          focus={(selector) =>
            setTimeout(() => section.current?.querySelector<HTMLElement>(selector)?.focus())
          }
          openSheet={(name) => sheets.open({ name })}
        />
        <span class="composer-choices">
          {isLoading ? <Loader abrupt /> : <CharCounter maxCharacters={limits.maxCharacters} />}
          <AudienceSelects form={form} />
          <LanguageSelect
            form={form}
            language={language}
            initial={initialLanguage}
            detected={detected}
            disabled={isLoading}
          />
          <button
            type="submit"
            form="compose-form"
            class="btn primary"
            disabled={!isUsable}
            onClick={() => pulse("medium")}
          >
            {getSubmitLabel(form)}
          </button>
        </span>
      </footer>
      <ComposeSheets form={form} sheets={sheets} />
    </section>
  );
}
