/*
 * Renders the signed-in reader's own lists and lets them open a dialog for a new one. After the
 * sign-in check, an effect draws the page from the user and list signals of the data layer, while
 * loading runs apart from it and reaches the screen through those signals. The latest reload is
 * kept as a promise, which the creation of a list waits for. Page events start the reloads once
 * the effect is bound.
 */
import { html, render } from "lit-html";
import { linkToList } from "../../core/navigation.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../../core/router.ts";
import type { Profile } from "../../core/wire.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { listFeedTemplate } from "../../ui/lists/listRows.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { openListCreator } from "./dialogs.ts";

const TITLE = "Lists";

/** The lists that the reader keeps. */
export async function listsView({ root, router, layout, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireAuth();
  const { derived, declarative, requests } = dataLayer;
  const presence = watchPresence(root);

  // Starts out resolved, so creating a list before any reload does not wait. readLists catches its
  // failures, so awaiting this does not reject.
  let loading = Promise.resolve();
  function loadLists(): Promise<void> {
    loading = readLists();
    return loading;
  }

  async function readLists(): Promise<void> {
    // Not awaited, so the lists do not wait for the profile. The New button stays disabled until
    // the user is there.
    declarative
      .ensureCurrentUser()
      .catch((error: unknown) => console.warn("[lists] could not load the current user", error));
    try {
      await requests.loadCurrentUserLists({ reload: true });
    } catch (error) {
      console.warn("[lists] could not load", error);
    }
  }

  function handleClickNew(currentUser: Profile): void {
    const main = root.querySelector("main");
    if (!main) return;
    void openListCreator(main, {
      create: async (listData) => {
        // An answer from before the new list, still on its way, would take it out of sight.
        await loading;
        return dataLayer.mutations.createList({ ...listData, currentUser });
      },
      onCreated: (list) => {
        // Whoever has gone on meanwhile stays there.
        if (presence.isPresent) void router.go(linkToList(list));
      },
    });
  }

  bindPageTitle(root, () => TITLE);
  pageEffect(root, () => {
    const currentUser = derived.$currentUser.get();
    const page = derived.$actorLists.get(dataLayer.api.session.did);
    render(
      html`<div id="lists-view">
        ${headerTemplate({
          title: TITLE,
          rightItemTemplate: () => html`<button
            type="button"
            class="rounded-button small-button"
            ?disabled=${!currentUser}
            @click=${() => currentUser && handleClickNew(currentUser)}
          >+ New</button>`,
        })}
        <main>
          ${listFeedTemplate({
            lists: page?.lists,
            cursor: page?.cursor,
            onLoadMore: () => requests.loadCurrentUserLists(),
            failure: requestErrorTemplate(requests, "loadCurrentUserLists", "Error loading lists"),
          })}
        </main>
      </div>`,
      root,
    );
  });
  // A page brought back by restore keeps the lists it had; another kind of show reads them again
  // from the start.
  onPageShow(root, ({ action }) => {
    if (action !== "restore") void loadLists();
  });
  bindToPage(root, layout, "active-nav-click", loadLists);
}
