import { useEffect, useRef, useState } from "react";
import { getIntlLanguage } from "../../../i18n/intlLanguage.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { toast } from "../../../providers/toast.ts";
import { wallet } from "../../../services/singletons.ts";
import { transactionService } from "../../../services/translation/transactionService.ts";
import { parseWholeNumber } from "../../../services/util/parseWholeNumber.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Input } from "../../../ui/controls/TextFields.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { SettingsGroup } from "../../../ui/settings/SettingsBlocks.tsx";
import { useCorvaneTranslateAccount } from "./CorvaneTranslateAccountProvider.tsx";
import { topUp } from "./topUp.ts";

const PRESETS = [1000, 5000, 10_000, 25_000, 50_000, 100_000];
const MIN_SATS = 1000;
const CHARACTERS_PER_SAT = 100;

/** Sells characters of translation to the account. */
export function TopUpPanel({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { getAccount } = useCorvaneTranslateAccount();
  const [sats, setSats] = useState(MIN_SATS);
  const [isRunning, setIsRunning] = useState(false);
  const page = useRef<AbortController>(null);
  const isEnough = sats >= MIN_SATS;

  useEffect(() => {
    const controller = new AbortController();
    page.current = controller;
    return () => controller.abort();
  }, []);

  async function handleTopUp() {
    const signal = page.current?.signal;
    if (isRunning || !isEnough || !signal) return;
    setIsRunning(true);
    try {
      const result = await topUp(
        { pubkey, sats, signal, onSettled: getAccount },
        { loadKit: wallet.loadKit, transactions: transactionService },
      );
      if (result === "unpaid") toast.error(t("The invoice has expired or the payment was not successful"));
    } catch (error) {
      showFailure(t("Top up failed"), error, "An error occurred while topping up");
    } finally {
      setIsRunning(false);
    }
  }
  const characters = (amount: number) => (amount * CHARACTERS_PER_SAT).toLocaleString(getIntlLanguage());
  return (
    <SettingsGroup title={t("Top up")}>
      <form
        className="top-up"
        onSubmit={(event) => {
          event.preventDefault();
          void handleTopUp();
        }}
      >
        <div className="top-up-presets">
          {PRESETS.map((preset) => (
            <Button
              key={preset}
              variant="secondary"
              className="top-up-preset"
              aria-pressed={sats === preset}
              onClick={() => setSats(preset)}
            >
              <b>
                {preset / 1000}k {t("sats")}
              </b>
              <small>
                {characters(preset)} {t("characters")}
              </small>
            </Button>
          ))}
        </div>
        <div className="top-up-amount">
          <Input
            inputMode="numeric"
            autoComplete="off"
            placeholder={t("Custom amount")}
            aria-label={t("Custom amount")}
            value={sats || ""}
            onChange={({ target }) => setSats(Math.max(0, parseWholeNumber(target.value) || 0))}
          />
          {t("sats")}
        </div>
        {isEnough && <p>{t("Will receive: {n} characters", { n: characters(sats) })}</p>}
        <Button type="submit" size="lg" disabled={isRunning || !isEnough} aria-busy={isRunning}>
          {isRunning && <Spinner />}
          {isEnough
            ? t("Top up {n} sats", { n: sats.toLocaleString(getIntlLanguage()) })
            : t("Minimum top up is {n} sats", { n: MIN_SATS.toLocaleString(getIntlLanguage()) })}
        </Button>
      </form>
    </SettingsGroup>
  );
}
