/*
 * Shows one window of a timeline, with buttons that load newer or older posts in place of an
 * endless list. A TimelineWindow made once per mount holds entries, phase and mode; the component
 * subscribes to it, leaves out entries of barred people and draws the rest. On mount a kept window
 * is put back along with its scroll position, or, if there is none, the newest posts are loaded.
 * Before other entries are drawn an anchor is taken from the rows still on the page, and the
 * layout effect after drawing restores it, then keeps the new window. Checks for news only reveal
 * the buttons, unless the list is empty.
 */
import type { ComponentChildren } from "preact";
import { useSyncExternalStore } from "preact/compat";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { FilterContext, type FilterPlace } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { usePageVisibility } from "../../core/start/usePageVisibility.ts";
import { isFromBarred } from "../../core/state/barredPeople.ts";
import { states } from "../../core/state/states.ts";
import { noteFirstPosts } from "../../core/util/firstPosts.ts";
import { DeckHead, type DeckHeadProps } from "./DeckHead.tsx";
import { getEntryKey, leaveOutPosts } from "./grouping.ts";
import { ItemNavigation } from "./lateParts.ts";
import { SkeletonRows } from "./SkeletonRows.tsx";
import { findAnchor, restoreAnchor, useHeldPlace } from "./scrollAnchor.ts";
import { scrollToTop } from "./scrollToTop.ts";
import { isStale, keepWindow, readWindow, type ScrollAnchor, verifyPosts } from "./storedWindow.ts";
import { TimelineItem } from "./TimelineItem.tsx";
import { TimelineWindow, type WindowMode, type WindowSource, type WindowState } from "./timelineWindow.ts";
import { untilGesture } from "./untilGesture.ts";
import { useNews } from "./useNews.ts";
import { useScrollDirection } from "./useScrollDirection.ts";
import { useScrollRest } from "./useScrollRest.ts";
import { useUnbarredEntries } from "./useUnbarredEntries.ts";
import "./Timeline.css";
import "./Timeline2.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

const REST_MS = 500;
const SETTLING_MS = 3000;

export interface Timeline2Props extends Pick<WindowSource, "fetchItems" | "dedupeBoosts"> {
  title?: string;
  titleComponent?: ComponentChildren;
  /**
   * The kept window is read and written under this id and the instance, so two timelines that
   * share both would overwrite each other's place.
   */
  id: string;
  instance?: string;
  emptyText?: string;
  errorText?: string;
  useItemID?: boolean;
  /** Whether there are posts above this one */
  checkForUpdates?: (place: { minID: string | undefined }) => Promise<boolean>;
  checkForUpdatesInterval?: number;
  headerStart?: DeckHeadProps["start"];
  headerEnd?: ComponentChildren;
  timelineStart?: ComponentChildren;
  filterContext?: FilterPlace;
  showFollowedTags?: boolean;
  showReplyParent?: boolean;
}

/**
 * Keeps a post where it stood when the page was left, while parts of posts are still coming and the list is perhaps too
 * short for that. Ends by itself, at the latest when the reader does something; gives what ends it.
 */
function holdAnchor(container: HTMLElement, anchor: ScrollAnchor): () => void {
  // The observer reports once when it starts and again at each change of size, and each report
  // scrolls the anchor back to its place.
  const observer = new ResizeObserver(() => restoreAnchor(container, anchor));
  // A scrolling box keeps its own size while its content grows, so a child is watched instead.
  if (container.firstElementChild) observer.observe(container.firstElementChild);
  return untilGesture(() => observer.disconnect(), SETTLING_MS);
}

