import { useMemo } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { filterStatuses } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { FOLLOWING_TITLE } from "../../core/shell/shortcuts/followingTitle.ts";
import { HOME_PAGE_SIZE } from "../../core/start/earlyHomePage.ts";
import type { HomeTimelineProps } from "../../core/start/screens.ts";
import { dedupeBoosts } from "./dedupeBoosts.ts";
import { askAgain, byTime, CHECK_SIZE, getBoostParams, keepHomePage, takeEarlyPage } from "./homePages.ts";
import { Timeline2 } from "./Timeline2.tsx";
import { useHomeStream } from "./useHomeStream.ts";

function createSource() {
  const { masto, instance, client } = clientApi();
  const { list } = masto.v1.timelines.home;
  return {
    async fetchItems(place?: { maxId?: string; minId?: string }) {
      const early = place ? undefined : await takeEarlyPage(client)?.catch(askAgain(() => undefined));
      const originalValue =
        early?.data ?? (await list({ limit: HOME_PAGE_SIZE, ...place, ...getBoostParams() }));
      keepHomePage(originalValue);
      return { originalValue, value: [...originalValue].sort(byTime), done: originalValue.length === 0 };
    },
    async checkForUpdates({ minID }: { minID: string | undefined }) {
      const posts = await list({ limit: CHECK_SIZE, sinceId: minID, ...getBoostParams() });
      return filterStatuses(dedupeBoosts(posts, instance), "home").length > 0;
    },
  };
}

/** What the people write whom the user follows, page by page. */
export function Following2({
  title = t(FOLLOWING_TITLE),
  path = "/_following2",
  id = "following2",
  ...props
}: HomeTimelineProps) {
  useTitle(title, path);
  useHomeStream();
  const source = useMemo(createSource, []);
  return (
    <Timeline2
      title={title}
      id={id}
      emptyText={t("Nothing to see here.")}
      errorText={t("Unable to load posts.")}
      useItemID
      {...source}
      dedupeBoosts
      headerStart={props.headerStart}
      headerEnd={props.headerEnd}
      filterContext="home"
      showFollowedTags
      showReplyParent
    />
  );
}
