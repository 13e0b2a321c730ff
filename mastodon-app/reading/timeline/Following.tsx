import { useEffect, useMemo } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { Paginator } from "../../core/api/paginator.ts";
import { filterStatuses } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { HomeTimelineProps } from "../../core/start/screens.ts";
import { clearEntries } from "../../core/state/entries.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus, updateStatus } from "../../core/state/statuses.ts";
import { dedupeBoosts } from "./dedupeBoosts.ts";
import { markFollowedTags } from "./markFollowedTags.ts";
import { Timeline } from "./Timeline.tsx";

const PAGE_SIZE = 20;
const CHECK_SIZE = 5;
const TAGS_DELAY_MS = 100;

const byTime = (a: StoredStatus, b: StoredStatus) => Date.parse(b.createdAt) - Date.parse(a.createdAt);

/** Pages of the home timeline, and whether posts have come since. */
function createHomeSource() {
  const { masto, instance } = clientApi();
  const { list } = masto.v1.timelines.home;
  const more: { includeReblogs?: boolean } = supportsFeature("@pixelfed/home-include-reblogs")
    ? { includeReblogs: true }
    : {};
  const start = () => new Paginator(list.$raw, { limit: PAGE_SIZE, ...more });
  let pages = start();
  let newestID: string | undefined;

  return {
    async fetchItems(isFirst: boolean) {
      if (isFirst) pages = start();
      const { done, value = [] } = await pages.next();
      const [first] = value;
      if (!first) return { done, value };
      if (isFirst) {
        if (first.id !== newestID) clearEntries(states.statusFollowedTags);
        newestID = first.id;
      }
      // Drawn in the next step, so they must be there.
      for (const post of value) saveStatus(post, instance, { sync: true });
      setTimeout(() => void markFollowedTags(value, instance).catch(() => {}), TAGS_DELAY_MS);
      return { done, value: dedupeBoosts(value, instance).sort(byTime) };
    },
    async checkForUpdates() {
      const posts = await list({ limit: CHECK_SIZE, sinceId: newestID, ...more });
      const [first] = posts;
      if (!first || first.id === newestID) return false;
      newestID = first.id;
      return filterStatuses(dedupeBoosts(posts, instance), "home").some(({ reblog }) => !reblog);
    },
  };
}

/** Edits and deletions reach the posts on screen. */
function useHomeStream(): void {
  useEffect(() => {
    const api = clientApi();
    if (!api.client.canStream) return;
    const subscription = api.streaming?.user.subscribe();
    async function listen() {
      for await (const { event, payload } of subscription ?? []) {
        if (event === "status.update") saveStatus(payload, api.instance);
        else if (event === "delete") updateStatus(payload, api.instance, { _deleted: true });
      }
    }
    // A stream that ends takes nothing away: the page asks for news itself.
    listen().catch(() => {});
    return () => subscription?.unsubscribe();
  }, []);
}

/** What the people write whom the user follows. */
export function Following({
  title = t("Following"),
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
