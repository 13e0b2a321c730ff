import type { NostrEvent } from "nostr-tools/core";
import { Emojisets } from "nostr-tools/kinds";
import { useId, useState } from "react";
import { useEmojiPack } from "../../providers/contexts/EmojiPackContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { type EmojiInfo, parseEmojiSet } from "../../services/events/emojis.ts";
import { getDTagValue } from "../../services/events/tags.ts";
import { randomString } from "../../services/util/randomString.ts";
import { Input, Label } from "../../ui/controls/TextFields.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { EmojiEditorPage, EmojiPageMessage, type EmojiPageProps } from "./EmojiEditorPage.tsx";
import { useEditorOwner } from "./useEditorOwner.ts";
import { useNewestOwnEvent } from "./useNewestOwnEvent.ts";

/** A new set. */
export const NewEmojiSetPage = (props: EmojiPageProps) => <SetForm {...props} />;

interface EmojiSetEditorPageProps extends EmojiPageProps {
  /** Code or id of the set. */
  id: string;
}

export function EmojiSetEditorPage({ id, ...props }: EmojiSetEditorPageProps) {
  const t = useMessages();
  const owner = useEditorOwner();
  const { event, isFetching } = useFetchEvent(id);
  const title = t("Edit emoji set");
  if (event?.kind === Emojisets && event.pubkey === owner)
    return <OwnSet key={id} found={event} {...props} />;
  return (
    <EmojiPageMessage {...props} title={title}>
      {isFetching && !event ? (
        <Spinner />
      ) : (
        t(event?.kind === Emojisets ? "You can only edit your own emoji sets" : "Emoji set not found")
      )}
    </EmojiPageMessage>
  );
}

function OwnSet({ found, ...props }: EmojiPageProps & { found: NostrEvent }) {
  const t = useMessages();
  const { pubkey, kind } = found;
  const newest = useNewestOwnEvent({ pubkey, kind, d: getDTagValue(found) });
  if (newest !== undefined) return <SetForm set={newest ?? found} {...props} />;
  return (
    <EmojiPageMessage {...props} title={t("Edit emoji set")}>
      <Spinner />
    </EmojiPageMessage>
  );
}

function SetForm({ set, ...props }: EmojiPageProps & { set?: NostrEvent }) {
  const t = useMessages();
  const titleId = `emoji-set-title${useId()}`;
  const { createEmojiSet, editEmojiSet } = useEmojiPack();
  // What is edited stays the version that the form began with.
  const [{ edited, first, newSetId }] = useState(() => ({
    edited: set,
    first: set ? parseEmojiSet(set) : { emojis: [] },
    // Pressed again after a lost answer, "Save" makes no second set.
    newSetId: randomString(16),
  }));
  const [title, setTitle] = useState(first.title ?? "");

  async function save(emojis: EmojiInfo[]): Promise<boolean> {
    const saved = edited
      ? await editEmojiSet(edited, title.trim(), emojis)
      : await createEmojiSet(title.trim(), emojis, newSetId);
    return saved !== undefined;
  }
  return (
    <EmojiEditorPage
      {...props}
      title={t(edited ? "Edit emoji set" : "Create emoji set")}
      firstEmojis={first.emojis}
      canSave={(rows) => title.trim() !== "" && rows.some(({ shortcode, url }) => shortcode && url)}
      save={save}
    >
      <Label htmlFor={titleId}>{t("Title")}</Label>
      <Input
        id={titleId}
        value={title}
        placeholder={t("My emoji set")}
        onChange={(event) => setTitle(event.target.value)}
      />
    </EmojiEditorPage>
  );
}
