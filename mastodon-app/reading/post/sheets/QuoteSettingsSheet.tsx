/*
 * Lets the user choose who may quote a post and sends the choice to the server. The server's
 * answer, not the chosen value, is what gets stored, and only then does the sheet close. While the
 * request runs the form is disabled and the sheet gets no close handler; a failure enables both
 * again.
 */
import { useState } from "preact/hooks";
import { clientApi } from "../../../core/api/clients.ts";
import { writeForCertain } from "../../../core/api/writeForCertain.ts";
import { t } from "../../../core/i18n/t.ts";
import { Sheet } from "../../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../../core/kit/toasts/showToastNotice.ts";
import type { StoredStatus } from "../../../core/state/states.ts";
import { saveStatus } from "../../../core/state/statuses.ts";
import { quoteRequests } from "../quoteRequests.ts";
import { StatusView } from "../StatusView.tsx";
import { isQuotePolicy, QUOTE_POLICIES } from "./quotePolicies.ts";
import "./sheets.css";

export interface QuoteSettingsSheetProps {
  /**
   * Without a post there is no preview, and submitting does nothing.
   */
  post?: StoredStatus;
  currentPolicy?: string;
  /** Stores the post, if it was only drawn so far, before it changes. */
  keepStored?: () => void;
  /**
   * Called with true after a successful save and without an argument when the sheet is dismissed.
   */
  onClose?: (isChanged?: boolean) => void;
}

/** Who may quote one of the user's posts. */
export function QuoteSettingsSheet({ post, currentPolicy, keepStored, onClose }: QuoteSettingsSheetProps) {
  const [isLoading, setLoading] = useState(false);

  async function handleSubmit(event: Event) {
    // Otherwise the browser would submit the form itself and load a new page.
    event.preventDefault();
    if (!post || !(event.currentTarget instanceof HTMLFormElement)) return;
    // Read before setLoading, because FormData leaves out disabled fields and the select is
    // disabled while loading. A missing field would turn into the string "null", so the value is
    // checked before it is sent.
    const chosen = String(new FormData(event.currentTarget).get("quoteApprovalPolicy"));
    if (!isQuotePolicy(chosen)) return;
    setLoading(true);
    // The request and the saved answer must use the same instance, here that of the current
    // client.
    const { instance } = clientApi();
    try {
      const { interactionPolicy } = quoteRequests(post.id, instance);
      const changed = await writeForCertain(() => interactionPolicy.update({ quoteApprovalPolicy: chosen }));
      // Comes after the server's answer, so a failed request leaves the store as it was, and
      // before saveStatus, which writes the changed post.
      keepStored?.();
      saveStatus(changed, instance, { skipThreading: true, skipUnfurling: true });
      showToastNotice(t("Quote settings updated"));
      onClose?.(true);
    } catch {
      showToastNotice(t("Failed to update quote settings"));
      // Only a failure ends the loading state; after a success the sheet is expected to close. The
      // select is uncontrolled and keeps the choice for another try.
      setLoading(false);
    }
  }

  // The arrow function keeps arguments of the sheet's own close call from arriving as isChanged. A
  // post without a known policy starts at "public".
  return (
    <Sheet
      id="quote-settings-container"
      title={t("Quote settings for this post")}
      onClose={onClose && !isLoading ? () => onClose() : undefined}
    >
      {post && (
        <div class="post-preview">
          <StatusView status={post} size="s" readOnly />
        </div>
      )}
      <form class="quote-settings" onSubmit={handleSubmit}>
        <select
          name="quoteApprovalPolicy"
          aria-label={t("Quote settings")}
          defaultValue={currentPolicy ?? "public"}
          disabled={isLoading}
        >
          {Object.entries(QUOTE_POLICIES).map(([value, label]) => (
            <option key={value} value={value}>
              {t(label)}
            </option>
          ))}
        </select>
        <button type="submit" class="btn" disabled={isLoading}>
          {t("Save")}
        </button>
      </form>
    </Sheet>
  );
}
