/*
 * Draws the bar over the deck and changes its middle as the reader scrolls. Two observers report
 * where the opened post and the first ancestor stand. When the opened post is out of view, the
 * middle names its author and offers an arrow back to it; otherwise it shows the title, with a
 * shortcut to the top while the first ancestor is out of view. Most other props pass straight
 * through to the menu, and reloading can be started by a double click as well as by the buttons.
 */
import type { RefObject } from "preact";
import { useEffect, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { states } from "../../core/state/states.ts";
import { keepUnselected } from "../timeline/keepUnselected.ts";
import type { ThreadEntry } from "./buildThread.ts";
import { closePost } from "./closePost.ts";
import { ThreadMenu, type ThreadMenuProps } from "./ThreadMenu.tsx";
import { POST_TITLE } from "./threadTitle.ts";

/**
 * Also decides whether a number follows the avatars: with 3 posts above there is none, with 4
 * there is.
 */
const MAX_AVATARS = 3;
/**
 * Used twice in usePlace, for the margin of the observer and for telling above from below. The two
 * must agree, or a post hidden by the header would be given the wrong side.
 */
const HEADER_PX = 56;

/**
 * The two sides out of view are kept apart because the arrow to the opened post points up or down
 * by them.
 */
type Place = "above" | "in view" | "below";

/** Where something in the deck stands, seen from what the reader sees of it. */
function usePlace(deck: RefObject<HTMLElement>, selector: string, drawn: unknown, first: Place): Place {
  // Holds until the observer first reports, and for good if nothing matches the selector.
  const [place, setPlace] = useState(first);
  useEffect(() => {
    // Looked up again whenever drawn changes, since a new render may have replaced the element.
    // Watching the old one would report on something no longer in the deck.
    const element = deck.current?.querySelector(selector);
    if (!element) return;
    const observer = new IntersectionObserver(
      (changes) => {
        // Several changes can arrive in one call, in order of time. The last one is the current
        // state.
        const last = changes.at(-1);
        if (!last) return;
        // Counts only when the element is out of view. A top of -300 means above, a top of 900
        // means below.
        const isAbove = last.boundingClientRect.top < HEADER_PX;
        setPlace(last.isIntersecting ? "in view" : isAbove ? "above" : "below");
      },
      // What ends where the header does is out of view, but would count as touching it.
      { root: deck.current, rootMargin: `-${HEADER_PX + 1}px 0px 0px` },
    );
    // The observer reports once right after this, so the place is corrected even if nobody
    // scrolls.
    observer.observe(element);
    return () => observer.disconnect();
  }, [drawn]);
  return place;
}

/** Whether Back leads to another post */
function isAfterPost(): boolean {
  // Some browsers lack the Navigation API, in which case this is undefined and the location
  // remembered by the app is used instead.
  const { navigation } = globalThis;
  const { currentEntry } = navigation ?? {};
  // The nearest earlier entry with a different address. If the current entry has index 4 and entry
  // 3 has the same address, entry 2 is taken. Replaced entries never show up, as they leave no
  // step behind.
  const before = navigation
    ?.entries()
    .findLast(({ index, url }) => index < (currentEntry?.index ?? 0) && url !== currentEntry?.url);
  // With neither an earlier entry nor a remembered location the test runs on an empty string and
  // fails, so no Back button is drawn.
  return /\/s\//i.test(before?.url ?? states.prevLocation?.pathname ?? "");
}

export interface ThreadHeaderProps extends ThreadMenuProps {
  deck: RefObject<HTMLElement>;
  entries: readonly ThreadEntry[];
  closeLink: string;
  /** The thread has not been loaded for a while. */
  isOld: boolean;
}

/** Says whose post this is once it has left the view, and leads back to it. */
export function ThreadHeader({ deck, entries, closeLink, isOld, ...menu }: ThreadHeaderProps) {
  // Read from menu without being taken out of it, as ThreadMenu below needs them too.
  const { hero, instance, isLoading, isFull, onReload } = menu;
  // Its outline stands there first, and goes when the post is known.
  const heroPlace = usePlace(deck, ".hero", hero && entries, "in view");
  // Starts as "above", so the shortcut to the top is offered until the observer finds the first
  // ancestor in view.
  const firstPlace = usePlace(deck, ".ancestor", entries, "above");
  // Ghosts count as posts above, although they may have no account to show.
  const ancestors = entries.filter(({ kind }) => kind === "ancestor" || kind === "ghost");
  // One avatar for each author, in order of first appearance: posts by A, B and A give A and B.
  // The number beside the avatars still counts posts, not authors.
  const authors = new Map(ancestors.flatMap(({ account }) => (account ? [[account.id, account]] : [])));
  // While the thread loads, the title stays, whatever the observer says, so the bar doesn't switch
  // as the list shifts.
  const isAway = hero && !isLoading && heroPlace !== "in view";

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu has the same
    <header
      class={`deck-head thread-head${isLoading ? " loading" : ""}`}
      onMouseDown={keepUnselected}
      onDblClick={onReload}
    >
      <div>
        {isAfterPost() && (
          <button type="button" class="icon-btn" onClick={() => history.back()}>
            <Icon icon="chevron-left" size="l" alt={t("Back")} />
          </button>
        )}
      </div>
      {isAway ? (
        <div class="thread-place">
          <span class="clip">
            <NameText account={hero.account} instance={instance} showAvatar short />
            <span class="insignificant">
              {" • "}
              <RelativeTime datetime={hero.createdAt} format="micro" />
            </span>
          </span>
          <button
            type="button"
            class="icon-btn"
            title={t("Go to main post")}
            onClick={() => {
              // This button disappears once the post is in view, and focus would be lost with it.
              // The deck takes it first, without scrolling, so that the smooth scroll below starts
              // from where the reader is.
              deck.current?.focus({ preventScroll: true });
              deck.current?.querySelector(".hero")?.scrollIntoView({ behavior: "smooth" });
            }}
          >
            <Icon icon={heroPlace === "below" ? "arrow-down" : "arrow-up"} alt={t("Go to main post")} />
          </button>
        </div>
      ) : (
        <div class="thread-place">
          <h1>{t(POST_TITLE)}</h1>
          {ancestors.length > 0 && firstPlace !== "in view" && (
            <button
              type="button"
              class="thread-top"
              title={t("{0} posts above ‒ Go to top", [ancestors.length])}
              onClick={() => {
                // The button goes as soon as the first post is in view.
                deck.current?.focus({ preventScroll: true });
                deck.current?.scrollTo({ top: 0, behavior: "smooth" });
              }}
            >
              <Icon icon="arrow-up" />
              <span class="avatars">
                {[...authors.values()].slice(0, MAX_AVATARS).map((account) => (
                  <Avatar
                    key={account.id}
                    url={account.avatarStatic || account.avatar}
                    squircle={account.bot}
                  />
                ))}
              </span>
              {ancestors.length > MAX_AVATARS && <small>{shortenNumber(ancestors.length)}</small>}
            </button>
          )}
        </div>
      )}
      <div>
        {isFull && (
          <button
            type="button"
            class="icon-btn thread-view"
            title={t("Switch to Side Peek view")}
            onClick={menu.onToggleView}
          >
            <Icon icon="layout5" size="l" alt={t("Switch to Side Peek view")} />
          </button>
        )}
        {isOld && (
          <button type="button" class="icon-btn" onClick={onReload}>
            <Icon icon="refresh" size="l" alt={t("Refresh")} />
          </button>
        )}
        <ThreadMenu {...menu} />
        <Link to={closeLink} class="icon-btn" onClick={(event) => closePost(closeLink, event)}>
          <Icon icon="x" size="l" alt={t("Close")} />
        </Link>
      </div>
    </header>
  );
}
