import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { SPONSOR_URL } from "../../../services/constants/urls.ts";
import "./DonationPrompt.css";

const sponsorLogo = (
  <svg viewBox="0 0 48 48" fill="currentColor" aria-hidden>
    <path d="M24 2l5 17 17 5-17 5-5 17-5-17-17-5 17-5z" />
    <path d="M10 10l10 6-4 4zM38 10l-6 10-4-4zM38 38l-10-6 4-4zM10 38l6-10 4 4z" opacity=".5" />
  </svg>
);

/** Who pays for much of the client. */
export function SponsorsSection() {
  const t = useMessages();
  return (
    <section className="donation-sponsors">
      <h3>{t("Platinum Sponsors")}</h3>
      <a href={SPONSOR_URL} target="_blank" rel="noopener noreferrer">
        {sponsorLogo}
        Windrose
      </a>
    </section>
  );
}
