/*
 * Draws a form with one address field and asks the given instance to send an account's posts
 * there. The button stays off until the browser finds the address valid, and the whole form is off
 * while a request runs. The outcome is told in a notice.
 */
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";

interface EmailSubscriptionFormProps {
  accountId: string;
  instance: string;
}

/** The kit's types don't know that accounts can be read by mail. */
interface SubscribableAccount {
  emailSubscriptions: { create(params: { email: string }): Promise<unknown> };
}

/** Sends an account's posts to somebody by mail. */
export function EmailSubscriptionForm({ accountId, instance }: EmailSubscriptionFormProps) {
  const [email, setEmail] = useState("");
  const [isValid, setValid] = useState(false);
  const [isBusy, setBusy] = useState(false);

  async function handleSubmit(event: Event) {
    event.preventDefault();
    if (!email) return;
    setBusy(true);
    try {
      // The request goes to the instance passed in, so accountId has to be the account's id on
      // that server.
      const account: unknown = clientApi({ instance }).masto.v1.accounts.$select(accountId);
      await (account as SubscribableAccount).emailSubscriptions.create({ email });
      showToastNotice(t("Check your inbox"));
      setEmail("");
      // Emptying the field through state fires no input event, so the validity is reset by hand;
      // otherwise the button would stay on beside an empty field.
      setValid(false);
    } catch {
      // The address stays in the field, so another try needs no typing.
      showToastNotice(t("Unable to subscribe"));
    } finally {
      setBusy(false);
    }
  }

  return (
    <form class="email-subscription" onSubmit={handleSubmit}>
      <input
        type="email"
        required
        autocomplete="email"
        placeholder={t("Email address")}
        aria-label={t("Email address")}
        value={email}
        disabled={isBusy}
        onInput={({ currentTarget }) => {
          setEmail(currentTarget.value);
          setValid(currentTarget.validity.valid);
        }}
      />
      <button type="submit" class="btn" disabled={isBusy || !isValid}>
        {t("Subscribe")}
      </button>
    </form>
  );
}
