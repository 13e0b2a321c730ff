import type { RefObject } from "preact";
import { getCurrentInstanceConfiguration } from "../core/api/instance.ts";
import { t } from "../core/i18n/t.ts";
import { StatusView } from "../reading/post/StatusView.tsx";
import type { useComposeSheets } from "./ComposeSheets.tsx";
import { type ComposeForm, useForm } from "./form/ComposeForm.ts";
import { ScheduleBar } from "./form/ScheduleBar.tsx";
import { WarningField } from "./form/WarningField.tsx";
import { ComposeMedia } from "./media/ComposeMedia.tsx";
import { PollEditor } from "./poll/PollEditor.tsx";
import { ComposeTextarea } from "./text/ComposeTextarea.tsx";
import { QuoteSuggestion } from "./text/QuoteSuggestion.tsx";
import type { Trigger } from "./text/triggers.ts";
import type { useQuoteSuggestion } from "./text/useQuoteSuggestion.ts";

function getPlaceholder({ request: { replyToStatus, editStatus }, state }: ComposeForm): string {
  if (replyToStatus) return t("Post your reply");
  if (editStatus) return t("Edit your post");
  return state.poll ? t("Ask a question") : t("What are you doing?");
}

interface ComposeFieldsProps {
  form: ComposeForm;
  text: RefObject<HTMLTextAreaElement>;
  sheets: ReturnType<typeof useComposeSheets>;
  quoting: ReturnType<typeof useQuoteSuggestion>;
  onTrigger: (trigger: Trigger) => void;
}

/** What is written, and all that goes out with it */
export function ComposeFields({ form, text, sheets, quoting, onTrigger }: ComposeFieldsProps) {
  const { loadState, language, status, mediaAttachments, poll } = useForm(form);
  const { statuses: limits, polls } = getCurrentInstanceConfiguration();
  const { activeQuote: quote } = form;
  return (
    <>
      <WarningField form={form} focusText={() => text.current?.focus()} onTrigger={onTrigger} />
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
        onTrigger={onTrigger}
      />
      <ComposeMedia form={form} />
      {poll && (
        <PollEditor
          {...polls}
          poll={poll}
          lang={language}
          disabled={loadState === "loading"}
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
        quoteSuggestion={quoting.found}
        hasCurrentQuoteStatus={Boolean(quote)}
        onAccept={quoting.accept}
        onCancel={quoting.dismiss}
      />
    </>
  );
}
