/*
 * Draws one post with everything around it inside a scrolling deck. The post itself is read from
 * the store, while useThread supplies the entries, so the post can appear before the thread has
 * finished loading. Until the store has it, a skeleton or a failed load stands in its place. The
 * deck ref ties the parts together: scrolling, keys, header and the effects below all find posts
 * through it. Scroll positions are kept by post id in threadMemory, outlive a move from post to
 * post, and are cleared when the component unmounts.
 */
import { useCallback, useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { useEditHistory } from "../../core/kit/editHistory.ts";
import { LongWait } from "../../core/kit/LongWait.tsx";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { StatusView, type StatusViewProps } from "../post/StatusView.tsx";
import { ThreadCountContext } from "../post/ThreadBadge.tsx";
import type { BuiltThread, NestedReply } from "./buildThread.ts";
import { closePost } from "./closePost.ts";
import { EditHistoryControls } from "./EditHistoryControls.tsx";
import { HeroNotes } from "./HeroNotes.tsx";
import { FIRST_LIMIT, ThreadEntries } from "./ThreadEntries.tsx";
import { ThreadHeader } from "./ThreadHeader.tsx";
import { clearThreadMemory, threadMemory } from "./threadMemory.ts";
import { describePost } from "./threadTitle.ts";
import { useThread } from "./useThread.ts";
import { useThreadKeys } from "./useThreadKeys.ts";
import { useThreadScroll } from "./useThreadScroll.ts";
import "./StatusThread.css";

const REVEAL_AFTER_MS = 1000;
const MEDIA_SCROLL_MS = 400;
/**
 * An ownCount from 1 to 99 is passed down as one more, so 4 becomes 5. Both 0 and 100 give 0.
 */
const MAX_OWN_COUNT = 99;
/**
 * Buttons that already carry the spoiling class are left out, so a click sent to these matches
 * doesn't toggle a cover that was opened before.
 */
const COVERS = ".spoiler-button:not(.spoiling), .spoiler-media-button:not(.spoiling)";

export interface StatusThreadProps {
  id: string;
  instance?: string;
  /** The page behind the post */
  closeLink: string;
  /** Pictures of the thread are shown over it. */
  isMediaOpen: boolean;
}

/**
 * Depth first: each reply comes before its own replies. A reply without any falls back to the
 * empty list, which ends the recursion.
 */
const listReplyKeys = (replies: readonly NestedReply[] = [], instance: string): (string | undefined)[] =>
  replies.flatMap((reply) => [statusKey(reply.id, instance), ...listReplyKeys(reply.replies, instance)]);

/** Every post of the thread, drawn or not: the others are dropped from the store while nobody is here. */
const listKeys = ({ entries }: BuiltThread, instance: string) =>
  entries.flatMap(({ id, replies }) => [statusKey(id, instance), ...listReplyKeys(replies, instance)]);

/** Whether the thread has the window to itself, and the way to change that */
function useFullView(): [boolean, () => void] {
  const [search, setSearch] = useSearchParams();
  // Worked out once, on mount: nothing was visited before in the app and the tab has a single
  // history entry. Later navigation doesn't change the answer.
  const [isDirect, setIsDirect] = useState(() => !states.prevLocation && history.length === 1);
  const isFull = isDirect || Boolean(search.get("view"));

  function toggle() {
    // Without this, a thread that was opened directly would stay full whatever the address says.
    setIsDirect(false);
    for (const name of ["media", "media-only", "view"]) search.delete(name);
    // isFull still holds the value from before the press. On a direct visit it is true, so no view
    // is set, and with isDirect now false the thread leaves full view.
    if (!isFull) search.set("view", "full");
    // Replacing the entry keeps each toggle from becoming a step for Back.
    setSearch(search, { replace: true });
  }
  return [isFull, toggle];
}

/** Puts the picture that was pressed into the address. Stays the same function, so that no post is drawn again. */
function useMediaOpener(): NonNullable<StatusViewProps["onMediaClick"]> {
  const [search, setSearch] = useSearchParams();
  // The callback below is made once and would keep the first address it saw. It reads this ref
  // instead, which every render refreshes.
  const newest = useRef({ search, setSearch });
  newest.current = { search, setSearch };
  return useCallback((event, index, _media, post) => {
    event.preventDefault();
    event.stopPropagation();
    // A copy, so that the address params of the current render stay as they are until setSearch
    // runs.
    const next = new URLSearchParams(newest.current.search);
    // The address counts from 1: the third picture has index 2 and is written as media=3.
    next.set("media", String(index + 1));
    next.set("mediaStatusID", post.id);
    // Beside a picture the next one takes its place: one step back closes them all.
    newest.current.setSearch(next, { replace: newest.current.search.has("media") });
  }, []);
}

/** A post with all that it answers and all that answers it. */
export function StatusThread({ id, instance: given, closeLink, isMediaOpen }: StatusThreadProps) {
  const api = clientApi({ instance: given });
  // The instance comes from the client, not from the prop, which may be missing. Store keys and
  // post links are all built with this one.
  const { instance } = api;
  const [search] = useSearchParams();
  const deck = useRef<HTMLDivElement>(null);
  const [limit, setLimit] = useState(FIRST_LIMIT);
  // Fixed on mount, so opening or closing a picture later doesn't start the slide again.
  const [isSliding] = useState(() => Boolean(states.prevLocation) && !isMediaOpen);
  const [isFull, toggleView] = useFullView();
  const openMedia = useMediaOpener();
  const hero = useEntry(states.statuses, statusKey(id, instance));
  const { phase, error, thread, isOld, reload } = useThread(id, api);
  const { editHistoryMode, editHistoryRef, editedAtIndex = 0, exitEditHistory } = useEditHistory();
  const { entries, ownCount, descendantsCount } = thread;
  const isLoading = phase === "loading";
  const isKnown = Boolean(hero);
  // Holds an id only while pictures are open. Otherwise it is false or null, and the scroll effect
  // below does nothing.
  const viewedID = isMediaOpen && search.get("mediaStatusID");
  useTitle(describePost(hero), "/:instance?/s/:id");
  useThreadScroll(deck, id, entries, isKnown);
  useThreadKeys(deck, {
    isMediaOpen,
    close: () => closePost(closeLink),
    exitHistory: editHistoryMode ? exitEditHistory : undefined,
  });

  // The empty dependency list makes the cleanup run on unmount alone. With id listed, moving to
  // another post of the thread would wipe the remembered positions.
  useEffect(
    () => () => {
      clearThreadMemory();
      states.reloadStatusPage = 0;
    },
    [],
  );

  // The link that led here is gone with the thread before.
  useEffect(() => deck.current?.focus({ preventScroll: true }), [id, instance]);

  // Whoever opens a post wants to see it, which says nothing of the posts that it quotes.
  useEffect(() => {
    // The cover can't be found before the post is drawn. isKnown is a dependency, so the wait
    // starts once the post arrives.
    if (!isKnown) return;
    const timer = setTimeout(() => {
      const covers = deck.current?.querySelector(".hero")?.querySelectorAll<HTMLElement>(COVERS) ?? [];
      // One click at most, on the first cover outside a quoted card. A second cover in the post
      // stays closed.
      [...covers].find((cover) => !cover.closest(".status-card-container"))?.click();
    }, REVEAL_AFTER_MS);
    // Leaving for another post within the second cancels the click, so it can't land on the next
    // post.
    return () => clearTimeout(timer);
  }, [id, instance, isKnown]);

  // Beside its pictures a post is in view too.
  useEffect(() => {
    if (!viewedID) return;
    const timer = setTimeout(() => {
      const post = deck.current?.querySelector(`.status-link[href*="/${CSS.escape(viewedID)}"]`);
      // With "nearest" the deck doesn't move vertically when the post is already in full view.
      post?.scrollIntoView({ block: "nearest", inline: "center", behavior: "instant" });
    }, MEDIA_SCROLL_MS);
    return () => clearTimeout(timer);
  }, [viewedID]);

  function showSensitive() {
    // The list from querySelectorAll doesn't change while covers open and stop matching, so none
    // is skipped.
    for (const button of deck.current?.querySelectorAll<HTMLElement>(COVERS) ?? []) button.click();
  }

  // Scales the edit slider from 0 to 1: with 5 versions, index 2 gives 2 / 4 = 0.5. With one
  // version or none the divisor is held at 1, which avoids dividing by zero.
  const versions = editHistoryRef?.current?.length ?? 0;
  const classes = [
    "status-deck deck-container",
    isFull && "deck-view-full",
    isSliding && "slide-in",
    editHistoryMode && "edit-history-mode",
  ];
  return (
    <ThreadCountContext.Provider value={ownCount > 0 && ownCount <= MAX_OWN_COUNT ? ownCount + 1 : 0}>
      <div
        ref={deck}
        class={classes.filter(Boolean).join(" ")}
        style={
          editHistoryMode
            ? { "--edit-history-percentage": editedAtIndex / Math.max(1, versions - 1) }
            : undefined
        }
        tabIndex={-1}
        onScroll={({ currentTarget }) => {
          // While the thread loads, scrolling may come from the list changing height. Storing it
          // would overwrite the position remembered for this id.
          if (!isLoading) threadMemory.scrollPositions.set(id, currentTarget.scrollTop);
        }}
      >
        <div class="deck">
          <ThreadHeader
            {...{ deck, hero, instance, entries, closeLink, isOld, isFull, isLoading }}
            hasReplies={descendantsCount > 0}
            onReload={reload}
            onToggleView={toggleView}
            onShowSensitive={showSensitive}
          />
          <EditHistoryControls />
          {hero ? (
            <ThreadEntries
              {...{ thread, instance, limit, isLoading }}
              onLimitChange={setLimit}
              isTranslated={Number(search.get("translate")) > 0}
              onMediaClick={openMedia}
              heroNotes={
                <HeroNotes {...{ hero, instance, phase, reload }} hasReplies={descendantsCount > 0} />
              }
            />
          ) : phase === "error" ? (
            <FailedLoad text={t("Unable to load post")} error={error} onRetry={reload} />
          ) : (
            <ul class="timeline contextual">
              <li class="hero">
                <StatusView skeleton size="l" />
                <LongWait />
              </li>
            </ul>
          )}
          <div hidden data-state-post-ids={listKeys(thread, instance).join(" ")} />
        </div>
      </div>
    </ThreadCountContext.Provider>
  );
}
