import type { TemplateResult } from "lit-html";
import { showToast } from "../../core/page/toasts.ts";
import type { Router } from "../../core/router.ts";
import type { Signal } from "../../core/signals.ts";
import type { ConvoView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { ApiError } from "../../network/api.ts";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import type { PagePresence } from "../shared/pagePresence.ts";
import { unsentTexts } from "./chatDetail/state.ts";

/** How a screen speaks of the conversation that it shows. */
export interface ConvoTexts {
  muted: string;
  unmuted: string;
  muteFailure: string;
  unmuteFailure: string;
  /** Heads the question, and names the button that says yes. */
  leave: string;
  leaveQuestion: (convo: ConvoView) => string | TemplateResult;
  left: string;
  leaveFailure: string;
}

interface Dependencies {
  mutations: DataLayer["mutations"];
  router: Pick<Router, "go">;
  presence: PagePresence;
  $isMuteSaving: Signal.State<boolean>;
  texts: ConvoTexts;
}

const KNOWN_LEAVE_FAILURES: Readonly<Record<string, string>> = {
  // Without the second half its owner would look for the lock here.
  OwnerCannotLeave: "Owner must lock the group before leaving. That needs another client.",
  InvalidConvo: "Conversation not found.",
};

/** Muting a conversation, and leaving it. */
export function createConvoActions({ mutations, router, presence, $isMuteSaving, texts }: Dependencies) {
  async function handleToggleMute(convo: ConvoView, muted: boolean): Promise<void> {
    $isMuteSaving.set(true);
    try {
      await mutations.setConvoMuted(convo, muted);
      showToast(muted ? texts.muted : texts.unmuted);
    } catch (error) {
      console.error("Failed to change the muting of a conversation", error);
      showToast(muted ? texts.muteFailure : texts.unmuteFailure, { style: "error" });
    } finally {
      $isMuteSaving.set(false);
    }
  }

  async function leave(convo: ConvoView): Promise<void> {
    try {
      await mutations.leaveConvo(convo);
    } catch (error) {
      const name = error instanceof ApiError ? (error.data?.error ?? "") : "";
      const known = Object.hasOwn(KNOWN_LEAVE_FAILURES, name) ? KNOWN_LEAVE_FAILURES[name] : undefined;
      if (!known) console.error(texts.leaveFailure, error);
      showToast(known ?? texts.leaveFailure, { style: "error" });
      throw error;
    }
  }

  async function handleLeave(convo: ConvoView): Promise<void> {
    const hasLeft = await confirmModal(texts.leaveQuestion(convo), {
      title: texts.leave,
      confirmButtonText: texts.leave,
      confirmButtonStyle: "danger",
      pendingText: "Leaving",
      onConfirm: () => leave(convo),
    });
    if (!hasLeft) return;
    unsentTexts.delete(convo.id);
    if (presence.isPresent) void router.go("/messages");
    showToast(texts.left);
  }

  return { handleToggleMute, handleLeave };
}
