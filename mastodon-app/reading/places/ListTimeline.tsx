/*
 * Shows the posts of one list, with a menu to switch lists and another to edit this one or manage
 * its members. ListTimeline picks the id and mounts OneList under it as key; OneList makes the
 * source once and holds the List record that gives the title and feeds the menu. That record
 * arrives apart from the posts, from getList or from a finished edit, so the timeline has to work
 * without it. Within the source, fetchItems sets newestID on a first page and checkForUpdates
 * compares against it.
 */
import { MenuDivider, MenuHeader, MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { useEffect, useMemo, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { PostPaginator } from "../../core/api/paginator.ts";
import { filterStatuses } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ListExclusiveBadge } from "../../core/kit/ListExclusiveBadge.tsx";
import { navigate, useParams } from "../../core/kit/links/router.tsx";
import { MenuLink } from "../../core/kit/menus/MenuLink.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { ViewportMenu } from "../../core/kit/menus/ViewportMenu.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { useOpened } from "../../core/kit/sheets/useOpened.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import { getList, getLists, removeListFromCache } from "../../core/state/lists.ts";
import { states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { Restartable } from "../lists/Restartable.ts";
import { useLiveCallback } from "../lists/useLiveCallback.ts";
import { Timeline } from "../timeline/Timeline.tsx";
import { ListAddEditSheet, type ListResult } from "./ListAddEditSheet.tsx";
import { ListMembersSheet } from "./ListMembersSheet.tsx";

type List = mastodon.v1.List;

function createListSource(id: string, onList: (list: List) => void) {
  const { masto, instance } = clientApi();
  const { list } = masto.v1.timelines.list.$select(id);
  // Handed over as a factory, because a paginator moves only forwards and starting over takes a
  // new one.
  const pages = new Restartable(() => new PostPaginator(list.$raw, { limit: 20 }));
  let newestID: string | undefined;
  return {
    async fetchItems(isFirst: boolean) {
      // Not awaited, and its failure is swallowed: without the record the posts still load and the
      // title falls back to a general one. Asking again with each first page also picks up a new
      // title.
      if (isFirst) getList(id).then(onList, () => {});
      // The paginator may give no value, and the empty array keeps the steps below working.
      const { done, value = [] } = await pages
        .read(isFirst, (place) => place.next())
        .catch(async (error: unknown) => {
          // Deleted on another device: what is known of it here would count for a day.
          if (isMissing(error)) await removeListFromCache(id);
          // Passed on whatever the cause, so that the timeline can show its error text. Errors
          // other than a missing list leave the stored lists alone.
          throw error;
        });
      // Later pages hold older posts and must not move this mark. After an empty first page it is
      // undefined, and the next post found counts as new.
      if (isFirst) newestID = value[0]?.id;
      for (const post of value) saveStatus(post, instance, { sync: true });
      return { done, value };
    },
    async checkForUpdates() {
      const [newest] = filterStatuses(await list({ limit: 1, sinceId: newestID }), "home");
      return Boolean(newest && newest.id !== newestID);
    },
  };
}

/** What the people of one list write. */
export function ListTimeline({ id: given }: ColumnProps) {
  const { id = given ?? "" } = useParams();
  // An id given by the column wins over the one in the address. It serves as key too, since
  // OneList reads its id for the source just once, on mounting.
  const shownID = given ?? id;
  return <OneList key={shownID} id={shownID} />;
}

function OneList({ id }: { id: string }) {
  const { settings } = useSnapshot(states);
  const [list, setList] = useState<List>();
  const showList = useLiveCallback(setList);
  const source = useMemo(() => createListSource(id, showList), []);
  const title = list?.title ?? t("List");
  useTitle(title, "/l/:id");
  useEffect(() => {
    getList(id).then(setList, () => {});
  }, []);

  return (
    <Timeline
      title={title}
      id="list"
      emptyText={t("Nothing yet.")}
      errorText={t("Unable to load posts.")}
      {...source}
      belongsToOne
      useItemID
      boostsCarousel={settings.boostsCarousel}
      filterContext="home"
      showReplyParent
      headerStart={<ListSwitcher />}
      headerEnd={<ListMenu id={id} list={list} onChange={setList} />}
    />
  );
}

interface ListMenuProps {
  id: string;
  list: List | undefined;
  onChange: (list: List) => void;
}

function ListMenu({ id, list, onChange }: ListMenuProps) {
  const { opened: sheet, open: setSheet, close } = useOpened<"list" | "members">();

  function handleEdited(result?: ListResult) {
    // Tells whether the sheet was still open. If it had been closed before the deletion was
    // through, the user is not taken away from where they are now.
    const isOpen = close();
    // Goes up to OneList, so that the title and the menu change without another request.
    if (result?.state === "success") onChange(result.list);
    if (result?.state === "deleted" && isOpen) navigate("/l");
  }

  // Edit waits for the record, because ListAddEditSheet without a list would make a new one.
  // Managing members needs no more than the id.
  return (
    <>
      <MoreMenu>
        {list?.exclusive && (
          <>
            <MenuHeader className="plain">
              <ListExclusiveBadge /> {t("Posts on this list are hidden from Home/Following")}
            </MenuHeader>
            <MenuDivider />
          </>
        )}
        <MenuItem disabled={!list} onClick={() => setSheet("list")}>
          <Icon icon="pencil" /> <span>{t("Edit")}</span>
        </MenuItem>
        <MenuItem onClick={() => setSheet("members")}>
          <Icon icon="group" /> <span>{t("Manage members")}</span>
        </MenuItem>
      </MoreMenu>
      {sheet === "list" && list && (
        <ModalSheet onClose={close}>
          <ListAddEditSheet list={list} onClose={handleEdited} />
        </ModalSheet>
      )}
      {sheet === "members" && (
        <ModalSheet onClose={close}>
          <ListMembersSheet listID={id} onClose={close} />
        </ModalSheet>
      )}
    </>
  );
}

function ListSwitcher() {
  const [lists, setLists] = useState<readonly List[]>([]);
  return (
    <ViewportMenu
      onMenuChange={({ open }) => {
        // Asked at each opening, so lists made or renamed since then show up. After a failure the
        // ones from the last opening stay, and the link to all lists works regardless.
        if (open) getLists().then(setLists, () => {});
      }}
      menuButton={
        <button type="button" class="icon-btn">
          <Icon icon="list" size="l" alt={t("Lists")} />
          <Icon icon="chevron-down" size="s" />
        </button>
      }
    >
      <MenuLink to="/l">
        <span>{t("All Lists")}</span>
      </MenuLink>
      {lists.length > 0 && <MenuDivider />}
      {lists.map(({ id, title, exclusive }) => (
        <MenuLink key={id} to={`/l/${id}`}>
          <span>
            {title} {exclusive && <ListExclusiveBadge />}
          </span>
        </MenuLink>
      ))}
    </ViewportMenu>
  );
}
