import { useCallback, useEffect, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import { confirmLoss } from "../../services/client/confirmLoss.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { usePageChosen } from "../../ui/navigation/PageActiveContext.ts";
import { getUsableEncryptionPubkey } from "../keys/keyEvents.ts";
import { runInKeyTurn } from "../keys/runInKeyTurn.ts";
import { dmService, encryptionKeyService } from "../services.ts";
import { restartEngine, startEngine } from "./startEngine.ts";

const LOOK_AGAIN_MS = 60_000;

export type GateState =
  "loading" | "need_login" | "need_relays" | "need_encryption_key" | "need_sync" | "ready";

async function findAnnouncedKey(pubkey: string): Promise<string | null> {
  return getUsableEncryptionPubkey(await encryptionKeyService.queryEncryptionKeyAnnouncement(pubkey));
}

/** What the account still needs for private messages, and the steps to it. */
export function useDmGate() {
  const t = useMessages();
  const { account, pubkey, isInitialized, signEvent, followAccount } = useNostr();
  const getNostr = useLatest({ signEvent, followAccount });
  const isShown = usePageChosen();
  const [gate, setGate] = useState<{ owner: typeof account; state: GateState }>({
    owner: null,
    state: "loading",
  });
  const [visit, setVisit] = useState(0);
  /** Counts checks and steps: only the newest may say what the page shows. */
  const newest = useRef(0);

  /** Begins a step. Gives what sets the state, and says false once another step or account has taken over. */
  const begin = useCallback(() => {
    const mine = ++newest.current;
    const isStillCurrent = getNostr().followAccount();
    return (state?: GateState) => {
      if (mine !== newest.current || !isStillCurrent()) return false;
      if (state) setGate({ owner: account, state });
      return true;
    };
  }, [account, getNostr]);

  /** The stored key must be the one that others write to; one that nobody knows yet is announced. */
  const confirmKey = useCallback(
    async (owner: string, step: ReturnType<typeof begin>) => {
      await runInKeyTurn(owner, async () => {
        // Another tab may have got the key: nothing has started here then.
        if (step()) startEngine(owner);
      });
      const announcedPubkey = await findAnnouncedKey(owner);
      if (!step()) return;
      if (announcedPubkey && announcedPubkey === encryptionKeyService.getEncryptionKeypair(owner)?.pubkey) {
        await dmService.reconcileEncryptionKey(owner, announcedPubkey);
        return;
      }
      await runInKeyTurn(owner, async () => {
        // What was just being replaced is announced by now.
        const newestPubkey = step() && (await findAnnouncedKey(owner));
        if (!step()) return;
        if (!newestPubkey) {
          const { signEvent: sign } = getNostr();
          await encryptionKeyService.publishEncryptionKeyAnnouncement({ signEvent: sign }, owner);
          return;
        }
        if ((await dmService.reconcileEncryptionKey(owner, newestPubkey)) === "needs_sync") {
          console.info("[DM setup] key mismatch detected, entering sync flow");
          step("need_sync");
        }
      });
    },
    [getNostr],
  );

  const check = useCallback(async () => {
    const step = begin();
    setVisit((count) => count + 1);
    if (!pubkey) {
      step("need_login");
      return;
    }
    if (encryptionKeyService.hasEncryptionKey(pubkey)) {
      step("ready");
      // Without an answer the page goes on with the key that it has.
      await confirmKey(pubkey, step).catch(() => {});
      return;
    }
    step("loading");
    try {
      const { hasDmRelays, hasEncryptionKey } = await dmService.checkDmSupport(pubkey);
      if (!hasDmRelays) step("need_relays");
      else step(hasEncryptionKey ? "need_sync" : "need_encryption_key");
    } catch (error) {
      console.error("Failed to check DM setup:", error);
      step("need_relays");
    }
  }, [pubkey, begin, confirmKey]);

  useEffect(() => {
    if (isShown && isInitialized) void check();
  }, [isShown, isInitialized, check]);

  const state = gate.owner === account ? gate.state : "loading";

  useEffect(() => {
    if (state !== "need_relays" || !isShown || !pubkey) return;
    const left = new AbortController();
    const { signal } = left;
    // Perhaps nobody could tell which relays the account has, or another device has chosen them since. What is typed
    // meanwhile stays.
    async function lookAgain(owner: string) {
      while (!signal.aborted) {
        const support = await dmService.checkDmSupport(owner, true).catch(() => null);
        if (support?.hasDmRelays && !signal.aborted) return check();
        await untilOnline(LOOK_AGAIN_MS, signal);
      }
    }
    void lookAgain(pubkey);
    return () => left.abort();
  }, [state, isShown, pubkey, check]);

  useEffect(() => {
    if (!account) return;
    return dmService.onEncryptionKeyChanged((agreement) => {
      newest.current += 1;
      setGate({ owner: account, state: agreement === "adopted" ? "ready" : "need_sync" });
    });
  }, [account]);

  return {
    state,
    /** Another number after each check. */
    visit,
    check,

    /**
     * Makes the account's first key. One that another device has announced meanwhile must come from there; where a
     * silent relay may know of one, only who has pressed for a new key gets it, after a question.
     */
    async enable(isPressed = false): Promise<void> {
      if (!pubkey) return;
      const step = begin();
      try {
        await runInKeyTurn(pubkey, async () => {
          const { event, isSure } = await encryptionKeyService.findAnnouncement(pubkey);
          if (!step()) return;
          const announcedPubkey = getUsableEncryptionPubkey(event);
          if (announcedPubkey) {
            const agreement = await dmService.reconcileEncryptionKey(pubkey, announcedPubkey);
            if (step(agreement === "adopted" ? "ready" : "need_sync")) restartEngine(pubkey);
            return;
          }
          if (!encryptionKeyService.hasEncryptionKey(pubkey)) {
            // Nothing has failed: the button waits for whoever wants one.
            if (!isSure && !isPressed) return;
            if (!isSure) await confirmLoss(AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT);
            if (!step()) return;
            encryptionKeyService.generateEncryptionKey(pubkey);
          }
          await encryptionKeyService.publishEncryptionKeyAnnouncement({ signEvent }, pubkey);
          if (!step("ready")) return;
          toast.success(t("Encryption key published"));
          restartEngine(pubkey);
        });
      } catch (error) {
        console.error("Failed to publish encryption key:", error);
        if (step()) toast.error(t("Failed to publish encryption key"));
        throw error;
      }
    },

    handleSynced(): void {
      if (pubkey && begin()("ready")) startEngine(pubkey);
    },

    /** Puts a new key in the place of the old one, which goes on when that fails. */
    async reset(): Promise<void> {
      if (!pubkey) return;
      begin();
      // Whoever has left the page and come back has begun another step, and still needs the engine.
      const isStillCurrent = followAccount();
      await runInKeyTurn(pubkey, async () => {
        if (!isStillCurrent()) return;
        const old = encryptionKeyService.getEncryptionKeypair(pubkey);
        try {
          dmService.resetEncryption();
          encryptionKeyService.removeEncryptionKey(pubkey);
          encryptionKeyService.generateEncryptionKey(pubkey);
          await encryptionKeyService.publishEncryptionKeyAnnouncement({ signEvent }, pubkey);
          if (!isStillCurrent()) return;
          toast.success(t("Encryption key has been reset"));
          restartEngine(pubkey);
        } catch (error) {
          console.error("Failed to reset encryption key:", error);
          if (old) await dmService.reconcileEncryptionKey(pubkey, old.pubkey);
          if (isStillCurrent()) toast.error(t("Failed to reset encryption key"));
        }
      });
    },
  };
}
