/*
 * Offers fixed amounts, opens the donation dialog with the one pressed, and lists sponsors and
 * recent supporters below. After a donation a timer drops the cached supporters and raises a
 * shared `refreshKey`, which makes the list ask again. The key lives in a module-wide store, not
 * in the component, so it outlasts the prompt.
 */
import { useState, useSyncExternalStore } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { lightningService } from "../../../services/singletons.ts";
import { createStore } from "../../../services/util/store.ts";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { DonationDialog } from "./DonationDialog.tsx";
import { donationAmounts } from "./donationAmounts.ts";
import { RecentSupporters } from "./RecentSupporters.tsx";
import { SponsorsSection } from "./SponsorsSection.tsx";
import "./DonationPrompt.css";

/** So long a receipt may take to reach the relays. */
const REFRESH_AFTER_MS = 6000;

/** Whoever has left this page and come back by then sees another prompt than the one that took the donation. */
const supporterList = createStore({ refreshKey: 0 });

/** Invites donations, and thanks those who have given. */
export function DonationPrompt({ className }: { className?: string }) {
  const t = useMessages();
  // Flag and amount are set together on a press. Closing changes only the flag, so the amount on
  // display does not jump to another while the dialog disappears.
  const [dialog, setDialog] = useState({ isOpen: false, amount: 0 });
  // Each mounted prompt listens, not just the one through which the donation was made.
  const { refreshKey } = useSyncExternalStore(supporterList.listen, supporterList.get);

  function handleDonated() {
    // Not cancelled on unmounting: it touches only the service and the store, so it can still do
    // its work once the prompt has gone.
    setTimeout(() => {
      // Has to come before the new key, since a lookup started by the key could otherwise be
      // answered from the old cache.
      lightningService.invalidateRecentSupportersCache();
      // Reads the present value when the timer fires, so two donations in quick succession count
      // from 0 to 2 instead of both setting 1.
      supporterList.set({ refreshKey: supporterList.get().refreshKey + 1 });
    }, REFRESH_AFTER_MS);
  }
  return (
    <section className={joinClasses("donation", className)}>
      <header>
        <h2>{t("Enjoying Corvane?")}</h2>
        <p>{t("Your donation helps me maintain Corvane and make it better! 😊")}</p>
      </header>
      <div className="donation-amounts">
        {donationAmounts.map(({ amount, emoji, label }) => (
          <button
            key={amount}
            type="button"
            aria-label={t("Donate n sats", { n: amount })}
            onClick={() => setDialog({ isOpen: true, amount })}
          >
            <span aria-hidden>{emoji}</span>
            {label}
          </button>
        ))}
      </div>
      <SponsorsSection />
      <RecentSupporters refreshKey={refreshKey} />
      <DonationDialog
        open={dialog.isOpen}
        setOpen={(isOpen) => setDialog((shown) => ({ ...shown, isOpen }))}
        defaultAmount={dialog.amount}
        onDonated={handleDonated}
      />
    </section>
  );
}
