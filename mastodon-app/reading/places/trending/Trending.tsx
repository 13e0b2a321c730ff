/*
 * Shows a server's trending hashtags and news above a timeline of its trending posts. Choosing a
 * piece of news swaps the timeline's source for the posts that mention it, and closing it swaps
 * back. The first page of trending posts also starts the loading of the bars, which report through
 * a callback into the component's state. Bars and selection are put into a memory under the
 * history key on leaving and read from it on return. Fetched posts go into the shared state
 * through saveStatus before the timeline gets them.
 */
import type { mastodon } from "masto";
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../../core/api/clients.ts";
import { supportsFeature } from "../../../core/api/features.ts";
import { nullIfMissing } from "../../../core/api/isMissing.ts";
import { filterStatuses } from "../../../core/content/filters.ts";
import { hashtagRoute } from "../../../core/content/hashtagRoute.ts";
import { RichText } from "../../../core/i18n/RichText.tsx";
import { t } from "../../../core/i18n/t.ts";
import { GuardedRow } from "../../../core/kit/GuardedRow.tsx";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { Loader } from "../../../core/kit/Loader.tsx";
import { Link } from "../../../core/kit/links/Link.tsx";
import { useParams } from "../../../core/kit/links/router.tsx";
import { MoreMenu } from "../../../core/kit/menus/MoreMenu.tsx";
import { shortenNumber } from "../../../core/kit/numbers.ts";
import { useTitle } from "../../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../../core/start/screens.ts";
import { states } from "../../../core/state/states.ts";
import { saveStatus } from "../../../core/state/statuses.ts";
import { askUntilKnown } from "../../../core/util/askUntilKnown.ts";
import { HistoryMemory } from "../../lists/HistoryMemory.ts";
import { Restartable } from "../../lists/Restartable.ts";
import { useHistoryKey } from "../../lists/useHistoryKey.ts";
import { useLiveCallback } from "../../lists/useLiveCallback.ts";
import { waitForAbove } from "../../lists/waitForAbove.ts";
import { Timeline } from "../../timeline/Timeline.tsx";
import { ServerMenuItems } from "../ServerMenuItems.tsx";
import { NewsCard } from "./NewsCard.tsx";
import {
  fetchTrendingLinks,
  fetchTrendingTags,
  linkTimelineIterator,
  type TrendLink,
  trendingPostsIterator,
} from "./trends.ts";
import "./Trending.css";

/**
 * Five minutes.
 */
const CHECK_INTERVAL_MS = 300_000;

/**
 * An empty list stands for both "nothing there" and "not loaded yet", since the bar is hidden
 * either way.
 */
interface Trends {
  tags: readonly mastodon.v1.Tag[];
  links: readonly TrendLink[];
}

/** What stands above the posts, which the timeline keeps itself */
const memory = new HistoryMemory<{ trends: Trends; selectedLink: string | undefined }>();

/**
 * Holds what must outlast single renders: the place in the pages, the newest post seen and the way
 * to stop asking for trends. It is therefore created once per mounted component.
 */
