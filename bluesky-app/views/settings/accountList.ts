/*
 * Shows the blocked or the muted accounts on the shared list screen, with the loader named in the
 * options serving the first page, the further pages and the status key.
 */
import type { Profile } from "../../core/wire.ts";
import type { ProfileFeedOptions } from "../../ui/people/profileFeed.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { showListScreen } from "../shared/listScreen.ts";
import { profileListTemplate } from "../shared/profileList.ts";

interface AccountListOptions {
  id: string;
  title: string;
  description: string;
  loader: "loadBlockedProfiles" | "loadMutedProfiles";
  errorText: string;
  emptyMessage: string;
  /**
   * Null as long as no page is there; the list is then drawn with undefined profiles rather than
   * an empty array.
   */
  getPage: () => { profiles: Profile[]; cursor: string | null } | null;
  row?: Pick<ProfileFeedOptions, "rightItemTemplate">;
}

/** Accounts that the user keeps away. */
export async function showAccountList(call: ScreenCall, options: AccountListOptions): Promise<void> {
  const { auth, dataLayer } = call.context;
  // Awaited first, so that nothing is drawn or requested before it resolves.
  await auth.requireAuth();
  const { requests } = dataLayer;
  showListScreen(call, {
    id: options.id,
    pageTitle: () => options.title,
    header: () => ({ title: options.title, backButtonFallbackRoute: "/settings" }),
    description: options.description,
    statusKey: options.loader,
    errorText: options.errorText,
    list: (failure) => {
      // Read anew at each drawing, so that profiles and cursor come from the same page.
      const page = options.getPage();
      return profileListTemplate(call.context, {
        profiles: page?.profiles,
        hasMore: page?.cursor,
        onLoadMore: () => requests[options.loader]({ cursor: page?.cursor ?? "" }),
        emptyMessage: options.emptyMessage,
        failure,
        ...options.row,
      });
    },
    load: () => [requests[options.loader]()],
  });
}
