/*
 * Lets the user choose, for each kind of sender, whether notifications are accepted, filtered or
 * ignored. PolicyButton opens the sheet and owns the saving; PolicyForm reads the selects and
 * passes on just the differences. The policy itself lives with the parent, which hears through
 * onChange first the expected state and then the server's answer, or the former policy after a
 * failure.
 */
import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { writeForCertain } from "../../core/api/writeForCertain.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { tellFailure } from "../../core/kit/toasts/tellFailure.ts";
import { NOTIFICATION_POLICY_FILTERS } from "./NOTIFICATION_TEXTS.tsx";
import type { NotificationPolicy } from "./useNotificationExtras.ts";

/**
 * The table of texts decides which fields exist, so a new entry there adds a select to the form.
 */
type Field = keyof typeof NOTIFICATION_POLICY_FILTERS;

interface PolicyButtonProps {
  /** Absent until the server has told it */
  policy: NotificationPolicy | undefined;
  /**
   * Called twice in a save: at once with the expected policy, then with the stored or the former
   * one.
   */
  onChange: (policy: NotificationPolicy) => void;
}

/**
 * A function, so that support for the bot filter is asked at each use and not once when the module
 * loads.
 */
const listFields = () =>
  (Object.keys(NOTIFICATION_POLICY_FILTERS) as Field[]).filter(
    (field) => field !== "forBots" || supportsFeature("@mastodon/notification-bot-filter"),
  );

/**
 * FormData can also give null or a file; this check narrows the value to the three words of the
 * policy.
 */
const isChoice = (value: unknown): value is mastodon.v2.NotificationPolicyType =>
  value === "accept" || value === "filter" || value === "drop";

/**
 * A field that the policy lacks reads as "accept", both for the select's first value and for the
 * comparison on saving. The two must agree, or an untouched field would count as changed.
 */
const readChoice = (policy: NotificationPolicy, field: Field) => policy[field] ?? "accept";

/** Opens the choice whose notifications the server holds back. */
export function PolicyButton({ policy, onChange }: PolicyButtonProps) {
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);

  /**
   * Sends only what the user has changed: another device may have changed the rest. What the user relies on is the policy
   * of the server, so a failure brings it back.
   */
  async function save(changes: Partial<NotificationPolicy>) {
    if (!policy) return;
    close();
    // Shows the choice before the server has confirmed it.
    onChange({ ...policy, ...changes });
    try {
      const { policy: stored } = clientApi().masto.v2.notifications;
      onChange(await writeForCertain(() => stored.update(changes)));
      showToastNotice(t("Notifications settings updated"));
    } catch (error) {
      // This is still the policy from the render in which saving began, so it lacks the changes.
      onChange(policy);
      tellFailure(error);
    }
  }

  return (
    <>
      <button type="button" class="icon-btn" disabled={!policy} onClick={() => setIsOpen(true)}>
        <Icon icon="settings" size="l" alt={t("Notifications settings")} />
      </button>
      {isOpen && policy && (
        <ModalSheet onClose={close}>
          <Sheet title={t("Notifications settings")} onClose={close}>
            <PolicyForm policy={policy} onSave={save} />
          </Sheet>
        </ModalSheet>
      )}
    </>
  );
}

interface PolicyFormProps {
  policy: NotificationPolicy;
  onSave: (changes: Partial<NotificationPolicy>) => void;
}

function PolicyForm({ policy, onSave }: PolicyFormProps) {
  function handleSubmit(event: SubmitEvent & { currentTarget: HTMLFormElement }) {
    // Keeps the browser from submitting the form itself and loading a page.
    event.preventDefault();
    const data = new FormData(event.currentTarget);
    const chosen = listFields().map((field) => [field, data.get(field)] as const);
    // If forBots is absent from the policy, a select left at "accept" is dropped here, while
    // "drop" gives { forBots: "drop" }.
    const changed = chosen.filter(([field, value]) => isChoice(value) && value !== readChoice(policy, field));
    onSave(Object.fromEntries(changed));
  }
  return (
    <form class="policy-form" onSubmit={handleSubmit}>
      <p>{t("Filter notifications from:")}</p>
      {listFields().map((field) => (
        <label key={field}>
          <span>{t(NOTIFICATION_POLICY_FILTERS[field])}</span>
          <select name={field} defaultValue={readChoice(policy, field)}>
            <option value="accept">{t("Accept")}</option>
            <option value="filter">{t("Filter")}</option>
            <option value="drop">{t("Ignore")}</option>
          </select>
        </label>
      ))}
      <p>
        <button type="submit" class="btn primary">
          {t("Save")}
        </button>
      </p>
    </form>
  );
}
