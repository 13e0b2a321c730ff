/*
 * Takes a donation by zapping the makers' pubkey. DonationDialog supplies the frame, and
 * DonationForm holds amount and message until they are sent. Submitting runs the zap, which is
 * given a way to close the dialog; thanks and `onDonated` follow only after it reports success.
 */
import { useState } from "react";
import { PaymentDialog } from "../../../notes/zaps/PaymentDialog.tsx";
import { useZapping } from "../../../notes/zaps/useZapping.ts";
import { ZapAmountFields, type ZapPreset } from "../../../notes/zaps/ZapAmountFields.tsx";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toast } from "../../../providers/toast.ts";
import { MAKER_DONATION_PUBKEY } from "../../../services/constants/urls.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Label, Textarea } from "../../../ui/controls/TextFields.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { donationAmounts } from "./donationAmounts.ts";
import "./DonationPrompt.css";

/**
 * Enforced by the text area, which takes no more characters than this.
 */
const MAX_MESSAGE_LENGTH = 280;
/** Who gives less is not listed. */
const MIN_LISTED_SATS = 1000;

/**
 * Each preset becomes a pair of label and amount, from the same list that DonationPrompt draws its
 * buttons from.
 */
const PRESETS: ZapPreset[] = donationAmounts.map(({ amount, emoji, label }) => [`${emoji} ${label}`, amount]);

/**
 * Shared by dialog and form; the dialog adds `open` and passes the rest through.
 */
interface DonationFormProps {
  setOpen: (isOpen: boolean) => void;
  defaultAmount?: number;
  /** Also when the dialog has gone before the payment is through. */
  onDonated?: () => void;
}

/** Asks how much the makers of the client shall get. */
export function DonationDialog({ open, setOpen, ...props }: DonationFormProps & { open: boolean }) {
  const t = useMessages();
  return (
    <PaymentDialog open={open} setOpen={setOpen} title={t("Donate to")} pubkey={MAKER_DONATION_PUBKEY}>
      <DonationForm setOpen={setOpen} {...props} />
    </PaymentDialog>
  );
}

/**
 * The default of 1000 sats applies only when no amount is given. A 0 is kept as it is and leaves
 * the button disabled until an amount is chosen.
 */
export function DonationForm({ setOpen, defaultAmount = MIN_LISTED_SATS, onDonated }: DonationFormProps) {
  const t = useMessages();
  // `defaultAmount` is read on mounting only; a later value does not overwrite what the user has
  // entered.
  const [sats, setSats] = useState(defaultAmount);
  const [message, setMessage] = useState("");
  // The second argument is the text for a failure, so this form shows no error of its own.
  const { isZapping, zap } = useZapping(MAKER_DONATION_PUBKEY, "Donation failed");

  async function handleDonate() {
    // Closing is left to the callback, because the dialog may have to go before the payment is
    // settled. Without success it ends here: no thanks, and no refresh of the supporters.
    if (!(await zap(sats, message, () => setOpen(false)))) return;
    toast.success(t("Thank you for supporting Corvane! 💛"));
    // Optional, since the form also works where no list needs to be refreshed.
    onDonated?.();
  }
  return (
    <form
      className="zap-form donation-form"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would reload the page.
        event.preventDefault();
        void handleDonate();
      }}
    >
      <ZapAmountFields sats={sats} onChange={setSats} recipient={MAKER_DONATION_PUBKEY} presets={PRESETS} />
      <div className="donation-message">
        <Label htmlFor="donation-message">{t("Leave a message (optional)")}</Label>
        <Textarea
          id="donation-message"
          rows={3}
          maxLength={MAX_MESSAGE_LENGTH}
          placeholder={t("Say hi or share what you love about Corvane")}
          dir="auto"
          value={message}
          onChange={({ target }) => setMessage(target.value)}
        />
      </div>
      <Button type="submit" size="lg" disabled={isZapping || sats === 0} aria-busy={isZapping}>
        {isZapping && <Spinner />}
        {t("Donate n sats", { n: sats })}
      </Button>
      {sats >= MIN_LISTED_SATS && (
        <p className="donation-note">{t("Your donation will appear in Recent Supporters")}</p>
      )}
    </form>
  );
}
