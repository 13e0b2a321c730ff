import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import { Fragment } from "preact";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { useNavigate, useSearchParams } from "react-router-dom";
import { clientApi } from "../../core/api/clients.ts";
import { statusPeek } from "../../core/content/statusPeek.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { msg, t } from "../../core/i18n/t.ts";
import { useEditHistory } from "../../core/kit/EditHistoryProvider.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { useLoggedIn } from "../../core/start/loggedIn.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { parseURL } from "../../core/util/domain.ts";
import { StatusView } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { ThreadCountContext } from "../post/ThreadBadge.tsx";
import { findNeighbour, focusItem } from "../timeline/useItemNavigation.ts";
import type { NestedReply, ThreadEntry } from "./buildThread.ts";
import { NestedReplies, type NestedRepliesProps } from "./NestedReplies.tsx";
import { postURLToRoute } from "./postAddress.ts";
import { clearThreadPageCache, threadMemory } from "./threadMemory.ts";
import { findOnOwnServer, useThread } from "./useThread.ts";
import "./StatusThread.css";

const POST_TITLE = msg("Post", "post.title");
const STEP = 40;
const OPEN_ALL_BELOW = 10;
const MONTH_MS = 30 * 86_400_000;
const TITLE_LENGTH = 64;
const MAX_OWN_COUNT = 99;

export interface StatusThreadProps {
  id: string;
  instance?: string;
  closeLink: string;
}

function describePost(post: StoredStatus | undefined): string {
  const text = post && statusPeek(post);
  const name = post?.account.displayName || post?.account.username;
  if (!text || !name) return t(POST_TITLE);
  const letters = [...text];
  return `${name}: "${letters.length > TITLE_LENGTH ? `${letters.slice(0, TITLE_LENGTH).join("")}…` : text}"`;
}

/** How much later a post was written than the one above it, when that matters. */
function TimeGap({ before, entry }: { before?: ThreadEntry; entry: ThreadEntry }) {
  const months = Math.trunc(
    (Date.parse(entry.createdAt ?? "") - Date.parse(before?.createdAt ?? "")) / MONTH_MS,
  );
  if (!(months >= 1)) return null;
  const years = Math.trunc(months / 12);
  return (
    <li class="time-gap" style={{ "--time-gap-range": Math.min(12, months) }}>
      {years > 0
        ? t("{years, plural, one {# year later} other {# years later}}", { years })
        : t("{months, plural, one {# month later} other {# months later}}", { months })}
    </li>
  );
}

const listKeys = (replies: readonly NestedReply[] | undefined, instance: string): (string | undefined)[] =>
  replies?.flatMap((reply) => [statusKey(reply.id, instance), ...listKeys(reply.replies, instance)]) ?? [];

