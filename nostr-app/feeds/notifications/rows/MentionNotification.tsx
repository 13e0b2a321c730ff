/*
 * Chooses the wording and the middle part for a note that names, answers or quotes. Being named
 * wins over the rest; an answer that does not name the user gets no description, and a detailed
 * list shows a pill that leads to its parent.
 */
import { NoteReferencePill } from "../../../notes/contentPreview/NoteReferencePill.tsx";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { NotificationListStyle } from "../../../services/constants/policies.ts";
import { getMentionedPubkeys } from "../../../services/events/embeddedReferences.ts";
import { getParentStuff } from "../../../services/events/references.ts";
import { toExternalContent, toNote } from "../../../services/links.ts";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";
import { useOwnNoteDescription } from "./useOwnNoteDescription.ts";

/** Somebody named the user, answered or quoted a note. */
export function MentionNotification({ notification, Icon, isNew }: NotificationProps) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { push } = useSecondaryPage();
  const { notificationListStyle } = useUserPreferences();
  const { parentEventId, parentExternalContent } = getParentStuff(notification, pubkey);
  // The parent event is preferred, and external content serves only when there is no event id.
  // With neither, the path stays empty, and a note that does not name the user is then taken for a
  // quote.
  const parentPath = parentEventId
    ? toNote(parentEventId)
    : parentExternalContent && toExternalContent(parentExternalContent);
  const isNamed = pubkey !== null && getMentionedPubkeys(notification).includes(pubkey);
  const isQuote = !isNamed && !parentPath;
  // Hooks have to run on every render, so this one is called for other notes too, with undefined
  // in place of the event.
  const quoteDescription = useOwnNoteDescription(isQuote ? notification : undefined, "quoted your note");

  const description = isNamed ? t("mentioned you in a note") : isQuote ? quoteDescription : "";
  return (
    <NotificationRow
      icon={<Icon aria-hidden />}
      notification={notification}
      description={description}
      middle={
        parentPath && notificationListStyle === NotificationListStyle.DETAILED ? (
          <NoteReferencePill
            eventId={parentEventId}
            externalContent={parentExternalContent}
            onClick={(press) => {
              // Keeps the press from bubbling to the card around it, whose handler would open the
              // note instead of its parent.
              press.stopPropagation();
              push(parentPath);
            }}
          />
        ) : null
      }
      targetEvent={notification}
      isNew={isNew}
      showStats
    />
  );
}
