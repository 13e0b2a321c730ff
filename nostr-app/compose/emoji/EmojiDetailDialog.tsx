import { useAtomValue } from "jotai";
import { Check, Plus } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import type { ReactNode } from "react";
import { useEmojiPack } from "../../providers/contexts/EmojiPackContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { emojiCollectionsAtom } from "../../services/emoji/emojiCollectionsAtom.ts";
import { getReplaceableCoordinateFromEvent } from "../../services/events/coordinates.ts";
import { type EmojiInfo, getEmojiKey, parseEmojiSet } from "../../services/events/emojis.ts";
import { clientService } from "../../services/singletons.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import type { ButtonVariant } from "../../ui/controls/buttonVariants.ts";
import { Image } from "../../ui/images/Image.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import "./EmojiDetailDialog.css";

/** A custom emoji that somebody has used, and how to get it. */
export function EmojiDetailDialog({ emoji }: { emoji: EmojiInfo }) {
  const t = useMessages();
  const { standalone } = useAtomValue(emojiCollectionsAtom);
  const { addStandaloneEmoji, removeStandaloneEmoji } = useEmojiPack();
  const { shortcode, url, setAddress } = emoji;
  const isAdded = standalone.some((own) => getEmojiKey(own) === getEmojiKey(emoji));
  const change = isAdded ? removeStandaloneEmoji : addStandaloneEmoji;
  return (
    <div className="emoji-detail">
      <div className="emoji-detail-head">
        <Image image={{ url }} alt={shortcode} className="emoji-detail-picture" />
        <div>
          <p className="emoji-detail-name" dir="auto">
            {shortcode}
          </p>
          <AddButton
            runName={`emoji ${getEmojiKey(emoji)}`}
            isAdded={isAdded}
            variant="default"
            onClick={() => change({ shortcode, url })}
          >
            {t(isAdded ? "Added to my emojis" : "Add this emoji")}
          </AddButton>
        </div>
      </div>
      {setAddress && <EmojiSetDetailDialog setAddress={setAddress} />}
    </div>
  );
}

/** The set that an emoji comes from. */
function EmojiSetDetailDialog({ setAddress }: { setAddress: string }) {
  const { isFetching, value: set } = useLookup(setAddress, async (address) => {
    const [found] = await clientService.fetchEmojiSetEvents([address]);
    return found ?? undefined;
  });
  if (isFetching)
    return (
      <div className="emoji-set-loading">
        <Spinner />
      </div>
    );
  return set ? <EmojiSet set={set} /> : null;
}

function EmojiSet({ set }: { set: NostrEvent }) {
  const t = useMessages();
  const { emojiPackCoordinateSet, addEmojiPack, removeEmojiPack } = useEmojiPack();
  const { title, emojis } = parseEmojiSet(set);
  const coordinate = getReplaceableCoordinateFromEvent(set);
  const isAdded = emojiPackCoordinateSet.has(coordinate);
  return (
    <section className="emoji-set">
      <header>
        <h3 dir="auto">{title || t("Emoji set")}</h3>
        <AddButton
          runName={`emoji pack ${coordinate}`}
          isAdded={isAdded}
          variant="outline"
          size="sm"
          onClick={() => (isAdded ? removeEmojiPack(set) : addEmojiPack(set))}
        >
          {t(isAdded ? "Added" : "Add whole set")}
        </AddButton>
      </header>
      <div className="emoji-set-pictures">
        {emojis.map((emoji) => (
          <Image
            key={getEmojiKey(emoji)}
            image={{ url: emoji.url, pubkey: set.pubkey }}
            alt={emoji.shortcode}
            title={`:${emoji.shortcode}:`}
            hideIfError
            loading="lazy"
            className="emoji-set-picture"
          />
        ))}
      </div>
    </section>
  );
}

interface AddButtonProps {
  /** The same thing can be added elsewhere at the same time. */
  runName: string;
  isAdded: boolean;
  /** While it isn't added. */
  variant: ButtonVariant;
  size?: "sm";
  onClick: () => Promise<void>;
  children: ReactNode;
}

/** Visitors have nothing to add to. */
function AddButton({ runName, isAdded, variant, size, onClick, children }: AddButtonProps) {
  const { pubkey, checkLogin } = useNostr();
  const isBusy = useIsRunning(runName);
  if (!pubkey) return null;
  const Icon = isBusy ? Spinner : isAdded ? Check : Plus;
  return (
    <Button
      variant={isAdded ? "secondary" : variant}
      size={size}
      disabled={isBusy}
      onClick={() => checkLogin(() => runOnce(runName, onClick))}
    >
      <Icon aria-hidden />
      {children}
    </Button>
  );
}