/** A timeline of which a part is shown, and which moves on only when its reader says so. */
export function Timeline2(props: Timeline2Props) {
  const { id, title, emptyText, errorText, filterContext, checkForUpdates } = props;
  const { instance } = clientApi({ instance: props.instance });
  const { settings, filtersChangedAt } = useSnapshot(states);
  const container = useRef<HTMLDivElement>(null);
  // Read once, at mount. Entries kept before the last change of filters were chosen under the old
  // ones, so with updatedAt 1000 and filtersChangedAt 2000 the window is dropped and the mount
  // effect loads afresh. Equal times still count as current.
  const [kept] = useState(() => {
    const found = readWindow(id, instance);
    return found && found.updatedAt >= filtersChangedAt ? found : undefined;
  });
  // The source is taken from the first render only. A later change of fetchItems, instance or
  // filterContext doesn't reach this window, so another timeline needs a new mount, for example
  // through another key.
  const [timeline] = useState(
    () =>
      new TimelineWindow(
        { fetchItems: props.fetchItems, instance, filterContext, dedupeBoosts: props.dedupeBoosts },
        kept?.place,
      ),
  );
  // Both functions are handed over without their object, so they must work without a "this".
  // getState has to give the same object until something changes, or the component would draw
  // again and again.
  const state = useSyncExternalStore(timeline.subscribe, timeline.getState);
  const { entries: loaded, phase, mode, showNewer, showOlder } = state;
  const entries = useUnbarredEntries(loaded);
  const [isHeaderHidden, setHeaderHidden] = useState(false);
  // Set just before other entries are drawn and used up by the layout effect after it. It starts
  // with the kept place, for the first drawing.
  const anchor = useRef(kept?.scrollAnchor);
  // The unfiltered list as last drawn, compared by identity to tell a change of entries from a
  // mere change of phase or mode.
  const drawnEntries = useRef(loaded);
  // Starts with the kept time: scrolling writes the window again, and an old one must not look
  // fresh because of that.
  const updatedAt = useRef(kept?.updatedAt ?? Date.now());

  function load(mode: WindowMode) {
    // The subscriber below takes no anchor for "start", so the reader is brought to the top here,
    // without an animation that would still run when the posts come.
    if (mode === "start") container.current?.scrollTo({ top: 0, behavior: "instant" });
    void timeline.load(mode);
  }

  // What the reader looks at by then stays where it is when posts come above.
  useLayoutEffect(
    () =>
      timeline.subscribe(() => {
        // The store has the new entries already while the page still shows the old rows, so this
        // is the last moment at which their positions can be measured.
        const next = timeline.getState();
        if (next.entries === drawnEntries.current || next.mode === "start" || !container.current) return;
        anchor.current = findAnchor(container.current);
      }),
    [],
  );

  // An error or an empty answer counts too, and so do entries that stand while a further load
  // runs.
  const isLoaded = phase === "default" || phase === "error" || entries.length > 0;
  useEffect(() => {
    if (isLoaded) noteFirstPosts();
  }, [isLoaded]);

  /** Resolves to whether there are newer posts. */
  async function lookForNewer(): Promise<boolean> {
    // Asked of the store, not of the render: useNews may call this long after the render that made
    // it.
    const { entries, phase, minID: newest } = timeline.getState();
    const isEmpty = leaveOutPosts(entries, isFromBarred).length === 0;
    if ((isEmpty && phase !== "default") || !checkForUpdates) return false;
    // With nothing visible there is no post to compare with, so the check is asked without a lower
    // bound.
    const minID = isEmpty ? undefined : newest;
    // A failure becomes undefined and not false, which would claim that nothing is newer and hide
    // the buttons. The answer is also dropped if minID changed meanwhile, since it then speaks of
    // another window.
    const isThere = await checkForUpdates({ minID }).catch(() => undefined);
    // Without an answer the way up stays open where it was.
    if (isThere === undefined || timeline.getState().minID !== newest) return timeline.getState().showNewer;
    // Nobody's place is lost in an empty list, so the posts are loaded at once instead of being
    // offered.
    if (isThere && isEmpty) load("start");
    else timeline.showNewer(isThere);
    return isThere;
  }

  // Once the buttons for newer posts are there, a further check could tell nothing more.
  useNews({
    look: lookForNewer,
    isPaused: showNewer || !checkForUpdates,
    intervalMs: props.checkForUpdatesInterval,
  });

  const keep = () => {
    // Phase and mode describe a load in progress, which no restored window could finish.
    const { phase: _, mode: __, ...current } = timeline.getState();
    // After a reload nobody would know any more whom to leave out.
    const place = { ...current, entries: leaveOutPosts(current.entries, isFromBarred) };
    const scrollAnchor = container.current ? findAnchor(container.current) : undefined;
    keepWindow(id, instance, { place, updatedAt: updatedAt.current, scrollAnchor });
  };

  useEffect(() => {
    if (!kept) load("start");
    else {
      void lookForNewer();
      if (isStale(kept)) void verifyPosts(kept.place.entries, instance);
    }
  }, []);

  // At mount both values are equal, so the first run loads nothing and leaves that choice to the
  // mount effect. Only a later change starts anew.
  const filteredAt = useRef(filtersChangedAt);
  useEffect(() => {
    if (filteredAt.current !== filtersChangedAt) load("start");
    filteredAt.current = filtersChangedAt;
  }, [filtersChangedAt]);

  useLayoutEffect(
    () =>
      container.current && kept?.scrollAnchor ? holdAnchor(container.current, kept.scrollAnchor) : undefined,
    [],
  );

  // The first run draws what was kept or nothing at all; without this flag a restored window would
  // be stamped with the present time.
  const isFirstRun = useRef(true);
  useLayoutEffect(() => {
    // Must come before keep(), which measures the scroll position and would otherwise write down a
    // shifted one.
    if (container.current && anchor.current) restoreAnchor(container.current, anchor.current);
    // Left in place, it would pull the reader back at the next drawing.
    anchor.current = undefined;
    drawnEntries.current = loaded;
    // Entries are written only after a load has succeeded, not while one runs or after it failed.
    if (!isFirstRun.current && phase === "default") {
      updatedAt.current = Date.now();
      keep();
    }
    isFirstRun.current = false;
  }, [entries, showNewer, showOlder]);

  useHeldPlace(container);

  // The place is written once the reader has come to rest.
  useScrollRest(container, keep, REST_MS);

  // A hidden page may be closed without further notice, so the place is written right away.
  usePageVisibility((isVisible) => {
    if (!isVisible) keep();
    else if (kept && isStale(kept)) void verifyPosts(timeline.getState().entries, instance);
  });

  useScrollDirection(container, ({ scrollDirection, nearReachStart }) =>
    setHeaderHidden(settings.autoHideBars && scrollDirection === "end" && !nearReachStart),
  );

  function retry(event?: MouseEvent) {
    // When the network is back, the newest posts don't take the place of what is being read.
    if (!event && mode === "start" && entries.length > 0) void lookForNewer();
    else void timeline.retry();
  }

  // Stands where the load failed: below the list for "next", above it for the other modes, and in
  // its place when there are no entries.
  const failure = phase === "error" && (
    <div class="state" role="alert">
      <p>{errorText}</p>
      <TryAgain onRetry={retry} />
    </div>
  );

  return (
    <FilterContext.Provider value={filterContext}>
      <div ref={container} id={`${id}-page`} class="deck-container timeline-2-container" tabIndex={-1}>
        <ItemNavigation listRef={container} />
        <div class="timeline-deck deck">
          <DeckHead
            title={title ? (props.titleComponent ?? <h1 dir="auto">{title}</h1>) : undefined}
            start={props.headerStart}
            end={props.headerEnd}
            isHidden={isHeaderHidden}
            onPress={() => scrollToTop(container.current)}
            onDoublePress={() => load("start")}
          />
          {props.timelineStart}
          {entries.length > 0 ? (
            <>
              {showNewer && <NewerButtons state={state} onLoad={load} />}
              {mode !== "next" && failure}
              <ul class="timeline">
                {entries.map((entry) => (
                  <TimelineItem
                    key={getEntryKey(entry)}
                    status={entry}
                    instance={instance}
                    useItemID={props.useItemID}
                    filterContext={filterContext}
                    showFollowedTags={props.showFollowedTags}
                    showReplyParent={props.showReplyParent}
                  />
                ))}
              </ul>
              {mode === "next" && failure ? (
                failure
              ) : showOlder ? (
                <div class="timeline-pagination timeline-pagination-bottom">
                  <button
                    type="button"
                    class="btn plain block"
                    data-pagination-trigger="next"
                    disabled={phase === "loading"}
                    onClick={() => load("next")}
                  >
                    {phase === "loading" ? <Loader abrupt /> : <Icon icon="arrow-down" alt={t("Next")} />}
                  </button>
                </div>
              ) : (
                phase !== "loading" && <p class="ui-state insignificant">{t("The end.")}</p>
              )}
            </>
          ) : phase === "default" ? (
            <p class="state">{emptyText}</p>
          ) : (
            failure || (
              <ul class="timeline">
                <SkeletonRows count={5} />
              </ul>
            )
          )}
        </div>
      </div>
    </FilterContext.Provider>
  );
}

interface NewerButtonsProps {
  state: WindowState;
  onLoad: (mode: WindowMode) => void;
}

/** The way to the newest posts, and to the next newer ones */
function NewerButtons({ state: { phase, mode }, onLoad }: NewerButtonsProps) {
  // Any load disables both buttons, but only the one that matches the mode shows a loader. During
  // "next" both are disabled and neither does.
  const loading = phase === "loading" ? mode : undefined;
  const isStarting = loading === "start";
  return (
    <div class="timeline-pagination timeline-pagination-top transitioning">
      <button
        type="button"
        class={`btn plain${isStarting ? " block" : ""}`}
        data-pagination-trigger="latest"
        disabled={Boolean(loading)}
        onClick={() => onLoad("start")}
      >
        {isStarting ? <Loader abrupt /> : <Icon icon="arrow-up-top" alt={t("New posts")} />}
      </button>
      <button
        type="button"
        class={`btn plain${isStarting ? "" : " block"}`}
        data-pagination-trigger="prev"
        disabled={Boolean(loading)}
        onClick={() => onLoad("prev")}
      >
        {loading === "prev" ? <Loader abrupt /> : <Icon icon="arrow-up" alt={t("Previous")} />}
      </button>
    </div>
  );
}
