/*
 * Works out what the user can do with a note, as plain data: a label, an icon and either a
 * function to run or a list of choices. There are no hooks here; state and functions come in as
 * dependencies, so the menu, the drawer and the tests can share the result. Who is logged in and
 * who wrote the note decide which entries exist. The list reflects the state at the time of the
 * call and has to be built again when that changes.
 */
import type { LucideIcon } from "lucide-react";
import {
  Bell,
  BellOff,
  Bookmark,
  BookmarkX,
  Code,
  Copy,
  Link,
  Pin,
  PinOff,
  SatelliteDish,
  Trash2,
  TriangleAlert,
} from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { ShortTextNote } from "nostr-tools/kinds";
import type { ReactNode } from "react";
import { lookupMessage as t } from "../../i18n/lookupMessage.ts";
import type { Bookmarks } from "../../providers/contexts/BookmarksContext.ts";
import type { MuteList } from "../../providers/contexts/MuteListContext.ts";
import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import type { PinList } from "../../providers/contexts/PinListContext.ts";
import { copyText } from "../../providers/copyText.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { showSlowSaving } from "../../providers/showSlowSaving.ts";
import { getNoteBech32Id } from "../../services/events/bech32Ids.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { isListTagOf } from "../../services/events/listedEvents.ts";
import { isProtectedEvent } from "../../services/events/tags.ts";
import { pubkeyToNpub } from "../../services/events/userIds.ts";
import { toNoteShareUrl } from "../../services/links.ts";

export interface SubAction {
  /**
   * Needed besides the label, which may be any React node and so can't serve as a key.
   */
  key: string;
  label: ReactNode;
  run: () => unknown;
  /** A new group begins with it. */
  isFirst?: boolean;
}

export interface NoteAction {
  /**
   * Also the key of the entry in the menu and the drawer, so no two in a list may share it.
   */
  label: string;
  icon: LucideIcon;
  /**
   * The menu draws a line above such an entry.
   */
  isFirst?: boolean;
  isDestructive?: boolean;
  /**
   * Menu and drawer don't wait for the result, so an action that returns a promise has to deal
   * with its failures itself.
   */
  run?: () => unknown;
  /** What there is to choose from, in place of `run`. */
  subActions?: SubAction[];
}

export interface NoteActionDeps {
  nostr: NostrValue;
  muteList: MuteList;
  bookmarks: Bookmarks;
  pinList: PinList;
  /**
   * Come ready-made from the caller and become the choices behind one entry.
   */
  republishActions: SubAction[];
  openDialog: (name: "raw" | "report") => void;
}

/** What the user can do with a note now. */
export function getNoteActions(event: NostrEvent, deps: NoteActionDeps): NoteAction[] {
  const { nostr, republishActions, openDialog } = deps;
  const author = getEventAuthor(event);
  // These two aren't opposites. `isOwn` asks who signed the event, `isByOther` whom getEventAuthor
  // names. Where those differ, a user who signed it can get both the entries for reporting and the
  // one for deletion; with nobody logged in, both are false.
  const isOwn = nostr.pubkey !== null && event.pubkey === nostr.pubkey;
  const isByOther = nostr.pubkey !== null && author !== nostr.pubkey;
  // Gives back a handler, so the text is fixed when the list is built but copied only on a press.
  const copy = (text: string) => () => copyText(text);
  // The order here is the order on screen; entries that depend on something are spread in from an
  // array of one or none. A protected event can be republished only by its signer, as it isn't for
  // others to hand to relays. Pins are for the user's own short text notes.
  return [
    { label: t("Copy event ID"), icon: Copy, run: copy(getNoteBech32Id(event)) },
    { label: t("Copy user ID"), icon: Copy, run: copy(pubkeyToNpub(author) ?? "") },
    { label: t("Copy share link"), icon: Link, run: copy(toNoteShareUrl(event)) },
    { label: t("Copy note content"), icon: Copy, run: copy(event.content) },
    { label: t("View raw event"), icon: Code, isFirst: true, run: () => openDialog("raw") },
    ...(nostr.pubkey ? [getBookmarkAction(event, deps)] : []),
    ...(isOwn || !isProtectedEvent(event)
      ? [
          {
            label: t("Republish to ..."),
            icon: SatelliteDish,
            isFirst: true,
            subActions: republishActions,
          },
        ]
      : []),
    ...(isOwn && event.kind === ShortTextNote ? [getPinAction(event, deps.pinList)] : []),
    ...(isByOther
      ? [
          {
            label: t("Report"),
            icon: TriangleAlert,
            isFirst: true,
            isDestructive: true,
            run: () => openDialog("report"),
          },
          ...getMuteActions(author, deps.muteList),
        ]
      : []),
    ...(isOwn ? [getDeleteAction(event, nostr)] : []),
  ];
}

