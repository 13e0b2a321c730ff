/*
 * Shows the posts that carry one or several hashtags, as a page or as a column. HashtagTimeline
 * settles tags, instance and media choice from its props or the address, then mounts TagPosts
 * under a key made of all three. TagPosts builds one source per mount and spreads it into
 * Timeline, which reads pages through fetchItems and asks after newer posts through
 * checkForUpdates. Those two share newestID, which a first page sets, so a check before that page
 * has nothing to compare with. What fetchItems learns about access goes back up to TagPosts, where
 * it chooses the empty text.
 */
import type { mastodon } from "masto";
import { useMemo, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { isPixelfed } from "../../core/api/instance.ts";
import { filterStatuses } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { useParams, useSearchParams } from "../../core/kit/links/router.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { Restartable } from "../lists/Restartable.ts";
import { useLiveCallback } from "../lists/useLiveCallback.ts";
import { Timeline } from "../timeline/Timeline.tsx";
import {
  describeBarrier,
  fetchTimelinesAccess,
  isBarred,
  type TimelineAccess,
} from "./fetchTimelinesAccess.ts";
import { HashtagMenu, type HashtagMenuProps } from "./HashtagMenu.tsx";
import { readHashtags } from "./hashtags.ts";

const PAGE_SIZE = 20;

/**
 * The first tag goes into the request itself and the rest into its "any" parameter, so ["cats",
 * "dogs"] asks for posts with either one.
 */
function createTagSource(
  [tag = "", ...any]: readonly string[],
  instance: string,
  onlyMedia: boolean,
  onAccess: (access: TimelineAccess) => void,
) {
  const { masto, authenticated } = clientApi({ instance });
  const wanted = { any, onlyMedia: onlyMedia || undefined };
  /** Fails where the address names no hashtag. */
  const list = async (params: mastodon.rest.v1.ListTimelineParams) =>
    masto.v1.timelines.tag.$select(tag).list({ ...wanted, ...params });
  // A place is just the id of the last post read. A new one has no maxId and so asks for the
  // newest page.
  const places = new Restartable((): { maxId?: string } => ({}));
  let newestID: string | undefined;
  return {
    async fetchItems(isFirst: boolean) {
      const access = await fetchTimelinesAccess({ feed: "hashtagFeeds", feedType: "local", instance });
      onAccess(access);
      // A barred feed ends here without a request for posts. onAccess has already run, so the
      // empty text can name the reason.
      if (isBarred(access, authenticated)) return { done: true, value: [] };
      const value = await places.read(isFirst, async (place): Promise<readonly StoredStatus[]> => {
        const page = await list({ limit: PAGE_SIZE, maxId: place.maxId });
        // If a page ends with post 71, the next request asks for what is older than 71. An empty
        // page keeps the former id, since undefined would begin again at the newest posts.
        place.maxId = page.at(-1)?.id ?? place.maxId;
        return page;
      });
      // Later pages hold older posts and would move the mark back. If the first page is empty the
      // mark is undefined, and whatever post turns up next counts as new.
      if (isFirst) newestID = value[0]?.id;
      for (const post of value)
        saveStatus(post, instance, { sync: true, skipThreading: onlyMedia || isPixelfed() });
      return { value };
    },
    async checkForUpdates() {
      const [newest] = filterStatuses(await list({ limit: 1, sinceId: newestID }), "public");
      // The ids are compared as well, in case the server answers with the post already known.
      return Boolean(newest && newest.id !== newestID);
    },
  };
}

/** Posts with a hashtag, or with one of several. */
export function HashtagTimeline({ columnMode, ...given }: ColumnProps) {
  const params = useParams();
  const [search, setSearch] = useSearchParams();
  // Each column keeps its own choice; the address belongs to the page.
  const [isColumnMedia, setColumnMedia] = useState(Boolean(given.media));
  // A column without an instance of its own leaves the choice to clientApi instead of taking the
  // one in the page's address.
  const { instance } = clientApi({ instance: given.instance ?? (columnMode ? undefined : params.instance) });
  const tags = readHashtags(given.hashtag ?? (columnMode ? "" : (params.hashtag ?? "")));
  // Whatever text the address holds for media counts as on, even "0".
  const onlyMedia = columnMode ? isColumnMedia : Boolean(search.get("media"));

  function toggleMedia() {
    if (columnMode) setColumnMedia(!onlyMedia);
    else setSearch(onlyMedia ? {} : { media: "1" });
  }
  // TagPosts makes its source once, so a change of tags, instance or media has to mount it anew.
  // Two tags with media only give a key like "a.example cats,dogs true".
  return (
    <TagPosts
      key={`${instance} ${tags} ${onlyMedia}`}
      {...{ tags, instance, onlyMedia, toggleMedia }}
      isColumn={Boolean(columnMode)}
    />
  );
}

interface TagPostsProps extends HashtagMenuProps {
  isColumn: boolean;
}

function TagPosts({ isColumn, ...menu }: TagPostsProps) {
  const { tags, instance, onlyMedia } = menu;
  const [access, setAccess] = useState<TimelineAccess>("public");
  const noteAccess = useLiveCallback(setAccess);
  const source = useMemo(() => createTagSource(tags, instance, onlyMedia, noteAccess), []);
  const hashtagTitle = tags.map((tag) => `#${tag}`).join(" ");
  const title = onlyMedia
    ? t("{hashtagTitle} (Media only) on {instance}", { hashtagTitle, instance })
    : t("{hashtagTitle} on {instance}", { hashtagTitle, instance });
  // One tag follows the text after a space, as in " #cats"; several get a paragraph of their own
  // below it.
  const draft = `${tags.length > 1 ? "\n\n" : " "}${hashtagTitle}`;
  useTitle(title, "/:instance?/t/:hashtag");
  return (
    <Timeline
      title={title}
      titleComponent={
        <h1 dir="auto">
          {hashtagTitle}
          <small dir="ltr">{instance}</small>
        </h1>
      }
      id="hashtag"
      instance={instance}
      emptyText={
        describeBarrier(access, clientApi({ instance }).authenticated) ??
        t("No one has posted anything with this tag yet.")
      }
      errorText={t("Unable to load posts with this tag")}
      {...source}
      useItemID
      filterContext="public"
      view={onlyMedia || isPixelfed() ? "media" : undefined}
      headerEnd={
        <>
          {/* What the compose button begins a post with */}
          {!isColumn && tags.length > 0 && (
            <data class="compose-data" value={JSON.stringify({ draftStatus: { status: draft } })} />
          )}
          <HashtagMenu {...menu} />
        </>
      }
    />
  );
}
