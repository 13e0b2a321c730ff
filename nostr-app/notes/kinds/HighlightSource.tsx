import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { AvatarOrName } from "../../accounts/people/AvatarOrName.tsx";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../services/events/bech32Ids.ts";
import { parseCoordinate } from "../../services/events/coordinates.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { findLikelyAuthor } from "../../services/events/tags.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";
import { toNote } from "../../services/links.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { ContentPreview } from "../contentPreview/ContentPreview.tsx";
import { ExternalLink } from "../inline/ExternalLink.tsx";
import { findSourceTag } from "./findSourceTag.ts";
import { holdsPassage } from "./holdsPassage.ts";
import { readShownText } from "./readShownText.ts";

/** Where a highlighted passage comes from. */
export function HighlightSource({ event }: { event: NostrEvent }) {
  const t = useMessages();
  const tag = findSourceTag(event);
  const [name, value] = tag ?? [];
  if (!tag || !value) return null;
  if (name === "e" || name === "a") return <EventSource highlight={event} tag={tag} value={value} />;
  if (name !== "r") return null;
  return (
    <div className="highlight-source">
      {t("From")}
      <ExternalLink url={value} />
    </div>
  );
}

/** Whether the words stand neither in the event as it is written nor as it is read. */
function useIsInvented(event: NostrEvent | undefined, passage: string): boolean {
  const isDoubtful = useMemo(() => event !== undefined && !holdsPassage(event, passage), [event, passage]);
  const { value: content } = useLookup(isDoubtful ? event : undefined, readShownText);
  return useMemo(
    () => event !== undefined && content !== undefined && !holdsPassage({ ...event, content }, passage),
    [event, content, passage],
  );
}

interface EventSourceProps {
  highlight: NostrEvent;
  tag: string[];
  value: string;
}

/** Anybody can say that somebody else has written something. */
function EventSource({ highlight, tag, value }: EventSourceProps) {
  const t = useMessages();
  const isAddress = tag[0] === "a";
  const code = isAddress
    ? generateBech32IdFromATag(tag)
    : generateBech32IdFromETag(tag, findLikelyAuthor(highlight));
  const { event } = useFetchEvent(code);
  const namedAuthor = isAddress ? parseCoordinate(value).pubkey : "";
  const author = event ? getEventAuthor(event) : namedAuthor;
  const isInvented = useIsInvented(event, highlight.content);
  if (!code && !isValidPubkey(author)) return null;
  return (
    <>
      <div className="highlight-source">
        {t("From")}
        {isValidPubkey(author) && <AvatarOrName userId={author} size="xSmall" />}
        {code && (
          <SecondaryPageLink to={toNote(event ?? code)} className="highlight-link" dir="auto">
            {event ? <ContentPreview event={event} /> : isAddress ? code : value}
          </SecondaryPageLink>
        )}
      </div>
      {isInvented && <p className="highlight-doubt">{t("Not word for word in the source")}</p>}
    </>
  );
}
