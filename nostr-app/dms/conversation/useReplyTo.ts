import { useCallback, useEffect, useState } from "react";
import { isObject, listOf, parseJson, readTexts } from "../../services/settings/formats.ts";
import { tabStore } from "../../services/settings/tabStore.ts";
import { loadDraft } from "../composer/editorContent.ts";
import type { ReplyTo } from "../engine/sending.ts";

const readTags = listOf(readTexts);

function readReplyTo(value: unknown): ReplyTo | null {
  if (!isObject(value)) return null;
  const { id, content, senderPubkey } = value;
  if (typeof id !== "string" || typeof content !== "string" || typeof senderPubkey !== "string") return null;
  return { id, content, senderPubkey, tags: readTags(value.tags) ?? [] };
}

/** The message that is being answered. It is kept with the text that was typed and not sent, and as long. */
export function useReplyTo(accountPubkey: string, peerPubkey: string, isOnTop: boolean) {
  const key = `dm-answered:${accountPubkey}:${peerPubkey}`;
  const [replyTo, setReplyTo] = useState(() => {
    // Whoever begins anew may have forgotten whom the last words were for.
    if (loadDraft(accountPubkey, peerPubkey).length === 0) tabStore.remove(key);
    return readReplyTo(parseJson(tabStore.read(key)));
  });

  // Another page of the same conversation may have sent the answer, or begun one to another message.
  useEffect(() => {
    if (!isOnTop) return;
    const kept = readReplyTo(parseJson(tabStore.read(key)));
    setReplyTo((shown) => (JSON.stringify(shown) === JSON.stringify(kept) ? shown : kept));
  }, [isOnTop, key]);

  const change = useCallback(
    (answered: ReplyTo | null) => {
      setReplyTo(answered);
      // At once: what is sent may be stored only when the page has been left.
      if (answered) tabStore.write(key, JSON.stringify(answered));
      else tabStore.remove(key);
    },
    [key],
  );
  return [replyTo, change] as const;
}
