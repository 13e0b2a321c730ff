/*
 * Draws a card for each emoji set named by an "a" tag of the user's list event. The tags become
 * naddr codes, and each row fetches its own event by its code. A skeleton stands in until the list
 * is there, the lists are known or the user's relays turn out silent. After that an empty result
 * gets words.
 */
import { useMemo } from "react";
import { NoteCard } from "../../notes/cards/NoteCard.tsx";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { generateBech32IdFromATag } from "../../services/events/bech32Ids.ts";
import { tagNameEquals } from "../../services/events/tags.ts";
import { StepwiseList } from "../../ui/lists/StepwiseList.tsx";

/** The emoji sets of the user's list; the one added last comes first. */
export function EmojiPackList() {
  const t = useMessages();
  const { pubkey, userEmojiListEvent, areListsKnown, areOwnRelaysSilent } = useNostr();
  const codes = useMemo(() => {
    const tags = userEmojiListEvent?.tags.filter(tagNameEquals("a")) ?? [];
    // A tag that yields no code is dropped by flatMap. It also makes a new array, so reverse
    // leaves the event's tags as they are.
    return tags.flatMap((tag) => generateBech32IdFromATag(tag) ?? []).reverse();
  }, [userEmojiListEvent]);

  if (pubkey && !userEmojiListEvent && !areListsKnown && !areOwnRelaysSilent) return <NoteCardSkeleton />;
  if (codes.length === 0) {
    const isSilent = !userEmojiListEvent && areOwnRelaysSilent;
    const text = isSilent ? "Try again later or check your connection" : "no emoji packs found";
    return <p className="emoji-packs-empty">{t(text)}</p>;
  }
  return (
    <StepwiseList items={codes} getKey={(code) => code} row={(code) => <EmojiPackListItem naddr={code} />} />
  );
}

function EmojiPackListItem({ naddr }: { naddr: string }) {
  const t = useMessages();
  const { event, isFetching, isSilent } = useFetchEvent(naddr);
  if (event) return <NoteCard event={event} originalNoteId={naddr} />;
  if (isFetching) return <NoteCardSkeleton />;
  // An answered fetch without an event leaves no trace in the list; only silence gets a message.
  if (!isSilent) return null;
  return <p className="list-end list-unreached">{t("Try again later or check your connection")}</p>;
}
