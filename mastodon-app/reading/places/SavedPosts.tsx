import { useMemo } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { PlacePaginator } from "../../core/api/paginator.ts";
import { t } from "../../core/i18n/t.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { getStatus, saveStatus } from "../../core/state/statuses.ts";
import { Restartable } from "../lists/Restartable.ts";
import { Timeline } from "../timeline/Timeline.tsx";

const PARAMS = { limit: 20 };

/** The pages of one of the user's own collections, from the newest. */
function createPages(kind: "favourites" | "bookmarks") {
  const { masto, instance } = clientApi();
  const { list } = masto.v1[kind];
  const pages = new Restartable(() => new PlacePaginator(list.$raw, PARAMS));
  return async (isFirst: boolean) => {
    const page = await pages.read(isFirst, (place) => place.next());
    // Posts that the user has acted on are shown as they are stored.
    for (const post of page.value ?? []) if (getStatus(post.id, instance)) saveStatus(post, instance);
    return page;
  };
}

export function Favourites() {
  useTitle(t("Likes"), "/f");
  const fetchItems = useMemo(() => createPages("favourites"), []);
  return (
    <Timeline
      title={t("Likes")}
      id="favourites"
      emptyText={t("No likes yet. Go like something!")}
      errorText={t("Unable to load likes.")}
      fetchItems={fetchItems}
    />
  );
}

export function Bookmarks() {
  useTitle(t("Bookmarks"), "/b");
  const fetchItems = useMemo(() => createPages("bookmarks"), []);
  return (
    <Timeline
      title={t("Bookmarks")}
      id="bookmarks"
      emptyText={t("No bookmarks yet. Go bookmark something!")}
      errorText={t("Unable to load bookmarks.")}
      fetchItems={fetchItems}
    />
  );
}