export function StatusThread({ id, instance: given, closeLink }: StatusThreadProps) {
  const api = clientApi({ instance: given });
  const { instance } = api;
  const own = clientApi().instance;
  const isLoggedIn = useLoggedIn();
  const navigate = useNavigate();
  const [search, setSearch] = useSearchParams();
  const deck = useRef<HTMLDivElement>(null);
  const heroRef = useRef<HTMLLIElement>(null);
  const [limit, setLimit] = useState(STEP);
  const [isSwitching, setIsSwitching] = useState(false);
  const hero = useEntry(states.statuses, statusKey(id, instance));
  const { phase, thread, isOld, reload } = useThread(id, api);
  const { entries, ownCount, descendantsCount } = thread;
  const ancestors = entries.filter(({ kind }) => kind === "ancestor" || kind === "ghost");
  const shown = entries.slice(0, Math.max(limit, ancestors.length + 1));
  const rest = entries.slice(shown.length);
  const isFull = search.get("view") === "full";
  useTitle(describePost(hero), "/:instance?/s/:id");

  // What comes above the post must not push it away from the reader's eyes.
  const heroTop = useRef<number>();
  useLayoutEffect(() => {
    const element = deck.current;
    const top = heroRef.current?.offsetTop ?? 0;
    const kept = threadMemory.scrollPositions.get(id);
    if (element && heroTop.current === undefined && kept !== undefined) element.scrollTop = kept;
    else if (element && heroTop.current !== undefined) element.scrollTop += top - heroTop.current;
    heroTop.current = top;
  }, [entries]);

  useEffect(() => {
    deck.current?.focus({ preventScroll: true });
    return () => {
      states.reloadStatusPage = 0;
    };
  }, []);

  useEffect(() => {
    const element = deck.current;
    if (!element) return;
    function handle(event: KeyboardEvent) {
      const { key, metaKey, ctrlKey, altKey, shiftKey, target } = event;
      if (metaKey || ctrlKey || altKey || shiftKey || event.defaultPrevented || isSheetOpen()) return;
      if (target instanceof Element && target.closest("input, textarea, select")) return;
      if (key === "Escape" || key === "Backspace") navigate(closeLink);
      else if ((key === "j" || key === "k") && element) {
        const posts = [...element.querySelectorAll<HTMLElement>(".status-link, .status-focus")].filter(
          (post) => post.checkVisibility(),
        );
        focusItem(findNeighbour(element, posts, key === "j" ? 1 : -1), "nearest");
      } else return;
      event.preventDefault();
    }
    document.addEventListener("keydown", handle);
    return () => document.removeEventListener("keydown", handle);
  }, [closeLink]);

  const onMediaClick: NestedRepliesProps["onMediaClick"] = (event, index, _media, post) => {
    event.preventDefault();
    event.stopPropagation();
    search.set("media", String(index + 1));
    search.set("mediaStatusID", post.id);
    setSearch(search);
  };

  async function switchToOwnServer() {
    setIsSwitching(true);
    try {
      const found = await findOnOwnServer(hero?.url);
      if (!found) throw new Error("No results");
      if (deck.current) navigate(statusRoute(found.id, own));
    } catch (error) {
      if (deck.current) alert(t("Error: {e}", { e: error instanceof Error ? error.message : String(error) }));
    } finally {
      setIsSwitching(false);
    }
  }

  function drawEntry(entry: ThreadEntry) {
    const { kind, replies, isThread, repliesCount = 0 } = entry;
    if (kind === "ghost") {
      const { inReplyToAccountId } = entry;
      return <StatusView ghost={{ inReplyToAccountId }} instance={instance} size="m" withinContext />;
    }
    if (kind === "hero") {
      return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: j and k stop here
        <div class="status-focus" tabIndex={0}>
          <StatusView
            statusID={id}
            instance={instance}
            withinContext
            size="l"
            enableTranslate
            forceTranslate={Number(search.get("translate")) > 0}
            onMediaClick={onMediaClick}
          />
        </div>
      );
    }
    const view = (
      <StatusView
        statusID={entry.id}
        instance={instance}
        withinContext
        size={kind === "ancestor" || isThread ? "m" : "s"}
        enableTranslate
        showActionsBar={kind === "descendant"}
        onMediaClick={onMediaClick}
        onStatusLinkClick={(_event, post) => clearThreadPageCache(post.id)}
      />
    );
    if (kind === "ancestor") {
      return (
        <Link
          class="status-link"
          to={statusRoute(entry.id, instance)}
          onClick={() => clearThreadPageCache(entry.id)}
        >
          {view}
          {repliesCount > 1 && (
            <span class="replies-link">
              <Icon icon="comment2" alt={t("Replies")} />{" "}
              <span title={String(repliesCount)}>{shortenNumber(repliesCount)}</span>
            </span>
          )}
        </Link>
      );
    }
    return (
      <>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: j and k stop here */}
        <div class="status-focus" tabIndex={0}>
          {view}
        </div>
        {Boolean(replies?.length) && (
          <NestedReplies
            replies={replies ?? []}
            instance={instance}
            hasParentThread={isThread}
            level={1}
            accWeight={entry.weight}
            openAll={descendantsCount < OPEN_ALL_BELOW}
            lazyRenderReplies={descendantsCount > STEP}
            parentID={entry.id}
            onMediaClick={onMediaClick}
          />
        )}
      </>
    );
  }

  const heroExtras = (
    <>
      {!isLoggedIn && phase !== "loading" ? (
        <div class="post-status-banner">
          <p>{t("You're not logged in. Interactions (reply, boost, etc) are not possible.")}</p>
          <Link to="/login" class="btn">
            {t("Log in")}
          </Link>
        </div>
      ) : (
        isLoggedIn &&
        instance !== own && (
          <div class="post-status-banner">
            <p>
              <RichText
                text="This post is from another server (<0>{instance}</0>). Interactions (reply, boost, etc) are not possible."
                values={{ instance }}
                components={[<b />]}
              />
            </p>
            <button type="button" class="btn" disabled={isSwitching} onClick={() => void switchToOwnServer()}>
              <Icon icon="transfer" /> {t("Switch to my server to enable interactions")}
            </button>
          </div>
        )
      )}
      {phase === "loading" && descendantsCount === 0 && (hero?.repliesCount ?? 0) > 0 && (
        <div class="ui-state">
          <Loader />
        </div>
      )}
      {phase === "error" && hero && (
        <div class="state" role="alert">
          <p>{t("Unable to load replies.")}</p>
          <button type="button" class="btn" onClick={reload}>
            {t("Try again")}
          </button>
        </div>
      )}
    </>
  );

  return (
    <ThreadCountContext.Provider value={ownCount > 0 && ownCount <= MAX_OWN_COUNT ? ownCount + 1 : 0}>
      <div
        ref={deck}
        class={`status-deck deck-container${isFull ? " deck-view-full" : ""}`}
        tabIndex={-1}
        onScroll={({ currentTarget }) => {
          if (phase === "default") threadMemory.scrollPositions.set(id, currentTarget.scrollTop);
        }}
      >
        <div class="deck">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu has the same */}
          <header class={`deck-head${phase === "loading" ? " loading" : ""}`} onDblClick={reload}>
            <div>
              {ancestors.length > 0 && (
                <button
                  type="button"
                  class="icon-btn"
                  title={t("{0} posts above ‒ Go to top", [ancestors.length])}
                  onClick={() => deck.current?.scrollTo({ top: 0, behavior: "smooth" })}
                >
                  <Icon icon="arrow-up" /> {shortenNumber(ancestors.length)}
                </button>
              )}
            </div>
            <h1>{t(POST_TITLE)}</h1>
            <div>
              {isOld && (
                <button type="button" class="icon-btn" onClick={reload}>
                  <Icon icon="refresh" size="l" alt={t("Refresh")} />
                </button>
              )}
              <ThreadMenu
                {...{ hero, instance, isFull, reload }}
                isLoading={phase === "loading"}
                hasReplies={descendantsCount > 0}
                showSensitive={() => {
                  const covers = ".spoiler-button:not(.spoiling), .spoiler-media-button:not(.spoiling)";
                  for (const button of deck.current?.querySelectorAll<HTMLElement>(covers) ?? [])
                    button.click();
                }}
                toggleView={() => {
                  for (const name of ["media", "media-only"]) search.delete(name);
                  if (isFull) search.delete("view");
                  else search.set("view", "full");
                  setSearch(search, { replace: true });
                }}
              />
              <Link to={closeLink} class="icon-btn">
                <Icon icon="x" size="l" alt={t("Close")} />
              </Link>
            </div>
          </header>
          {hero ? (
            <ul class={`timeline flat contextual${phase === "loading" ? " loading" : ""}`}>
              {shown.map((entry, index) => (
                <Fragment key={`${entry.kind} ${entry.id}`}>
                  <TimeGap before={shown[index - 1]} entry={entry} />
                  <li
                    ref={entry.kind === "hero" ? heroRef : undefined}
                    class={`${entry.kind}${entry.isThread ? " thread" : ""}`}
                  >
                    {drawEntry(entry)}
                    {entry.kind === "hero" && heroExtras}
                  </li>
                </Fragment>
              ))}
              {rest.length > 0 && (
                <li>
                  <button
                    type="button"
                    class="btn plain block"
                    disabled={phase === "loading"}
                    onClick={() => setLimit(shown.length + STEP)}
                  >
                    {t("Show more…")} {rest.length > STEP ? `${STEP}+` : rest.length}
                  </button>
                </li>
              )}
            </ul>
          ) : phase === "error" ? (
            <div class="state" role="alert">
              <p>{t("Unable to load post")}</p>
              <button type="button" class="btn" onClick={reload}>
                {t("Try again")}
              </button>
            </div>
          ) : (
            <ul class="timeline">
              <li>
                <StatusView skeleton size="l" />
              </li>
            </ul>
          )}
          <div
            hidden
            data-state-post-ids={entries
              .flatMap((entry) => [statusKey(entry.id, instance), ...listKeys(entry.replies, instance)])
              .join(" ")}
          />
        </div>
      </div>
    </ThreadCountContext.Provider>
  );
}

