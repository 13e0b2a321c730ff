/*
 * Lists the server's filters and opens one sheet that serves both for adding and for editing.
 * useLoaded runs fetchFilters, which gives a sorted list or null, and the render tells null, an
 * empty list and a failed load apart. The plus button and the pencils put an object into the
 * opened state, which mounts FiltersAddEdit. Its result comes back through onClose, where only a
 * success stamps states.filtersChangedAt and loads the list again.
 */
import { clientApi } from "../../../core/api/clients.ts";
import { nullIfMissing } from "../../../core/api/isMissing.ts";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { ModalSheet } from "../../../core/kit/sheets/ModalSheet.tsx";
import { useOpened } from "../../../core/kit/sheets/useOpened.ts";
import { useTitle } from "../../../core/kit/useTitle.ts";
import { states } from "../../../core/state/states.ts";
import { EmptyState } from "../../lists/EmptyState.tsx";
import { FailedReload } from "../../lists/FailedReload.tsx";
import { useLoaded } from "../../lists/useLoaded.ts";
import { PlainPage } from "../PlainPage.tsx";
import { ExpiryText } from "./ExpiryText.tsx";
import { FiltersAddEdit } from "./FiltersAddEdit.tsx";
import type { Filter } from "./filterRequest.ts";
import "./filters.css";

/** Null from an older server, which has none and takes none. */
async function fetchFilters(): Promise<readonly Filter[] | null> {
  const filters: Filter[] | null = await nullIfMissing(clientApi().masto.v2.filters.list());
  if (!filters) return null;
  // The map builds new objects with new keyword arrays, so neither sort reorders the answer
  // itself. Ids are strings but are compared as numbers, which puts "9" before "10".
  return filters
    .map((filter) => ({
      ...filter,
      // Some filters name single posts only.
      keywords: [...(filter.keywords ?? [])].sort((a, b) => Number(a.id) - Number(b.id)),
    }))
    .sort((a, b) => a.title.localeCompare(b.title));
}

/** What the user doesn't want to read, as the server keeps it. */
export function FiltersPage() {
  const { value, state, reload } = useLoaded<readonly Filter[] | null>(fetchFilters, []);
  // Null becomes an empty list, so the layout can go by the length alone. Where the two must
  // differ, value itself is asked: an empty array is truthy and gets the plus button and "No
  // filters yet.", null gets neither.
  const filters = value ?? [];
  // The filter is wrapped in an object so that {} can stand for a new one: it is truthy and mounts
  // the sheet, with edited.filter undefined.
  const { opened: edited, open: edit, close } = useOpened<{ filter?: Filter }>();
  useTitle(t("Filters"), "/ft");

  return (
    <PlainPage
      id="filters-page"
      title={t("Filters")}
      isLoading={state === "loading"}
      headerEnd={
        value && (
          <button type="button" class="icon-btn" onClick={() => edit({})}>
            <Icon icon="plus" size="l" alt={t("New filter")} />
          </button>
        )
      }
    >
      {filters.length > 0 ? (
        <>
          {state === "error" && <FailedReload text={t("Unable to load filters.")} onRetry={reload} />}
          <ul class="filters-list">
            {filters.map((filter) => (
              <li key={filter.id}>
                <div>
                  <h2 dir="auto">{filter.title}</h2>
                  {filter.keywords.length > 0 && (
                    <p class="filter-keywords">
                      {filter.keywords.map(({ id, keyword, wholeWord }) => (
                        <span key={id} class="tag insignificant" dir="auto">
                          {wholeWord ? `“${keyword}”` : keyword}
                        </span>
                      ))}
                    </p>
                  )}
                  <small class="insignificant">
                    <ExpiryText expiresAt={filter.expiresAt} />
                  </small>
                </div>
                <button type="button" class="icon-btn" onClick={() => edit({ filter })}>
                  <Icon icon="pencil" size="l" alt={t("Edit filter")} />
                </button>
              </li>
            ))}
          </ul>
          {filters.length > 1 && (
            <footer class="ui-state">
              <small class="insignificant">
                {t("{0, plural, one {# filter} other {# filters}}", [filters.length])}
              </small>
            </footer>
          )}
        </>
      ) : (
        <EmptyState
          state={state}
          reload={reload}
          // A server of another kind may keep some, and still not show them this way.
          emptyText={value ? t("No filters yet.") : t("Your server can't do this.")}
          errorText={t("Unable to load filters.")}
        />
      )}
      {edited && (
        <ModalSheet onClose={close}>
          <FiltersAddEdit
            filter={edited.filter}
            listed={filters}
            onClose={(result) => {
              // Closing comes first because it applies to every outcome. A dismissal without a
              // result, or a result that is no success, ends at the next line and leaves the list
              // and the stamp as they were.
              close();
              if (result?.state !== "success") return;
              states.filtersChangedAt = Date.now();
              // Fetched anew instead of patched, so that the list holds the keyword ids the server
              // gave; createFilterRequest needs them to name keywords in a later edit.
              reload();
            }}
          />
        </ModalSheet>
      )}
    </PlainPage>
  );
}
