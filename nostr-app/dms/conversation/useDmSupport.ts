/*
 * Keeps a state that says whether somebody can be written to. It is checked at the start and for
 * each new person, again when the network returns, and set directly when a key of the other one is
 * reported. Checks share one LatestRun, so that a later run makes an earlier answer void.
 */
import { useCallback, useEffect, useState } from "react";
import { LatestRun } from "../../services/util/latestRun.ts";
import { listenOnline } from "../../services/util/online.ts";
import { dmService } from "../services.ts";

export type SupportState = "loading" | "supported" | "no_encryption_key" | "no_relays" | "no_answer";

/** Whether one can write to somebody. Asked again when the network is back, until one can. */
export function useDmSupport(peerPubkey: string, isCurrent: boolean) {
  const [state, setState] = useState<SupportState>("loading");
  const [runs] = useState(() => new LatestRun());

  const check = useCallback(
    async (isForced = false) => {
      setState("loading");
      try {
        const support = await runs.run(() => dmService.checkDmSupport(peerPubkey, isForced));
        if (!support) return;
        if (!support.hasDmRelays) setState("no_relays");
        else setState(support.hasEncryptionKey ? "supported" : "no_encryption_key");
      } catch {
        setState("no_answer");
      }
    },
    [peerPubkey, runs],
  );

  useEffect(() => {
    void check();
    return () => {
      // An answer about somebody else comes too late.
      void runs.run(async () => {});
    };
  }, [check, runs]);

  useEffect(() => {
    // Every other state listens, and the check is then forced.
    if (state === "supported") return;
    return listenOnline(() => void check(true));
  }, [state, check]);

  // The other one may set everything up at this very moment.
  useEffect(() => {
    if (!isCurrent || !peerPubkey) return;
    let isOver = false;
    const opening = dmService.subscribeRecipientEncryptionKey(peerPubkey, () => {
      if (isOver) return;
      // An empty run overtakes a check still under way, whose older answer could otherwise replace
      // this one.
      void runs.run(async () => {});
      setState("supported");
    });
    opening.catch(() => {});
    return () => {
      // Opening may not be done yet: the flag silences it at once, and it is closed as soon as it
      // is there.
      isOver = true;
      opening.then(
        (subscription) => subscription.close(),
        () => {},
      );
    };
  }, [isCurrent, peerPubkey, runs]);

  return { state, check };
}