interface ThreadMenuProps {
  hero?: StoredStatus;
  instance: string;
  isFull: boolean;
  isLoading: boolean;
  hasReplies: boolean;
  reload: () => void;
  showSensitive: () => void;
  toggleView: () => void;
}

function ThreadMenu({
  hero,
  instance,
  isFull,
  isLoading,
  hasReplies,
  reload,
  showSensitive,
  toggleView,
}: ThreadMenuProps) {
  const navigate = useNavigate();
  const { initEditHistory } = useEditHistory();
  const address = parseURL(hero?.url ?? "");
  const canShowHistory =
    instance === clientApi().instance && !isLoading && Boolean(hero?.editedAt) && hasReplies;

  function switchToPostServer() {
    const route = postURLToRoute(hero?.url);
    if (route) navigate(route);
    else alert(t("Unable to switch"));
  }

  return (
    <MoreMenu>
      <MenuItem disabled={isLoading} onClick={reload}>
        <Icon icon="refresh" />
        <span>{t("Refresh")}</span>
      </MenuItem>
      <MenuItem onClick={toggleView}>
        <Icon icon={isFull ? "minimize" : "popout"} />
        <span>{isFull ? t("Switch to Side Peek view") : t("Switch to Full view")}</span>
      </MenuItem>
      <MenuItem onClick={showSensitive}>
        <Icon icon="eye-open" />
        <span>{t("Show all sensitive content")}</span>
      </MenuItem>
      <MenuDivider />
      <MenuItem disabled={!address || address.host === instance} onClick={switchToPostServer}>
        <Icon icon="transfer" />
        <span>
          {address ? t("Switch to post's server ({0})", [address.host]) : t("Switch to post's server")}
        </span>
      </MenuItem>
      <MenuItem disabled={!canShowHistory} onClick={() => void initEditHistory?.()}>
        <Icon icon="history" />
        <span>{t("View Edit History Snapshots")}</span>
      </MenuItem>
    </MoreMenu>
  );
}