function getBookmarkAction(event: NostrEvent, { nostr, bookmarks }: NoteActionDeps): NoteAction {
  // Without a bookmark list yet, nothing is bookmarked and the entry offers to add.
  const isBookmarked = nostr.bookmarkListEvent?.tags.some(isListTagOf(event)) ?? false;
  // The function is called apart from its object, so it mustn't rely on `this`.
  const change = isBookmarked ? bookmarks.removeBookmark : bookmarks.addBookmark;
  return {
    label: t(isBookmarked ? "Remove bookmark" : "Bookmark"),
    icon: isBookmarked ? BookmarkX : Bookmark,
    isFirst: true,
    // `change` is called inside the callback, so nothing is saved before `checkLogin` goes ahead.
    run: () => nostr.checkLogin(() => showSlowSaving(change(event))),
  };
}

function getPinAction(event: NostrEvent, { pinnedEventHexIdSet, pin, unpin }: PinList): NoteAction {
  const isPinned = pinnedEventHexIdSet.has(event.id);
  return {
    label: t(isPinned ? "Unpin from profile" : "Pin to profile"),
    icon: isPinned ? PinOff : Pin,
    // Its toast has told of a failure.
    run: () => (isPinned ? unpin(event) : pin(event)).catch(() => {}),
  };
}

/** What the user can do about somebody whom he doesn't want to read, or didn't. */
export function getMuteActions(author: string, muteList: MuteList): NoteAction[] {
  const { mutePubkeySet, unmutePubkey, mutePubkeyPrivately, mutePubkeyPublicly } = muteList;
  // Spread first, so that a later field can replace its own: unmuting takes another icon but stays
  // marked as destructive.
  const look = { isDestructive: true, icon: BellOff };
  // Takes the function, not its promise, so the change starts on the press and not while the list
  // is built.
  const save = (change: (pubkey: string) => Promise<void>) => () => showSlowSaving(change(author));
  if (mutePubkeySet.has(author)) {
    return [{ ...look, label: t("Unmute user"), icon: Bell, isFirst: true, run: save(unmutePubkey) }];
  }
  // Only the first has `isFirst`, which keeps both ways of muting in one group.
  return [
    { ...look, label: t("Mute user privately"), isFirst: true, run: save(mutePubkeyPrivately) },
    { ...look, label: t("Mute user publicly"), run: save(mutePubkeyPublicly) },
  ];
}

function getDeleteAction(event: NostrEvent, { attemptDelete }: NostrValue): NoteAction {
  const label = t("Try deleting this note");
  return {
    label,
    icon: Trash2,
    isFirst: true,
    isDestructive: true,
    async run() {
      // Nothing brings a note back that relays have deleted.
      if (!window.confirm(label)) return;
      // The failure is shown here and goes no further, so `run` resolves either way. The label
      // serves as the entry's text, as the question and as the heading of the failure.
      await attemptDelete(event).catch((error: unknown) => showFailure(label, error));
    },
  };
}