function createTrendingSource(instance: string, isOwn: boolean, onTrends: (found: Partial<Trends>) => void) {
  const { client, masto } = clientApi({ instance });
  const pages = new Restartable(() => trendingPostsIterator(client, isOwn));
  // Written by fetchItems and checkForUpdates, so both compare against the same post.
  let newestID: string | undefined;
  let stopAsking = () => {};

  /** The bars above the posts stay as they are when nothing comes. */
  async function loadTrends() {
    // allSettled lets one bar arrive when the other fails. A feature that the server lacks gives
    // null, which counts as an answer without content and not as a failure.
    const [tags, links] = await Promise.allSettled([
      supportsFeature("@mastodon/trending-hashtags") ? nullIfMissing(fetchTrendingTags(instance)) : null,
      supportsFeature("@mastodon/trending-links") ? nullIfMissing(fetchTrendingLinks(instance)) : null,
    ]);
    // Only lists with content are put in, because the receiver merges this over what it has: `{
    // links }` alone leaves the tags untouched.
    const found: Partial<Trends> = {};
    if (tags.status === "fulfilled" && tags.value?.length) found.tags = tags.value;
    // Entries of another type than "link" are dropped. After a failed request this is false, and
    // after a null answer undefined.
    const news = links.status === "fulfilled" && links.value?.filter(({ type }) => type === "link");
    if (news && news.length > 0) found.links = news;
    onTrends(found);
    // Thrown only after onTrends, so the half that came is already on its way to the screen while
    // askUntilKnown learns of the failure.
    for (const answer of [tags, links]) if (answer.status === "rejected") throw answer.reason;
  }

  return {
    // Wrapped in a function because stopAsking is replaced at each first load. Handing out the
    // variable itself would give the caller the empty function from the start.
    stop: () => stopAsking(),
    async fetchItems(isFirst: boolean) {
      let trendsCame: Promise<void> | undefined;
      if (isFirst) {
        // A reload ends the earlier round of asking before it begins its own, so two rounds don't
        // run side by side.
        stopAsking();
        // Settles when the first run of loadTrends ends, well or badly, so failing bars can't hold
        // the posts back by themselves. Later calls of resolve have no effect.
        trendsCame = new Promise((resolve) => {
          stopAsking = askUntilKnown(() => loadTrends().finally(resolve));
        });
      }
      const posts = nullIfMissing(pages.read(isFirst, (place) => place.next()));
      // Only the posts are used; the second promise merely delays them for the bars above. On
      // later pages it is undefined and delays nothing.
      const [page] = await Promise.all([posts, trendsCame && waitForAbove(trendsCame, posts)]);
      // A null page, from a server without trending posts, becomes a finished list with no items
      // instead of an error.
      const { done, value = [] } = page ?? { done: true };
      // Later pages hold lower places in the trends, so only the first one sets the mark.
      if (isFirst && value[0]) newestID = value[0].id;
      for (const post of value) saveStatus(post, instance);
      return { done, value };
    },
    async checkForUpdates() {
      const [newest] = filterStatuses(await masto.v1.trends.statuses.list({ limit: 1 }), "public");
      // Nothing is announced if the filters leave no post or the top post is the one already seen.
      if (!newest || newest.id === newestID) return false;
      // Remembered at once, so the same post isn't announced again at the next check.
      newestID = newest.id;
      return true;
    },
  };
}

function createMentionsSource(
  instance: string,
  url: string,
  onLoading: (url: string, isLoading: boolean) => void,
) {
  // Each source has its own paginator, so the mentions of another link start from their first
  // page.
  const pages = new Restartable(() => linkTimelineIterator(clientApi({ instance }).client, { url }));
  return async (isFirst: boolean) => {
    // Only the first page shows the loader; further pages leave the header alone.
    if (isFirst) onLoading(url, true);
    try {
      const { done, value = [] } = await pages.read(isFirst, (place) => place.next());
      for (const post of value) saveStatus(post, instance);
      return { done, value };
    } finally {
      // Runs after a failure too, otherwise the loader would keep the place of the close button.
      // The address goes along so that the receiver can tell which link the report is about.
      onLoading(url, false);
    }
  };
}

/** What many people on a server share now: hashtags, news and posts. */
export function Trending({ columnMode, instance: given }: ColumnProps) {
  const params = useParams();
  // An instance given as a prop comes first. A column ignores the route's parameter, and without
  // either clientApi settles the server.
  const { instance } = clientApi({ instance: given ?? (columnMode ? undefined : params.instance) });
  // The key mounts ServerTrends anew for another server. Its memos and effects with empty
  // dependencies rely on `instance` staying the same for their whole life.
  return <ServerTrends key={instance} instance={instance} />;
}

