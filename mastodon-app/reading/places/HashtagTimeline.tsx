import { MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { useEffect, useMemo, useState } from "preact/hooks";
import { useParams, useSearchParams } from "react-router-dom";
import { clientApi } from "../../core/api/clients.ts";
import { filterStatuses } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { ViewportMenu } from "../../core/kit/menus/ViewportMenu.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { Timeline } from "../timeline/Timeline.tsx";

const PAGE_SIZE = 20;

/** Tags come joined by blanks or plus signs. */
export const readHashtags = (text: string) =>
  text
    .trim()
    .split(/[\s+]+/)
    .filter(Boolean)
    .sort();

function createTagSource([tag = "", ...any]: readonly string[], instance: string, onlyMedia: boolean) {
  const { list } = clientApi({ instance }).masto.v1.timelines.tag.$select(tag);
  const wanted = { any, onlyMedia: onlyMedia || undefined };
  let maxId: string | undefined;
  let newestID: string | undefined;
  return {
    async fetchItems(isFirst: boolean) {
      const value: readonly StoredStatus[] = await list({
        ...wanted,
        limit: PAGE_SIZE,
        maxId: isFirst ? undefined : maxId,
      });
      if (isFirst) newestID = value[0]?.id;
      maxId = value.at(-1)?.id ?? maxId;
      for (const post of value) saveStatus(post, instance, { sync: true, skipThreading: onlyMedia });
      return { value };
    },
    async checkForUpdates() {
      const [newest] = filterStatuses(await list({ ...wanted, limit: 1, sinceId: newestID }), "public");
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
  const { instance } = clientApi({ instance: given.instance ?? (columnMode ? undefined : params.instance) });
  const tags = readHashtags(given.hashtag ?? (columnMode ? "" : (params.hashtag ?? "")));
  const onlyMedia = columnMode ? isColumnMedia : Boolean(search.get("media"));

  function toggleMedia() {
    if (columnMode) setColumnMedia(!onlyMedia);
    else setSearch(onlyMedia ? {} : { media: "1" });
  }
  return (
    <TagPosts key={`${instance} ${tags} ${onlyMedia}`} {...{ tags, instance, onlyMedia, toggleMedia }} />
  );
}

interface TagPostsProps {
  tags: readonly string[];
  instance: string;
  onlyMedia: boolean;
  toggleMedia: () => void;
}

function TagPosts({ tags, instance, onlyMedia, toggleMedia }: TagPostsProps) {
  const source = useMemo(() => createTagSource(tags, instance, onlyMedia), []);
  const hashtagTitle = tags.map((tag) => `#${tag}`).join(" ");
  const title = onlyMedia
    ? t("{hashtagTitle} (Media only) on {instance}", { hashtagTitle, instance })
    : t("{hashtagTitle} on {instance}", { hashtagTitle, instance });
  useTitle(title, "/:instance?/t/:hashtag");
  return (
    <Timeline
      title={title}
      titleComponent={
        <h1 dir="auto">
          {hashtagTitle}
          <small>{instance}</small>
        </h1>
      }
      id="hashtag"
      instance={instance}
      emptyText={t("No one has posted anything with this tag yet.")}
      errorText={t("Unable to load posts with this tag")}
      {...source}
      useItemID
      filterContext="public"
      headerEnd={<TagMenu {...{ tags, instance, onlyMedia, toggleMedia }} />}
    />
  );
}

function TagMenu({ tags, instance, onlyMedia, toggleMedia }: TagPostsProps) {
  const { masto, authenticated } = clientApi({ instance });
  const [hashtag = "", ...others] = tags;
  const [info, setInfo] = useState<mastodon.v1.Tag>();
  const [isBusy, setIsBusy] = useState(false);
  useEffect(() => {
    if (!hashtag || !authenticated) return;
    masto.v1.tags
      .$select(hashtag)
      .fetch()
      .then(setInfo, () => {});
  }, []);

  async function toggleFollowing() {
    const tag = masto.v1.tags.$select(hashtag);
    const isFollowing = Boolean(info?.following);
    setIsBusy(true);
    try {
      await (isFollowing ? tag.unfollow() : tag.follow());
      setInfo(info && { ...info, following: !isFollowing });
      showToastNotice(
        isFollowing ? t("Unfollowed #{hashtag}", { hashtag }) : t("Followed #{hashtag}", { hashtag }),
      );
    } catch (error) {
      alert(error instanceof Error ? error.message : String(error));
    } finally {
      setIsBusy(false);
    }
  }

  return (
    <ViewportMenu
      align="end"
      menuButton={
        <button type="button" class="icon-btn">
          <Icon icon="more" size="l" alt={t("More")} />
        </button>
      }
    >
      {info && others.length === 0 && (
        <MenuConfirm
          subMenu
          confirm={Boolean(info.following)}
          confirmLabel={t("Unfollow #{hashtag}?", { hashtag })}
          onClick={() => !isBusy && void toggleFollowing()}
        >
          <span class="menu-row">
            <Icon icon={info.following ? "check-circle" : "plus"} />
            <span>{info.following ? t("Following…") : t("Follow")}</span>
          </span>
        </MenuConfirm>
      )}
      <MenuItem type="checkbox" checked={onlyMedia} onClick={toggleMedia}>
        <span>{t("Media only")}</span>
      </MenuItem>
    </ViewportMenu>
  );
}
