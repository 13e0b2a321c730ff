import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useMemo, useRef, useState } from "react";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { collectMentions } from "./collectMentions.ts";
import { fetchQuotedAuthor } from "./fetchQuotedAuthor.ts";

export interface Mentions {
  /** Whom the post can notify. The author of the note that is answered comes last, and always is notified. */
  candidates: string[];
  parentAuthor: string | undefined;
  /** Whom it will notify. */
  mentions: string[];
  toggle: (pubkey: string) => void;
}

const NOBODY = { text: "", pubkeys: [] as string[] };

/**
 * The people whom a text names, quotes and answers, without its author and those that the user has left out. Who writes
 * under another name is named like everybody else: the gap would tell who it was.
 */
export function useMentions(
  text: string,
  parentEvent: NostrEvent | undefined,
  author: string | undefined,
): Mentions {
  const { mutePubkeySet } = useMuteList();
  const [quotedAuthors, setQuotedAuthors] = useState<ReadonlyMap<string, string | null>>(new Map());
  const [removed, setRemoved] = useState<string[]>([]);
  // Muted people are left out anew with every change of the text.
  const [heard, setHeard] = useState(NOBODY);
  const codesBeingAsked = useRef(new Set<string>());

  const collected = useMemo(
    () => collectMentions(text, parentEvent, quotedAuthors),
    [text, parentEvent, quotedAuthors],
  );
  const unknownCodes = collected.unknownCodes.join(" ");
  // biome-ignore lint/correctness/useExhaustiveDependencies(text): what nobody could answer is asked again while one writes
  useEffect(() => {
    for (const code of unknownCodes.split(" ")) {
      if (!code || codesBeingAsked.current.has(code)) continue;
      codesBeingAsked.current.add(code);
      fetchQuotedAuthor(code)
        .then((author) => setQuotedAuthors((known) => new Map(known).set(code, author)))
        .catch((error: unknown) => console.warn("A quoted note could not be fetched:", code, error))
        .finally(() => codesBeingAsked.current.delete(code));
    }
  }, [unknownCodes, text]);

  const others = useMemo(
    () => [...collected.pubkeys, ...collected.relatedPubkeys].filter((pubkey) => pubkey !== author),
    [collected, author],
  );
  // Who is named anew is notified again.
  const removedNow = removed.filter((pubkey) => others.includes(pubkey));
  if (removedNow.length < removed.length) setRemoved(removedNow);

  return useMemo(() => {
    const { parentEventPubkey } = collected;
    const parentAuthor = parentEventPubkey === author ? undefined : parentEventPubkey;
    const isHeard = (pubkey: string) =>
      !mutePubkeySet.has(pubkey) || (heard.text === text && heard.pubkeys.includes(pubkey));
    const chosen = others.filter((pubkey) => !removed.includes(pubkey) && isHeard(pubkey));
    const last = parentAuthor ? [parentAuthor] : [];
    return {
      candidates: [...others, ...last],
      parentAuthor,
      mentions: [...chosen, ...last],
      toggle(pubkey) {
        if (chosen.includes(pubkey)) {
          setRemoved([...removed, pubkey]);
          return;
        }
        setRemoved(removed.filter((other) => other !== pubkey));
        setHeard({ text, pubkeys: [...(heard.text === text ? heard.pubkeys : []), pubkey] });
      },
    };
  }, [collected, others, author, mutePubkeySet, removed, heard, text]);
}
