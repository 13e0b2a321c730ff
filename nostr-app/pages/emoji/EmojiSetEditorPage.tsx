/*
 * Holds the pages for making a new emoji set and for changing one, which meet in the same form. An
 * existing set passes three gates: it must be found, be an emoji set of the owner, and then be
 * looked up once more in its newest version. Until a gate opens, a message page shows a spinner or
 * the reason. The form hands its emoji to the create or edit function of the emoji pack context.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Emojisets } from "nostr-tools/kinds";
import { useEmojiPack } from "../../providers/contexts/EmojiPackContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { type EmojiInfo, parseEmojiSet } from "../../services/events/emojis.ts";
import { getDTagValue } from "../../services/events/tags.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import { EmojiEditorPage, EmojiPageMessage, type EmojiPageProps } from "./EmojiEditorPage.tsx";
import type { EmojiForm } from "./emojiRows.ts";
import { useEditorOwner } from "./useEditorOwner.ts";
import { useNewestOwnEvent } from "./useNewestOwnEvent.ts";

/** A new set. */
export function NewEmojiSetPage(props: EmojiPageProps) {
  const t = useMessages();
  // The form's name contains the owner, so the form waits until the account state is initialized.
  const { isInitialized } = useNostr();
  if (isInitialized) return <SetForm {...props} />;
  return (
    <EmojiPageMessage {...props} title={t("Create emoji set")}>
      <Spinner />
    </EmojiPageMessage>
  );
}

interface EmojiSetEditorPageProps extends EmojiPageProps {
  /** Code or id of the set. */
  id: string;
}

export function EmojiSetEditorPage({ id, ...props }: EmojiSetEditorPageProps) {
  const t = useMessages();
  const owner = useEditorOwner();
  const { event, isFetching, isSilent } = useFetchEvent(id);
  const title = t("Edit emoji set");
  // Another user's set falls through to the message below. The key gives a different id a form of
  // its own.
  if (event?.kind === Emojisets && event.pubkey === owner)
    return <OwnSet key={id} found={event} {...props} />;
  return (
    <EmojiPageMessage {...props} title={title}>
      {isFetching && !event ? (
        <Spinner />
      ) : isSilent ? (
        t("Try again later or check your connection")
      ) : (
        t(event?.kind === Emojisets ? "You can only edit your own emoji sets" : "Emoji set not found")
      )}
    </EmojiPageMessage>
  );
}

function OwnSet({ found, ...props }: EmojiPageProps & { found: NostrEvent }) {
  const t = useMessages();
  const { pubkey, kind } = found;
  const { newest, isLate } = useNewestOwnEvent({ pubkey, kind, d: getDTagValue(found) });
  // Undefined means that the lookup hasn't ended, while null means it ended without an event. Null
  // therefore falls back to the set that was found.
  if (newest !== undefined) return <SetForm set={newest ?? found} {...props} />;
  return (
    <EmojiPageMessage {...props} title={t("Edit emoji set")}>
      {isLate ? t("Try again later or check your connection") : <Spinner />}
    </EmojiPageMessage>
  );
}

function SetForm({ set, ...props }: EmojiPageProps & { set?: NostrEvent }) {
  const t = useMessages();
  const owner = useEditorOwner();
  const { createEmojiSet, editEmojiSet } = useEmojiPack();
  const first = set && parseEmojiSet(set);

  async function save(emojis: EmojiInfo[], form: EmojiForm): Promise<boolean> {
    const title = form.setTitle.trim();
    // An edit passes along what the form started from. A new set passes the form's own id instead,
    // so a second try with the same form names the same set.
    const saved = set
      ? await editEmojiSet(set, { title, emojis }, form.startedFrom)
      : await createEmojiSet(title, emojis, form.newSetId);
    // An undefined result counts as not saved. A rejected call isn't caught here and reaches
    // whoever called save.
    return saved !== undefined;
  }
  return (
    <EmojiEditorPage
      {...props}
      title={t(set ? "Edit emoji set" : "Create emoji set")}
      name={`set ${owner} ${set ? getDTagValue(set) : "new"}`}
      firstEmojis={first?.emojis ?? []}
      firstSetTitle={first?.title ?? ""}
      save={save}
    />
  );
}
