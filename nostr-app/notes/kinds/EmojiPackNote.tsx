import { useAtomValue } from "jotai";
import { Check, PencilLine, Plus } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { useEmojiPack } from "../../providers/contexts/EmojiPackContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { emojiCollectionsAtom } from "../../services/emoji/emojiCollectionsAtom.ts";
import { getReplaceableCoordinateFromEvent } from "../../services/events/coordinates.ts";
import { getEmojiKey, parseEmojiSet } from "../../services/events/emojis.ts";
import { compareEvents } from "../../services/events/eventOrder.ts";
import { toEmojiSetEditor } from "../../services/links.ts";
import { clientService } from "../../services/singletons.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Image } from "../../ui/images/Image.tsx";
import { useStepwiseItems } from "../../ui/lists/useStepwiseItems.tsx";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import "./EmojiPackNote.css";

/** More than anybody sees at once. */
const SHOWN_STEP = 200;

/** The set as this page knows it now: its owner may have edited it since the note was loaded. */
function useNewestSet(event: NostrEvent): NostrEvent {
  useAtomValue(emojiCollectionsAtom);
  const known = clientService.getReplaeableEventFromCache(getReplaceableCoordinateFromEvent(event));
  return known && compareEvents(known, event) > 0 ? known : event;
}

/** A set of custom emoji, which others can take into their own. */
export function EmojiPackNote({ event: loaded, className }: { event: NostrEvent; className?: string }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const event = useNewestSet(loaded);
  const { title, emojis } = useMemo(() => parseEmojiSet(event), [event]);
  const { visibleItems, restMark } = useStepwiseItems(emojis, SHOWN_STEP);
  return (
    <div className={className}>
      <header className="emoji-pack-head">
        <h3 dir="auto">{shortenText(title ?? "")}</h3>
        {pubkey === event.pubkey && (
          <Button asChild variant="outline" size="sm">
            <SecondaryPageLink to={toEmojiSetEditor(event)}>
              <PencilLine aria-hidden />
              {t("Edit")}
            </SecondaryPageLink>
          </Button>
        )}
        {pubkey && <PackToggle event={event} />}
      </header>
      <div className="emoji-pack">
        {visibleItems.map(({ shortcode, url }) => (
          <Image
            key={getEmojiKey({ shortcode, url })}
            image={{ url, pubkey: event.pubkey }}
            alt={`:${shortcode}:`}
            title={`:${shortcode}:`}
            hideIfError
            loading="lazy"
            className="emoji-pack-picture"
            classNames={{ wrapper: "emoji-pack-image" }}
          />
        ))}
      </div>
      {restMark}
    </div>
  );
}

/** Puts the set into the user's own list, or takes it out. */
function PackToggle({ event }: { event: NostrEvent }) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { emojiPackCoordinateSet, addEmojiPack, removeEmojiPack } = useEmojiPack();
  const coordinate = getReplaceableCoordinateFromEvent(event);
  const runName = `emoji pack ${coordinate}`;
  const isBusy = useIsRunning(runName);
  const isAdded = emojiPackCoordinateSet.has(coordinate);

  const handleClick = () =>
    checkLogin(() => runOnce(runName, () => (isAdded ? removeEmojiPack(event) : addEmojiPack(event))));

  const Icon = isBusy ? Spinner : isAdded ? Check : Plus;
  const label = isAdded ? "Added" : "Add";
  const busyLabel = isAdded ? "Removing..." : "Adding...";
  return (
    <Button variant={isAdded ? "secondary" : "outline"} size="sm" disabled={isBusy} onClick={handleClick}>
      <Icon aria-hidden />
      {t(isBusy ? busyLabel : label)}
    </Button>
  );
}
