import { useState } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { lightningService } from "../../../services/singletons.ts";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { DonationDialog } from "./DonationDialog.tsx";
import { donationAmounts } from "./donationAmounts.ts";
import { RecentSupporters } from "./RecentSupporters.tsx";
import { SponsorsSection } from "./SponsorsSection.tsx";
import "./DonationPrompt.css";

/** So long a receipt may take to reach the relays. */
const REFRESH_AFTER_MS = 6000;

/** Invites donations, and thanks those who have given. */
export function DonationPrompt({ className }: { className?: string }) {
  const t = useMessages();
  const [dialog, setDialog] = useState({ isOpen: false, amount: 0 });
  const [refreshKey, setRefreshKey] = useState(0);

  function handleDonated() {
    // Also for who has left the page by then: the next visit finds the new list.
    setTimeout(() => {
      lightningService.invalidateRecentSupportersCache();
      setRefreshKey((key) => key + 1);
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
