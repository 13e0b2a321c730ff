import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../core/api/clients.ts";
import { getCurrentInstanceConfiguration } from "../core/api/instance.ts";
import { RichText } from "../core/i18n/RichText.tsx";
import { t } from "../core/i18n/t.ts";
import { getTimeZoneName, ScheduledAtField } from "../core/kit/dates/ScheduledAtField.tsx";
import { pulse } from "../core/kit/haptics.ts";
import { Icon } from "../core/kit/icons/Icon.tsx";
import { Loader } from "../core/kit/Loader.tsx";
import { Avatar } from "../core/kit/people/Avatar.tsx";
import { openComposeWindow } from "../core/shell/openComposer.ts";
import type { ComposeProps } from "../core/start/sheets.ts";
import { states } from "../core/state/states.ts";
import { getCurrentAccount } from "../core/storage/accounts.ts";
import { StatusView } from "../reading/post/StatusView.tsx";
import { type AddAction, AddActions } from "./AddActions.tsx";
import { CloseRequests } from "./CloseRequests.tsx";
import { EditPreview, ReplyPreview } from "./ComposePreviews.tsx";
import { createHandOver, hasWindows, preparePopIn } from "./drafts/handOver.ts";
import { AudienceSelects } from "./form/AudienceSelects.tsx";
import { CharCounter } from "./form/CharCounter.tsx";
import { useForm } from "./form/ComposeForm.ts";
import { LanguageSelect } from "./form/LanguageSelect.tsx";
import { submitForm } from "./send/submitForm.ts";
import { ComposeTextarea } from "./text/ComposeTextarea.tsx";
import { SuggestionExpander } from "./text/SuggestionExpander.tsx";
import type { Trigger } from "./text/triggers.ts";
import { useComposerLife } from "./useComposerLife.ts";
import "./Compose.css";

const FOCUS_DELAY_MS = 300;
const SOONEST_MS = 600_000;

/** Writes posts, answers, quotes and edits. Another post or draft gets a composer of its own. */
export function Compose(props: ComposeProps) {
  const { replyToStatus, editStatus, replyMode, draftStatus } = props;
  const key = [draftStatus?.uid, editStatus?.id, replyToStatus?.id, replyMode].join(" ");
  return <Composer key={key} {...props} />;
}

