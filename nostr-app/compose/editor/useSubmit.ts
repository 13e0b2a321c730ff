import { useEffect, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { postDraftService } from "../drafts/postDraftService.ts";
import { getTargetUrls } from "../options/postTargets.ts";
import { uploadAnew } from "../uploads/uploadAnew.ts";
import { findErrorText } from "../uploads/uploadPlaceholders.ts";
import { buildPostEvent, leaveOutEmojiSets } from "./buildPostEvent.ts";
import { canPostWithAccount, createMediaAuthor, resolvePostSigner } from "./postAccounts.ts";
import { getParent, isComplete, type PostInput } from "./postInput.ts";
import type { DraftSaving } from "./useDraftSaving.ts";

interface SubmitOptions {
  input: PostInput | undefined;
  isUploading: boolean;
  isOpen: boolean;
  saving: DraftSaving;
  /** Closes the editor. */
  close: () => void;
}

function chooseRelays({ isPoll, pollCreateData, isProtectedEvent, parentStuff, targets }: PostInput) {
  const chosen = getTargetUrls(targets);
  const others = typeof parentStuff === "string" ? getDefaultRelayUrls() : [];
  return {
    specifiedRelayUrls: isProtectedEvent ? chosen : [],
    additionalRelayUrls: isPoll ? pollCreateData.relays : [...chosen, ...others],
  };
}

/** Hands the post to the queue, once. Until then every wait can end with the editor closed, and nothing goes out. */
export function useSubmit({ input, isUploading, isOpen, saving, close }: SubmitOptions) {
  const t = useMessages();
  const { pubkey, account, checkLogin, getSignerForAccount, followAccount } = useNostr();
  const [isPosting, setIsPosting] = useState(false);
  /** Kept once its post has been handed over. */
  const running = useRef<AbortController>(undefined);
  const isMounted = useRef(false);
  const postAsAccount = input?.postAsAccount ?? account;
  // Who has been signed out meanwhile can press the button, which opens the login.
  const canSign = postAsAccount === null || canPostWithAccount(postAsAccount);
  const canSubmit = input !== undefined && !isUploading && canSign && isComplete(input);
  const getLatest = useLatest({ input, isOpen, canSubmit, pubkey });

  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  /** Whether the editor's work is done. */
  async function hand(post: PostInput, ownerPubkey: string, signal: AbortSignal): Promise<boolean> {
    const isSameUser = followAccount();
    const isWanted = () => !signal.aborted && isMounted.current && getLatest().isOpen && isSameUser();
    if (!postAsAccount) return false;
    // Nobody wants others to read that, and what is out can't be changed.
    const uploadError = findErrorText(post.text);
    if (uploadError) throw new Error(uploadError);
    const state = await postDraftService.getState(saving.getId());
    if (!isWanted()) return false;
    // Where another tab is only about to send it, the queue sends it once.
    const isSettled = state === "taken" || state === "failed";
    if (isSettled && !saving.isDirty()) {
      if (state === "failed") await postDraftService.retry(saving.getId());
      return true;
    }
    if (isSettled || saving.isOvertaken()) saving.takeNewId();
    await saving.saveDraft({ canStayInMemory: true });
    if (!isWanted()) return false;
    const postSigner = await resolvePostSigner(postAsAccount, getSignerForAccount);
    if (!isWanted()) return false;
    if (!postSigner) throw new Error(t("Failed to get the signer for the selected account"));
    const { signer, skipAuthorRelayLookup } = postSigner;
    const { pubkey: authorPubkey } = postAsAccount;
    const isOther = authorPubkey !== ownerPubkey;
    const text = await uploadAnew(post.text, createMediaAuthor(postAsAccount, signer), ownerPubkey);
    const written = await buildPostEvent({ ...post, text, pubkey: authorPubkey });
    const draftEvent = isOther ? leaveOutEmojiSets(written) : written;
    if (!isWanted()) return false;

    saving.handOver();
    void postDraftService.send({
      id: saving.getId(),
      pubkey: authorPubkey,
      ownerPubkey,
      signer,
      draftEvent,
      minPow: post.minPow,
      publishOptions: { ...chooseRelays(post), skipAuthorRelayLookup },
      ...getParent(post.parentStuff),
      highlightedText: post.highlightedText,
    });
    return true;
  }

  async function submit(): Promise<void> {
    const { input: post, canSubmit: isReady, pubkey: ownerPubkey } = getLatest();
    if (running.current || !isReady || !post || !ownerPubkey) return;
    const run = new AbortController();
    running.current = run;
    setIsPosting(true);
    let isDone = false;
    try {
      isDone = await hand(post, ownerPubkey, run.signal);
    } catch (error) {
      if (!run.signal.aborted) showFailure(t("Failed to post"), error);
    }
    if (isDone) close();
    else if (running.current === run) stop();
  }

  /** Whoever leaves while a signer still thinks it over doesn't want the post to go out. */
  function stop(): void {
    running.current?.abort();
    running.current = undefined;
    setIsPosting(false);
  }

  return { canSubmit, isPosting, submit: () => checkLogin(submit), stop };
}
