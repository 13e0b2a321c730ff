import { useEffect, useLayoutEffect, useMemo, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PostDraft, WrittenDraft } from "../../services/database/records.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import { randomString } from "../../services/util/randomString.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { postDraftService } from "../drafts/postDraftService.ts";
import { buildPostEvent } from "./buildPostEvent.ts";
import { hasContent, isChanged, type PostInput, toDraftContent } from "./postInput.ts";

/** A preview may have to ask relays what began the thread; the draft doesn't wait for that. */
const PREVIEW_LIMIT_MS = 1000;
/** After such a pause in writing, the text would survive the end of the page. */
const PAUSE_MS = 2000;

interface Saving {
  id: string;
  /** What is stored because the user wanted it so. */
  saved: WrittenDraft | undefined;
  /** What stood under the id before the text was kept without being asked for. */
  unasked: { former: PostDraft | undefined } | undefined;
  /** What this editor has last found or written under the id. */
  ownWords: string[];
  /** The queue has the post, or the user wants none: nothing is kept any more. */
  isOver: boolean;
}

/** A write may still be under way when the next one begins. */
const MAX_OWN_WORDS = 3;

const getWords = ({ text, isPoll, pollCreateData }: WrittenDraft) =>
  JSON.stringify([text, isPoll, pollCreateData]);

export type DraftSaving = ReturnType<typeof useDraftSaving>;

/** Keeps what is being written. `input` is missing until the editor has told of its text. */
export function useDraftSaving(input: PostInput | undefined, initialDraft: WrittenDraft | undefined) {
  const t = useMessages();
  const { pubkey, checkLogin } = useNostr();
  const [firstPubkey] = useState(initialDraft?.pubkey ?? pubkey);
  const getLatest = useLatest({ input, ownerPubkey: pubkey ?? firstPubkey, checkLogin, t });
  const [saving] = useState<Saving>(() => ({
    id: initialDraft?.id ?? randomString(),
    saved: initialDraft,
    unasked: undefined,
    ownWords: initialDraft ? [getWords(initialDraft)] : [],
    isOver: false,
  }));

  const saver = useMemo(() => {
    function createDraft(post: PostInput, ownerPubkey: string, previewEvent?: DraftEvent): WrittenDraft {
      const { id } = saving;
      const preview = previewEvent && { ...previewEvent, id, pubkey: ownerPubkey, sig: "" };
      // The service sets both times.
      const times = { createdAt: 0, updatedAt: 0 };
      const draft = { ...toDraftContent(post), id, pubkey: ownerPubkey, ...times, previewEvent: preview };
      saving.ownWords = [...saving.ownWords, getWords(draft)].slice(-MAX_OWN_WORDS);
      return draft;
    }

    /** Whether somebody has gone on with the text in another tab: what was written there must stay, too. */
    function isOvertaken(): boolean {
      const stored = postDraftService.get(saving.id);
      const { saved, ownWords } = saving;
      // A device that is full still has the words that it took last.
      const own = saved ? [getWords(saved), ...ownWords] : ownWords;
      return stored?.status === "draft" && !own.includes(getWords(stored));
    }

    const isDirty = (): boolean => {
      const { input: post } = getLatest();
      return post !== undefined && hasContent(post) && (!saving.saved || isChanged(post, saving.saved));
    };

    /** What is written after the post has gone out, from another tab perhaps, is a new one. */
    function takeNewId(): void {
      Object.assign(saving, { id: randomString(), saved: undefined, unasked: undefined, ownWords: [] });
    }

    /** For the case that the page or the editor ends: runs without a wait. */
    function keepUnasked(): void {
      const { input: post, ownerPubkey } = getLatest();
      if (!post || !ownerPubkey || saving.isOver || !isDirty()) return;
      if (postDraftService.isTaken(saving.id) || isOvertaken()) takeNewId();
      saving.unasked ??= { former: postDraftService.get(saving.id) };
      postDraftService.keepUnasked(createDraft(post, ownerPubkey)).catch((error: unknown) => {
        console.warn("A text that is being written could not be kept:", error);
      });
    }

    async function saveDraft({ canStayInMemory = false } = {}): Promise<PostDraft | undefined> {
      const { input: post, ownerPubkey } = getLatest();
      if (!post || saving.isOver) return saving.saved;
      if (!hasContent(post) && !post.highlightedText) {
        if ((saving.saved || saving.unasked) && !isOvertaken()) await postDraftService.delete(saving.id);
        Object.assign(saving, { saved: undefined, unasked: undefined });
        return undefined;
      }
      if (!ownerPubkey) {
        void getLatest().checkLogin();
        throw new Error(getLatest().t("You need to login first"));
      }
      if ((await postDraftService.getState(saving.id)) !== "free" || isOvertaken()) {
        if (!isDirty()) return undefined;
        takeNewId();
      }
      const event = await withTimeLimit(
        buildPostEvent({ ...post, pubkey: ownerPubkey }),
        PREVIEW_LIMIT_MS,
      ).catch(() => undefined);
      const draft = createDraft(post, ownerPubkey, event);
      const stored = await postDraftService.saveDraft(draft, { canStayInMemory });
      Object.assign(saving, { saved: draft, unasked: undefined });
      return stored;
    }

    return {
      getId: () => saving.id,
      isDirty,
      isOvertaken,
      takeNewId,
      keepUnasked,
      saveDraft,
      hasPersistedDraft: () => saving.saved !== undefined,
      /** The user leaves, and lets go of what was written since the last saving. */
      discard(): void {
        const { id, unasked, isOver } = saving;
        saving.isOver = true;
        if (!unasked || isOver || isOvertaken()) return;
        postDraftService.restore(id, unasked.former).catch((error: unknown) => {
          console.warn("A discarded text could not be removed:", error);
        });
      },
      /** From now on the queue has the post. */
      handOver(): void {
        saving.isOver = true;
      },
    };
  }, [saving, getLatest]);

  useEffect(() => {
    const handleHiding = () => document.visibilityState === "hidden" && saver.keepUnasked();
    document.addEventListener("visibilitychange", handleHiding);
    window.addEventListener("pagehide", saver.keepUnasked);
    return () => {
      document.removeEventListener("visibilitychange", handleHiding);
      window.removeEventListener("pagehide", saver.keepUnasked);
    };
  }, [saver]);

  // The editor can make way for another one. Its text is still in the page at this moment.
  useLayoutEffect(() => saver.keepUnasked, [saver]);

  const text = input?.text;
  useEffect(() => {
    if (!text) return;
    const timer = setTimeout(saver.keepUnasked, PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text, saver]);

  return saver;
}
