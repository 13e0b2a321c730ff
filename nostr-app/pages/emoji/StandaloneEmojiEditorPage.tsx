/*
 * Lets the signed-in user edit the emoji kept directly in the user emoji list. Without an owner
 * there is only a login button. With one, the newest list event is looked up first, and its emoji
 * then fill the shared editor page.
 */
import { UserEmojiList } from "nostr-tools/kinds";
import { useEmojiPack } from "../../providers/contexts/EmojiPackContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { parseUserEmojiList } from "../../services/events/emojis.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { EmojiEditorPage, EmojiPageMessage, type EmojiPageProps } from "./EmojiEditorPage.tsx";
import { useEditorOwner } from "./useEditorOwner.ts";
import { useNewestOwnEvent } from "./useNewestOwnEvent.ts";

/** The user's own emoji that belong to no set. */
export function StandaloneEmojiEditorPage(props: EmojiPageProps) {
  const t = useMessages();
  const { startLogin } = useNostr();
  const owner = useEditorOwner();
  // The key remounts the editor when the account changes, so no state of one owner carries over to
  // the next.
  if (owner) return <OwnEmojiEditor key={owner} owner={owner} {...props} />;
  return (
    <EmojiPageMessage {...props} title={t("My emojis")}>
      <Button onClick={startLogin}>{t("Login")}</Button>
    </EmojiPageMessage>
  );
}

function OwnEmojiEditor({ owner, ...props }: EmojiPageProps & { owner: string }) {
  const t = useMessages();
  const { setStandaloneEmojis } = useEmojiPack();
  const { newest: list, isLate } = useNewestOwnEvent({ pubkey: owner, kind: UserEmojiList });
  const title = t("My emojis");
  // Undefined is a lookup still open, or late; null is an answer that there is no list. Only null
  // goes on to an editor without emoji.
  if (list === undefined) {
    return (
      <EmojiPageMessage {...props} title={title}>
        {isLate ? t("Try again later or check your connection") : <Spinner />}
      </EmojiPageMessage>
    );
  }
  const emojis = list ? parseUserEmojiList(list).emojis : [];
  return (
    <EmojiEditorPage
      {...props}
      title={title}
      name={`list ${owner}`}
      firstEmojis={emojis}
      save={(changed, { startedFrom }) => setStandaloneEmojis(changed, startedFrom.emojis)}
    />
  );
}
