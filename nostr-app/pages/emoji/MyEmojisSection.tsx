/*
 * Shows the user's loose emoji as picture tiles, with a button to their editor. The tiles come
 * from the shared emoji collections atom, while the account context tells what to show when there
 * are none. Then it is a skeleton, a hint at silent relays or the plain statement that there are
 * no emoji. Only a signed-in user sees the button.
 */
import { useAtomValue } from "jotai";
import { PencilLine, Plus } from "lucide-react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { emojiCollectionsAtom } from "../../services/emoji/emojiCollectionsAtom.ts";
import { getEmojiKey } from "../../services/events/emojis.ts";
import { toStandaloneEmojiEditor } from "../../services/links.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Image } from "../../ui/images/Image.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./MyEmojisSection.css";

/** The user's own emoji that belong to no set. */
export function MyEmojisSection({ className }: { className?: string }) {
  const t = useMessages();
  const { pubkey, userEmojiListEvent, areListsKnown, areOwnRelaysSilent, checkLogin } = useNostr();
  const { push } = useSecondaryPage();
  const { standalone } = useAtomValue(emojiCollectionsAtom);
  // Decides the button's icon and label as well as the tiles. Emoji in the atom are shown whatever
  // the state of the lists.
  const hasEmojis = standalone.length > 0;
  // A list event that is already there outweighs silent relays, so an empty list is then called
  // empty.
  const isSilent = !userEmojiListEvent && areOwnRelaysSilent;
  // Silence ends the waiting: with a pubkey, no list and unknown lists, the skeleton shows until
  // areOwnRelaysSilent turns true. Without a pubkey there is nothing to wait for.
  const isUnknown = pubkey !== null && !userEmojiListEvent && !areListsKnown && !isSilent;
  return (
    <section className={joinClasses("my-emojis", className)}>
      <header>
        <h2>{t("My emojis")}</h2>
        {pubkey && (
          <Button
            variant="outline"
            size="sm"
            onClick={() => checkLogin(() => push(toStandaloneEmojiEditor()))}
          >
            {hasEmojis ? <PencilLine aria-hidden /> : <Plus aria-hidden />}
            {t(hasEmojis ? "Edit" : "Add emoji")}
          </Button>
        )}
      </header>
      {hasEmojis ? (
        <div className="my-emojis-tiles">
          {standalone.map((emoji) => (
            <Image
              key={getEmojiKey(emoji)}
              image={{ url: emoji.url }}
              alt={`:${emoji.shortcode}:`}
              title={`:${emoji.shortcode}:`}
              hideIfError
              className="my-emojis-picture"
            />
          ))}
        </div>
      ) : isUnknown ? (
        <div className="my-emojis-tiles">
          <Skeleton />
        </div>
      ) : (
        <p>{t(isSilent ? "Try again later or check your connection" : "No custom emojis yet")}</p>
      )}
    </section>
  );
}
