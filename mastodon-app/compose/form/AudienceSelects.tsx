/*
 * Draws the two toolbar selects that decide who may quote a post and who sees it. Both read the
 * form's state and write back through its change method, so the form stays the one place that
 * holds the values. The quote select appears where the server supports native quotes, and the
 * visibility narrows what it offers. Both are disabled while the form is loading.
 */
import { supportsFeature, supportsNativeQuote } from "../../core/api/features.ts";
import { type Message, msg, t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { VISIBILITY_ICONS, VISIBILITY_LABELS, type Visibility } from "../../core/kit/visibility.ts";
import { type ComposeForm, useForm } from "./ComposeForm.ts";
import { changeVisibility } from "./changeVisibility.ts";
import { isQuotePolicy, isVisibility, type QuotePolicy } from "./fields.ts";
import { ToolbarSelect } from "./ToolbarSelect.tsx";

/**
 * In the order in which the menu shows them, from the widest to the narrowest.
 */
const POLICIES: [value: QuotePolicy, label: Message][] = [
  ["public", msg("Anyone can quote")],
  ["followers", msg("Your followers can quote")],
  ["nobody", msg("Only you can quote")],
];

/**
 * From the widest audience to the narrowest; local stands second, on servers that support it under
 * either feature name.
 */
function listVisibilities(): Visibility[] {
  const hasLocal =
    supportsFeature("@pleroma/local-visibility-post") || supportsFeature("@akkoma/local-visibility-post");
  return ["public", ...(hasLocal ? (["local"] as const) : []), "unlisted", "private", "direct"];
}

export interface AudienceSelectsProps {
  form: ComposeForm;
}

/** Who may quote the post, and who sees it. */
export function AudienceSelects({ form }: AudienceSelectsProps) {
  const { visibility, quoteApprovalPolicy: policy, loadState, quoteLink } = useForm(form);
  const isLoading = loadState === "loading";
  // For these two, every quote policy but "nobody" is greyed out.
  const isClosed = visibility === "private" || visibility === "direct";

  function handleVisibility(value: string) {
    // A select gives a plain string; the guard narrows it to a known visibility and ignores
    // others.
    if (!isVisibility(value)) return;
    // A new visibility can affect other fields too, so changeVisibility works out the whole change
    // from the current state.
    form.change(changeVisibility(form.state, value));
    // Here quoteLink is still the value from the last render, while form.state already has the new
    // one. The notice thus appears when this very change has put a link in, and not again on later
    // changes while the link stays.
    if (!quoteLink && form.state.quoteLink) {
      showToastNotice(t("Quotes can't be embedded in private mentions."));
    }
  }

  return (
    <>
      {supportsNativeQuote() && (
        <ToolbarSelect
          name="quoteApprovalPolicy"
          label={t("Quote settings")}
          value={policy}
          disabled={isLoading}
          highlighted={policy !== "public"}
          onChange={(value) => isQuotePolicy(value) && form.change({ quoteApprovalPolicy: value })}
          face={
            <>
              <Icon icon="quote2" size="l" alt={t("Quote settings")} />
              {policy !== "public" && <Icon icon={policy === "followers" ? "group" : "block"} />}
            </>
          }
        >
          {POLICIES.map(([value, label]) => (
            <option key={value} value={value} disabled={isClosed && value !== "nobody"}>
              {t(label)}
            </option>
          ))}
        </ToolbarSelect>
      )}
      <ToolbarSelect
        name="visibility"
        label={t(VISIBILITY_LABELS[visibility])}
        value={visibility}
        disabled={isLoading || Boolean(form.request.editStatus)}
        highlighted={visibility !== "public"}
        onChange={handleVisibility}
        face={
          visibility === "public" || visibility === "direct" ? (
            <Icon icon={VISIBILITY_ICONS[visibility]} size="l" alt={t(VISIBILITY_LABELS[visibility])} />
          ) : (
            t(VISIBILITY_LABELS[visibility])
          )
        }
      >
        {listVisibilities().map((value) => (
          <option key={value} value={value}>
            {t(VISIBILITY_LABELS[value])}
          </option>
        ))}
      </ToolbarSelect>
    </>
  );
}
