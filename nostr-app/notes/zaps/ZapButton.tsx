import { Zap } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useMemo, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useZap } from "../../providers/contexts/ZapContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { formatAmount } from "../../services/lightning/formatAmount.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { usePress } from "../../ui/controls/usePress.ts";
import { hasListJustMoved } from "../../ui/lists/listMovement.ts";
import { useStuff, useStuffStats } from "../stats/useStuffStats.ts";
import { StatsButton } from "../statsBar/StatsButton.tsx";
import { useZapping } from "./useZapping.ts";
import { ZapDialog } from "./ZapDialog.tsx";
import "./ZapButton.css";

/** Sends money to a note's author: as much as the settings say with a tap, or as much as the dialog says. */
export function ZapButton({ stuff }: { stuff: Stuff }) {
  const t = useMessages();
  const { event } = useStuff(stuff);
  if (event) return <NoteZapButton event={event} />;
  return <StatsButton title={t("Zap")} icon={<Zap aria-hidden />} disabled />;
}

function NoteZapButton({ event }: { event: NostrEvent }) {
  const t = useMessages();
  const { pubkey, checkLogin } = useNostr();
  const { quickZap, defaultZapSats, defaultZapComment } = useZap();
  const { stuffKey } = useStuff(event);
  const stats = useStuffStats(stuffKey);
  const author = getEventAuthor(event);
  const { profile } = useFetchProfile(author);
  const { isZapping, zap } = useZapping(event);
  const [isOpen, setIsOpen] = useState(false);
  const { total, hasZapped } = useMemo(
    () => ({
      total: stats?.zaps?.reduce((sum, { amount }) => sum + amount, 0) ?? 0,
      hasZapped: stats?.zaps?.some((entry) => entry.pubkey === pubkey) ?? false,
    }),
    [stats, pubkey],
  );

  const openDialog = () => checkLogin(() => setIsOpen(true));
  const { handlers } = usePress({
    // The keyboard can't hold a button, and money needs a second look, as an amount of 0 does. The dialog also says whose note it is.
    onPress: ({ isByKeyboard, control }) =>
      quickZap && defaultZapSats > 0 && !isByKeyboard && !hasListJustMoved(control) && !mayBeForeign()
        ? checkLogin(() => zap(defaultZapSats, defaultZapComment))
        : openDialog(),
    ...(quickZap && { onHold: openDialog }),
  });
  const isBusy = isZapping || isOpen;
  return (
    <>
      <StatsButton
        title={t("Zap")}
        icon={<Zap aria-hidden className={hasZapped ? "stats-filled" : ""} />}
        className="zap-button"
        count={total > 0 ? formatAmount(total) : ""}
        isOn={hasZapped}
        isBusy={isBusy}
        disabled={isBusy || !profile?.lightningAddress}
        {...handlers}
      />
      {isOpen && <ZapDialog open setOpen={setIsOpen} pubkey={author} event={event} />}
    </>
  );
}
