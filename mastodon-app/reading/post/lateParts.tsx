/*
 * Wraps parts of a post so that their modules are imported when a loader is called, not together
 * with this module. Each loader picks one named export out of its module, so a renamed component
 * has to be renamed here too.
 */
import { lazyPart } from "../../core/kit/lazyPart.tsx";

/** What a post shows when it is pressed, or read by itself */
export const PostKeys = lazyPart(async () => (await import("./PostKeys.tsx")).PostKeys);
export const ActionsBar = lazyPart(async () => (await import("./ActionsBar.tsx")).ActionsBar);
export const PostMenu = lazyPart(async () => (await import("./PostMenu.tsx")).PostMenu);
export const PostSheet = lazyPart(async () => (await import("./sheets/PostSheet.tsx")).PostSheet);
export const EditHistoryModal = lazyPart(
  async () => (await import("./EditHistoryModal.tsx")).EditHistoryModal,
);
export const LargeFooter = lazyPart(async () => (await import("./LargeFooter.tsx")).LargeFooter);
export const TranslationBlock = lazyPart(
  async () => (await import("../../core/kit/translation/TranslationBlock.tsx")).TranslationBlock,
);
export const FilteredStatusPeek = lazyPart(
  async () => (await import("./FilteredStatusPeek.tsx")).FilteredStatusPeek,
);
export const CollectionCard = lazyPart(
  async () => (await import("../../core/kit/collections/CollectionCard.tsx")).CollectionCard,
);
/**
 * The second function draws an outline from the poll itself: three options in a poll that is open
 * and not yet voted in give 3 options and 2 lines, and 1 line after the vote.
 */
export const PostPoll = lazyPart(
  async () => (await import("./PostPoll.tsx")).PostPoll,
  ({ poll: { options, voted, expired } }) => (
    // Who can still vote has a line more.
    <div class="poll-outline" style={{ "--options": options.length, "--lines": voted || expired ? 1 : 2 }} />
  ),
);
