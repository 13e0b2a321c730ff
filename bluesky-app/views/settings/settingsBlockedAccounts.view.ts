/*
 * Shows the accounts the user has blocked, by giving the shared account list its texts, the name
 * of its loader and a way to read the current page.
 */
import type { ScreenCall } from "../../viewContext.ts";
import { showAccountList } from "./accountList.ts";

export function settingsBlockedAccountsView(call: ScreenCall): Promise<void> {
  const { $blockedProfiles } = call.context.dataLayer.derived;
  return showAccountList(call, {
    id: "settings-blocked-accounts-view",
    title: "Blocked accounts",
    description:
      "Blocked accounts cannot reply to your posts, mention you, or interact with you. You won't see their content.",
    loader: "loadBlockedProfiles",
    errorText: "Error loading blocked accounts",
    emptyMessage: "You haven't blocked any accounts.",
    // A page that isn't there yet is passed on as it is, not as an empty list.
    getPage: () => {
      const page = $blockedProfiles.get();
      return page && { profiles: page.blocks, cursor: page.cursor };
    },
  });
}
