import { t } from "../../core/i18n/t.ts";
import { StatusView } from "../../reading/post/StatusView.tsx";
import type { FoundQuote } from "./findQuote.ts";

export interface QuoteSuggestionProps {
  quoteSuggestion: FoundQuote | null;
  hasCurrentQuoteStatus: boolean;
  onAccept: () => void;
  onCancel: () => void;
}

/** Offers to quote a post to which a link was pasted. */
export function QuoteSuggestion(props: QuoteSuggestionProps) {
  const { quoteSuggestion, hasCurrentQuoteStatus, onAccept, onCancel } = props;
  if (!quoteSuggestion) return null;
  const { status, instance, url } = quoteSuggestion;
  return (
    <aside class="quote-suggestion">
      <p>
        <b>{t("Turn link into a quote?")}</b>
        <br />
        <small class="clip" dir="ltr">
          {url}
        </small>
      </p>
      <StatusView status={status} instance={instance} size="s" readOnly />
      <p class="quote-suggestion-choices">
        <button type="button" class="btn small plain" onClick={onCancel}>
          {hasCurrentQuoteStatus ? t("Cancel") : t("Keep as link")}
        </button>
        <button type="button" class="btn small" onClick={onAccept}>
          {hasCurrentQuoteStatus ? t("Replace current quote") : t("Turn into quote")}
        </button>
      </p>
    </aside>
  );
}
