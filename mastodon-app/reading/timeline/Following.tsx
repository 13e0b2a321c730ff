import { useMemo } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { PostPaginator } from "../../core/api/paginator.ts";
import { filterStatuses } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { FOLLOWING_TITLE } from "../../core/shell/shortcuts/followingTitle.ts";
import { HOME_PAGE_SIZE } from "../../core/start/earlyHomePage.ts";
import type { HomeTimelineProps } from "../../core/start/screens.ts";
import { clearEntries } from "../../core/state/entries.ts";
import { states } from "../../core/state/states.ts";
import { Restartable } from "../lists/Restartable.ts";
import { dedupeBoosts } from "./dedupeBoosts.ts";
import { askAgain, byTime, CHECK_SIZE, getBoostParams, keepHomePage, takeEarlyPage } from "./homePages.ts";
import { Timeline } from "./Timeline.tsx";
import { useHomeStream } from "./useHomeStream.ts";

/** Pages of the home timeline, and whether posts have come since. */
function createHomeSource() {
  const { masto, instance, client } = clientApi();
  const { list } = masto.v1.timelines.home;
  const more = getBoostParams();
  let early = takeEarlyPage(client);
  const fetchPage = (params: Parameters<typeof list.$raw>[0]) => {
    const page = early;
    early = undefined;
    return page ? page.catch(askAgain(() => list.$raw(params))) : list.$raw(params);
  };
  const pages = new Restartable(() => new PostPaginator(fetchPage, { limit: HOME_PAGE_SIZE, ...more }));
  let newestID: string | undefined;

  return {
    async fetchItems(isFirst: boolean) {
      const { done, value = [] } = await pages.read(isFirst, (place) => place.next());
      const [first] = value;
      if (!first) return { done, value };
      if (isFirst) {
        if (first.id !== newestID) clearEntries(states.statusFollowedTags);
        newestID = first.id;
      }
      keepHomePage(value);
      return { done, value: [...value].sort(byTime) };
    },
    async checkForUpdates() {
      const isFirst = !newestID;
      const posts = await list({ limit: CHECK_SIZE, sinceId: newestID, ...more });
      const [first] = posts;
      if (!first || first.id === newestID) return false;
      newestID = first.id;
      return filterStatuses(dedupeBoosts(posts, instance), "home").some(({ reblog }) => isFirst || !reblog);
    },
  };
}

/** What the people write whom the user follows. */
export function Following({
  title = t(FOLLOWING_TITLE),
  path = "/following",
  id = "following",
  ...props
}: HomeTimelineProps) {
  useTitle(title, path);
  useHomeStream();
  const { settings } = useSnapshot(states);
  const source = useMemo(createHomeSource, []);
  return (
    <Timeline
      title={title}
      id={id}
      emptyText={t("Nothing to see here.")}
      errorText={t("Unable to load posts.")}
      useItemID
      dedupeBoosts
      boostsCarousel={settings.boostsCarousel}
      {...source}
      headerStart={props.headerStart}
      headerEnd={props.headerEnd}
      filterContext="home"
      showFollowedTags
      showReplyParent
    />
  );
}
