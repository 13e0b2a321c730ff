/*
 * Shows the user's lists as links, with a button that opens a sheet for making another. useLoaded
 * supplies the lists, the state of the request and reload, which serves both the retry after a
 * failure and the refresh after a new list.
 */
import type { mastodon } from "masto";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ListExclusiveBadge } from "../../core/kit/ListExclusiveBadge.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { useOpened } from "../../core/kit/sheets/useOpened.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { fetchLists } from "../../core/state/lists.ts";
import { EmptyState } from "../lists/EmptyState.tsx";
import { FailedReload } from "../lists/FailedReload.tsx";
import { useLoaded } from "../lists/useLoaded.ts";
import { ListAddEditSheet } from "./ListAddEditSheet.tsx";
import { PlainPage } from "./PlainPage.tsx";

type List = mastodon.v1.List;

/** The user's lists, and the way to a new one. */
export function ListsPage() {
  const { value: lists, state, reload } = useLoaded<readonly List[]>(() => fetchLists(), []);
  const { opened: isCreating, open, close } = useOpened<true>();
  useTitle(t("Lists"), "/l");

  // With lists at hand, a failed reload adds a notice above them and they stay usable. With none,
  // EmptyState stands in and tells from the state whether there are no lists or they failed to
  // load.
  return (
    <PlainPage
      id="lists-page"
      title={t("Lists")}
      headerEnd={
        <button type="button" class="icon-btn" onClick={() => open(true)}>
          <Icon icon="plus" size="l" alt={t("New list")} />
        </button>
      }
    >
      {lists.length > 0 ? (
        <>
          {state === "error" && <FailedReload text={t("Unable to load lists.")} onRetry={reload} />}
          <ul class="link-list">
            {lists.map(({ id, title, exclusive }) => (
              <li key={id}>
                <Link to={`/l/${id}`}>
                  <Icon icon="list" /> <span>{title}</span>
                  {exclusive && <ListExclusiveBadge insignificant />}
                </Link>
              </li>
            ))}
          </ul>
          {lists.length > 1 && <ListsFooter lists={lists} />}
        </>
      ) : (
        <EmptyState
          state={state}
          reload={reload}
          emptyText={t("No lists yet.")}
          errorText={t("Unable to load lists.")}
        />
      )}
      {isCreating && (
        <ModalSheet onClose={close}>
          <ListAddEditSheet
            onClose={(result) => {
              // The sheet closes however it ended. The result is absent when the user just leaves,
              // and then there is nothing to load again.
              close();
              if (result?.state === "success") reload();
            }}
          />
        </ModalSheet>
      )}
    </PlainPage>
  );
}

/**
 * Drawn from two lists upwards, so a single exclusive list has its badge but no explanation below.
 * With three lists, one of them exclusive, both the explanation and the count appear.
 */
const ListsFooter = ({ lists }: { lists: readonly List[] }) => (
  <footer class="ui-state">
    {lists.some(({ exclusive }) => exclusive) && (
      <p>
        <ListExclusiveBadge /> {t("Posts on this list are hidden from Home/Following")}
      </p>
    )}
    <small class="insignificant">{t("{0, plural, one {# list} other {# lists}}", [lists.length])}</small>
  </footer>
);