function ServerTrends({ instance }: { instance: string }) {
  const { settings } = useSnapshot(states);
  const isOwn = clientApi().instance === instance;
  const canShowMentions = isOwn && supportsFeature("@mastodon/trending-link-posts");
  const getPlace = useHistoryKey();
  // Read once at the start; the values only seed the states below.
  const [kept] = useState(() => memory.get(getPlace()));
  const [trends, setTrends] = useState<Trends>(kept?.trends ?? { tags: [], links: [] });
  const [selectedLink, setSelectedLink] = useState(kept?.selectedLink);
  const { tags, links } = trends;
  const [isLinkLoading, setLinkLoading] = useState(false);
  const newest = useRef({ trends, selectedLink });
  // Refreshed at each render, so callbacks and the cleanup below see the current values and not
  // those of the render that created them.
  newest.current = { trends, selectedLink };
  // Saves on unmount only. Through the ref it stores the last state, where plain variables would
  // store that of the first render.
  useEffect(() => () => memory.set(getPlace(), newest.current), []);
  const noteTrends = useLiveCallback((found: Partial<Trends>) =>
    setTrends((before) => ({ ...before, ...found })),
  );
  // Built once, since a second source would forget its place in the pages and the newest post.
  const posts = useMemo(() => createTrendingSource(instance, isOwn, noteTrends), []);
  useEffect(() => posts.stop, []);
  const noteLoading = useLiveCallback((url: string, isLoading: boolean) => {
    // After a change from link A to link B, a late report about A no longer matches and can't
    // switch off the loader of B.
    if (newest.current.selectedLink === url) setLinkLoading(isLoading);
  });
  // Undefined without a selection, which makes the timeline fall back to the trending posts and
  // check for updates again.
  const fetchMentions = useMemo(
    () => (selectedLink ? createMentionsSource(instance, selectedLink, noteLoading) : undefined),
    [selectedLink],
  );
  const title = t("Trending ({instance})", { instance });
  useTitle(title, "/:instance?/trending");

  return (
    <Timeline
      title={title}
      titleComponent={
        <h1>
          <b>{t("Trending")}</b>
          <small dir="ltr">{instance}</small>
        </h1>
      }
      id="trending"
      instance={instance}
      emptyText={t("No trending posts.")}
      errorText={t("Unable to load posts")}
      fetchItems={fetchMentions ?? posts.fetchItems}
      checkForUpdates={fetchMentions ? undefined : posts.checkForUpdates}
      checkForUpdatesInterval={CHECK_INTERVAL_MS}
      useItemID
      headerStart={false}
      boostsCarousel={settings.boostsCarousel}
      filterContext="public"
      refresh={selectedLink}
      clearWhenRefresh
      view={selectedLink ? "link-mentions" : undefined}
      timelineStart={
        (tags.length > 0 || links.length > 0) && (
          <>
            {tags.length > 0 && <TagBar tags={tags} instance={instance} />}
            {links.length > 0 && (
              <section class="news-bar">
                <h2>{t("Trending News")}</h2>
                <ul>
                  {links.map((link) => (
                    <GuardedRow key={link.url}>
                      {() => (
                        <NewsCard
                          link={link}
                          instance={instance}
                          selectedLink={selectedLink}
                          onMentions={canShowMentions ? () => setSelectedLink(link.url) : undefined}
                        />
                      )}
                    </GuardedRow>
                  ))}
                </ul>
              </section>
            )}
            {canShowMentions && links.length > 0 && (
              <LinkHeader
                url={selectedLink}
                isLoading={isLinkLoading}
                onClose={() => setSelectedLink(undefined)}
              />
            )}
          </>
        )
      }
      headerEnd={
        <MoreMenu>
          <ServerMenuItems instance={instance} toRoute={(server) => `/${server}/trending`} />
        </MoreMenu>
      }
    />
  );
}

/**
 * The number beside a tag sums its uses over the whole history. The server sends them as strings,
 * so Number is needed: "3" and "4" give 7, while plain addition from 0 would join them to "034". A
 * tag without history shows 0.
 */
function TagBar({ tags, instance }: { tags: readonly mastodon.v1.Tag[]; instance: string }) {
  return (
    <nav class="tag-bar" aria-label={t("Hashtags")}>
      <Icon icon="chart" />
      {tags.map(({ name, history }) => (
        <GuardedRow key={name}>
          {() => (
            <Link to={hashtagRoute(name, instance)}>
              <span class="bidi-isolate">
                <span class="insignificant">#</span>
                {name}
              </span>{" "}
              <small class="insignificant">
                {shortenNumber(history?.reduce((sum, { uses }) => sum + Number(uses), 0) ?? 0)}
              </small>
            </Link>
          )}
        </GuardedRow>
      ))}
    </nav>
  );
}

interface LinkHeaderProps {
  url: string | undefined;
  isLoading: boolean;
  onClose: () => void;
}

function LinkHeader({ url, isLoading, onClose }: LinkHeaderProps) {
  if (!url) return <h2 class="trends-head">{t("Trending posts")}</h2>;
  const shown = url.replace(/^https?:\/\/(www\.)?/i, "").replace(/\/$/, "");
  return (
    <h2 class="trends-head">
      <span class="trends-back">
        {isLoading ? (
          <Loader />
        ) : (
          <button type="button" class="icon-btn" onClick={onClose}>
            <Icon icon="x" alt={t("Back to showing trending posts")} />
          </button>
        )}
      </span>
      <span>
        <RichText
          text="Showing posts mentioning <0>{0}</0>"
          values={[shown]}
          components={[<span key="0" class="link-text" />]}
        />
      </span>
    </h2>
  );
}
