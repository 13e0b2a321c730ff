import {
  BookmarkList,
  Contacts,
  Emojisets,
  Metadata,
  Mutelist,
  Pinlist,
  RelayList,
  Relaysets,
  UserEmojiList,
} from "nostr-tools/kinds";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { AdditionalKind } from "../constants/kinds.ts";
import { confirmLate } from "../util/confirmLate.ts";

/** What the user knows them by. */
const NAMES: Record<number, string> = {
  [Metadata]: "Profile",
  [Contacts]: "Following",
  [Mutelist]: "Muted",
  [Pinlist]: "Pinned",
  [AdditionalKind.PINNED_USERS]: "Pinned",
  [BookmarkList]: "Bookmarks",
  [RelayList]: "Read & Write Relays",
  [AdditionalKind.FAVORITE_RELAYS]: "Favorite Relays",
  [Relaysets]: "Relay sets",
  [AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT]: "Messages",
  [AdditionalKind.DM_RELAYS]: "Your DM Relays",
  [AdditionalKind.BLOSSOM_SERVER_LIST]: "Media servers",
  [UserEmojiList]: "My emojis",
  [Emojisets]: "Emoji set",
};

/** Asks before a list of which a silent relay may have more is replaced. Fails when the user would rather not. */
export async function confirmLoss(kind: number): Promise<void> {
  const name = lookupMessage(NAMES[kind] ?? "");
  if (await confirmLate(lookupMessage("UnansweredListConfirmation", { name }))) return;
  throw new Error(lookupMessage("Cancelled"));
}
