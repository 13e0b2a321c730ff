/*
 * Puts the whole client together: the nested providers, the page manager and the dialogs that
 * stand beside it. Providers folds a flat list into nested elements, so the order of that list is
 * the order of dependence between them. AppRoot places everything inside that nest, so pages and
 * dialogs read the same contexts. The profile and relay cards are passed down through contexts,
 * which lets pages show them without importing them. Some parts load through dynamic imports,
 * apart from the code that is needed at the start.
 */
import { type ComponentType, type ReactNode, Suspense } from "react";
import { NostrProvider } from "../../accounts/NostrProvider.tsx";
import { ProfileCardContext } from "../../accounts/people/ProfileHoverCard.tsx";
import { DraftBoxProvider } from "../../compose/drafts/DraftBoxProvider.tsx";
import { KeySyncRequestDialog } from "../../dms/keys/KeySyncRequestDialog.tsx";
import { RelayInfoCard } from "../../feeds/relays/info/RelayInfoCard.tsx";
import { EmbeddedNotesProvider } from "../../notes/cards/EmbeddedNote.tsx";
import { RelayCardContext } from "../../notes/kinds/RelayCardContext.ts";
import { BookmarksProvider } from "../../providers/BookmarksProvider.tsx";
import { ContentPolicyProvider } from "../../providers/ContentPolicyProvider.tsx";
import { DeletedEventProvider } from "../../providers/DeletedEventProvider.tsx";
import { EmojiPackProvider } from "../../providers/emojiPack/EmojiPackProvider.tsx";
import { FavoriteRelaysProvider } from "../../providers/favoriteRelays/FavoriteRelaysProvider.tsx";
import { FeedProvider } from "../../providers/feed/FeedProvider.tsx";
import { FollowListProvider } from "../../providers/follow/FollowListProvider.tsx";
import { I18nDirectionProvider } from "../../providers/I18nDirectionProvider.tsx";
import { MediaUploadServiceProvider } from "../../providers/MediaUploadServiceProvider.tsx";
import { MuteListProvider } from "../../providers/muteList/MuteListProvider.tsx";
import { PinListProvider } from "../../providers/PinListProvider.tsx";
import { PinnedUsersProvider } from "../../providers/PinnedUsersProvider.tsx";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { ThemeProvider } from "../../providers/ThemeProvider.tsx";
import { firstToast } from "../../providers/toast.ts";
import { TranslationProvider } from "../../providers/translation/TranslationProvider.tsx";
import { UserTrustProvider } from "../../providers/trust/UserTrustProvider.tsx";
import { UpdaterProvider } from "../../providers/UpdaterProvider.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { ZapProvider } from "../../providers/ZapProvider.tsx";
import { afterFirstNotes } from "../../services/util/firstNotes.ts";
import { lazyContent } from "../../ui/navigation/lazyPage.tsx";
import { lazyPart } from "../../ui/navigation/lazyPart.tsx";
import { EmojiDetailDialogHost } from "../../ui/overlays/EmojiDetailDialogHost.tsx";
import { SignerApprovalStatus } from "../account/SignerApprovalStatus.tsx";
import { PageManager } from "../navigation/PageManager.tsx";
import { WalletDialogEntry } from "../navigation/WalletDialogEntry.tsx";

/**
 * The module exports the card by name, so the loader picks that export out of the module object.
 */
const ProfileCard = lazyContent(async () => (await import("../../notes/people/ProfileCard.tsx")).ProfileCard);
/**
 * Used below inside a function that receives the emoji, so the dialog isn't rendered until the
 * host calls it with one.
 */
const EmojiDetailDialog = lazyContent(
  async () => (await import("../../compose/emoji/EmojiDetailDialog.tsx")).EmojiDetailDialog,
);
/**
 * The race settles with whichever comes first, the first notes or the first toast. A toast that
 * comes early therefore needn't wait for the notes.
 */
const AppToaster = lazyPart(
  async () => (await import("./AppToaster.tsx")).AppToaster,
  () => Promise.race([afterFirstNotes(), firstToast]),
);

/** Outermost first: each may use those above it and none below. */
const PROVIDERS: ComponentType<{ children: ReactNode }>[] = [
  I18nDirectionProvider,
  ScreenSizeProvider,
  UpdaterProvider,
  UserPreferencesProvider,
  ThemeProvider,
  ContentPolicyProvider,
  DeletedEventProvider,
  NostrProvider,
  DraftBoxProvider,
  ZapProvider,
  TranslationProvider,
  FavoriteRelaysProvider,
  FollowListProvider,
  MuteListProvider,
  UserTrustProvider,
  BookmarksProvider,
  EmojiPackProvider,
  PinListProvider,
  PinnedUsersProvider,
  FeedProvider,
  MediaUploadServiceProvider,
  EmbeddedNotesProvider,
];

/**
 * Takes the children as they are and adds the providers around them, so it can wrap other content
 * than AppRoot's too.
 */
export function Providers({ children }: { children: ReactNode }) {
  let tree = children;
  // Wraps from the inside out, hence the reversal: the last in the list goes round the children
  // first, and I18nDirectionProvider ends up outermost. With a list of A, B, C the result is A
  // around B around C. toReversed copies; an in-place reverse would turn the shared list round at
  // each render, and React would remount the entire tree. The loop variable needs its capital
  // letter, or JSX would take it for an HTML tag.
  for (const Provider of PROVIDERS.toReversed()) tree = <Provider>{tree}</Provider>;
  return tree;
}

/** What stands beside the page manager can't navigate: linked names and avatars don't belong there. */
export function AppRoot() {
  // The two card contexts enclose the page manager alone, so the dialogs after it don't receive
  // these cards. The toaster has a Suspense boundary of its own without a fallback: while it
  // loads, nothing shows in its place and the pages beside it stay visible.
  return (
    <Providers>
      <ProfileCardContext value={ProfileCard}>
        <RelayCardContext value={RelayInfoCard}>
          <PageManager />
        </RelayCardContext>
      </ProfileCardContext>
      <KeySyncRequestDialog />
      <EmojiDetailDialogHost>{(emoji) => <EmojiDetailDialog emoji={emoji} />}</EmojiDetailDialogHost>
      <SignerApprovalStatus />
      <WalletDialogEntry />
      <Suspense>
        <AppToaster />
      </Suspense>
    </Providers>
  );
}
