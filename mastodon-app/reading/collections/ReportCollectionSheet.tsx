/*
 * Shows a preview of a collection and sends a report about it, with an optional comment and, for a
 * curator on another server, an optional copy to that server. The form's fields are read only on
 * submit, then the sheet is locked until the answer comes. Success closes it; a failure unlocks it
 * for another try.
 */
import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { CollectionCard } from "../../core/kit/collections/CollectionCard.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { useKeptTexts } from "../../core/kit/sheets/useKeptTexts.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import "../sheets/report.css";

export interface ReportCollectionSheetProps {
  collection: mastodon.v1.Collection;
  /** The curator's server, when it is another one */
  domain?: string;
  onClose: () => void;
}

/** Tells the moderators of a collection. */
export function ReportCollectionSheet({ collection, domain, onClose }: ReportCollectionSheetProps) {
  const [isLoading, setLoading] = useState(false);
  // The key contains the collection's id, which keeps the texts of two reports apart.
  const form = useKeptTexts(`report collection ${collection.id}`);

  async function handleSubmit(event: Event) {
    // Otherwise the browser would submit the form itself and load a new page.
    event.preventDefault();
    if (!(event.currentTarget instanceof HTMLFormElement)) return;
    // Read before setLoading: the fields are disabled while sending, and FormData leaves out
    // disabled fields.
    const data = new FormData(event.currentTarget);
    // A comment of spaces alone becomes empty, and the request then carries no comment key at all.
    const comment = String(data.get("comment") ?? "").trim();
    // An unticked box is missing from the data, so get gives null and this is false. It is also
    // false without a domain, when the switch isn't drawn.
    const forward = Boolean(domain) && data.get("forward") === "on";
    setLoading(true);
    // With domain "b.example" and the switch on, forward is true and forwardToDomains is
    // ["b.example"]; otherwise they are false and an empty list, so the two agree.
    const request = {
      accountId: collection.accountId,
      collectionIds: [collection.id],
      category: "spam",
      ...(comment && { comment }),
      forwardToDomains: forward && domain ? [domain] : [],
      forward,
    } as const;
    try {
      // Sent through the client of the user's current account, as clientApi is called without an
      // instance.
      await clientApi().masto.v1.reports.create(request);
      showToastNotice(t("Collection reported"));
      onClose();
    } catch (error) {
      // Unlocks the form with its text intact. After a success this isn't needed, because onClose
      // is called instead.
      setLoading(false);
      showToastNotice(getReason(error) ?? t("Unable to report collection"));
    }
  }

  return (
    <Sheet
      id="report-collection-container"
      title={t("Report Collection")}
      onClose={onClose}
      isSaving={isLoading}
    >
      <div inert class="report-preview">
        <CollectionCard collection={collection} />
      </div>
      <form ref={form} class="collection-form" onSubmit={handleSubmit}>
        <label>
          {t("Additional comments")}
          <textarea name="comment" rows={2} maxLength={1000} disabled={isLoading} dir="auto" />
        </label>
        {domain && (
          <label class="inline">
            <input class="switch" type="checkbox" name="forward" disabled={isLoading} />{" "}
            <span>
              <RichText text="Forward to <0>{domain}</0>" values={{ domain }} components={[<i key="0" />]} />
            </span>
          </label>
        )}
        <footer>
          <button type="submit" class="btn primary" disabled={isLoading}>
            {t("Send Report")} {isLoading && <Loader abrupt />}
          </button>
        </footer>
      </form>
    </Sheet>
  );
}