function Composer({ onClose, standalone = false, hasOpener = false, sharedData, ...request }: ComposeProps) {
  const { form, keeper, isOpen, end } = useComposerLife(request, standalone);
  const state = useForm(form);
  const { loadState, language, scheduledAt, sensitive, spoilerText, status, mediaAttachments } = state;
  const { minimized } = useSnapshot(states).composerState;
  const { masto, instance } = clientApi();
  const { statuses: limits } = getCurrentInstanceConfiguration();
  const [initialLanguage] = useState(language);
  const [detected, setDetected] = useState<string[]>([]);
  const section = useRef<HTMLElement>(null);
  const formElement = useRef<HTMLFormElement>(null);
  const text = useRef<HTMLTextAreaElement>(null);
  const warning = useRef<HTMLInputElement>(null);
  const { editStatus, replyToStatus } = request;
  const isLoading = loadState === "loading";
  const isFilled = form.isFilled;
  const quote = form.activeQuote;

  // Once the form has its text, and whenever it comes back into view.
  useEffect(() => {
    if (minimized || !isFilled) return;
    const timer = setTimeout(() => text.current?.focus(), FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [minimized, isFilled]);

  useLayoutEffect(() => {
    const caret = form.caret ?? form.state.status.length;
    text.current?.setSelectionRange(caret, caret);
  }, [isFilled]);

  async function close() {
    if (!isOpen()) return;
    if (!form.isDiscardable() && !confirm(t("You have unsaved changes. Discard this post?"))) return;
    end();
    await keeper.remove();
    onClose();
  }

  async function handleSubmit(event: Event) {
    event.preventDefault();
    const result = await submitForm(form, { masto, instance, keeper, isOpen });
    if (result) onClose(result);
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey) || event.isComposing) return;
    event.preventDefault();
    if (form.state.loadState !== "loading") formElement.current?.requestSubmit();
  }

  function handleTrigger(trigger: Trigger) {
    if (trigger.name === "auto-detect-language") setDetected(trigger.languages);
  }

  function minimize() {
    void keeper.saveComposerDraft();
    states.composerState.minimized = true;
  }

  function popOut() {
    // The record stays: it is all there is until the window has taken over.
    if (!openComposeWindow(createHandOver(form))) return;
    end();
    onClose();
  }

  function popIn() {
    const fn = preparePopIn(form);
    if (fn) onClose({ fn });
  }

  const actions: AddAction[] = [
    {
      key: "warning",
      icon: "eye-close",
      label: t("Add content warning"),
      disabled: isLoading || sensitive,
      run() {
        form.change({ sensitive: true });
        setTimeout(() => warning.current?.focus());
      },
    },
  ];
  if (!editStatus) {
    actions.push({
      key: "schedule",
      icon: "schedule",
      label: t("Schedule post"),
      isApart: true,
      disabled: isLoading || scheduledAt !== null,
      run: () => form.change({ scheduledAt: new Date(Date.now() + SOONEST_MS) }),
    });
  }

  const placeholder = replyToStatus
    ? t("Post your reply")
    : editStatus
      ? t("Edit your post")
      : state.poll
        ? t("Ask a question")
        : t("What are you doing?");
  const submitLabel = scheduledAt
    ? t("Schedule")
    : replyToStatus
      ? t("Reply")
      : editStatus
        ? t("Update")
        : t("Post");
  const account = getCurrentAccount()?.info;

  return (
    <section ref={section} class={`composer ${standalone ? "standalone" : ""}`} tabIndex={-1}>
      {!standalone && <CloseRequests anchor={section} onRequest={close} />}
      <header class="composer-head">
        {account?.avatarStatic && <Avatar url={account.avatarStatic} size="xl" squircle={account.bot} />}
        <span class="composer-head-actions">
          {standalone && hasOpener && (
            <button type="button" class="icon-btn" disabled={isLoading} onClick={popIn}>
              <Icon icon="popin" size="l" alt={t("Pop in")} />
            </button>
          )}
          {!standalone && hasWindows() && (
            <button type="button" class="icon-btn" disabled={isLoading} onClick={popOut}>
              <Icon icon="popout" size="l" alt={t("Pop out")} />
            </button>
          )}
          {!standalone && (
            <button type="button" class="icon-btn" onClick={minimize}>
              <Icon icon="minimize" size="l" alt={t("Minimize")} />
            </button>
          )}
          <button type="button" class="icon-btn" onClick={close}>
            <Icon icon="x" size="l" alt={t("Close")} />
          </button>
        </span>
      </header>
      <div class="composer-body">
        {replyToStatus && <ReplyPreview post={replyToStatus} />}
        {editStatus && !replyToStatus && <EditPreview post={editStatus} />}
        <form
          ref={formElement}
          id="compose-form"
          class={isLoading || !isFilled ? "is-busy" : undefined}
          inert={isLoading || !isFilled}
          onSubmit={handleSubmit}
          onKeyDown={handleKeyDown}
        >
          <div class="spoiler-row" hidden={!sensitive}>
            <SuggestionExpander keys=":" class="spoiler-field">
              <input
                ref={warning}
                type="text"
                name="spoilerText"
                placeholder={t("Content warning")}
                aria-label={t("Content warning")}
                autoComplete="off"
                dir="auto"
                lang={language}
                spellcheck
                value={spoilerText}
                onInput={({ currentTarget }) => form.change({ spoilerText: currentTarget.value })}
                onKeyDown={(event) => {
                  if (event.key !== "Enter" || event.ctrlKey || event.metaKey || event.isComposing) return;
                  event.preventDefault();
                  text.current?.focus();
                }}
              />
            </SuggestionExpander>
            <button
              type="button"
              class="btn small plain"
              onClick={() => {
                form.change({ sensitive: false });
                text.current?.focus();
              }}
            >
              {t("Cancel")}
            </button>
          </div>
          <ComposeTextarea
            ref={text}
            value={status}
            maxCharacters={limits.maxCharacters}
            placeholder={placeholder}
            aria-label={placeholder}
            required={mediaAttachments.length === 0}
            lang={language}
            onInput={({ currentTarget }) => form.change({ status: currentTarget.value })}
            onTrigger={handleTrigger}
          />
          {quote && (
            <div class="quote-preview">
              <StatusView status={quote} size="s" readOnly />
            </div>
          )}
          {scheduledAt && (
            <div class="schedule-bar">
              <Icon icon="schedule" size="l" />
              <span>
                <RichText
                  text="Posting on <0/>"
                  components={[
                    <ScheduledAtField
                      key="0"
                      scheduledAt={scheduledAt}
                      // An emptied field keeps the post from going out, until it holds a time again.
                      setScheduledAt={(date) => date && form.change({ scheduledAt: date })}
                    />,
                  ]}
                />{" "}
                <small class="tag">{getTimeZoneName()}</small>
              </span>
              <button
                type="button"
                class="btn small plain"
                onClick={() => form.change({ scheduledAt: null })}
              >
                {t("Cancel")}
              </button>
            </div>
          )}
        </form>
      </div>
      <footer class="composer-foot">
        <AddActions actions={actions} />
        <span class="composer-choices">
          {isLoading ? <Loader abrupt /> : <CharCounter maxCharacters={limits.maxCharacters} />}
          <AudienceSelects form={form} />
          <LanguageSelect
            language={language}
            initial={initialLanguage}
            detected={detected}
            disabled={isLoading}
            onChange={(chosen) => form.change({ language: chosen })}
          />
          <button
            type="submit"
            form="compose-form"
            class="btn primary"
            disabled={isLoading || !isFilled}
            onClick={() => pulse("medium")}
          >
            {submitLabel}
          </button>
        </span>
      </footer>
    </section>
  );
}
