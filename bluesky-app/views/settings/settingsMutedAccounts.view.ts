/*
 * Shows the accounts the user has muted through the shared account list, with its own texts and
 * loader and with null for the item on the right of a row.
 */
import type { ScreenCall } from "../../viewContext.ts";
import { showAccountList } from "./accountList.ts";

export function settingsMutedAccountsView(call: ScreenCall): Promise<void> {
  const { $mutedProfiles } = call.context.dataLayer.derived;
  return showAccountList(call, {
    id: "settings-muted-accounts-view",
    title: "Muted accounts",
    description:
      "Muted accounts have their posts removed from your feed and from your notifications. Mutes are completely private.",
    loader: "loadMutedProfiles",
    errorText: "Error loading muted accounts",
    emptyMessage: "You have not muted any accounts yet.",
    // The list expects the field "profiles", which this page calls "mutes". The cursor goes along
    // unchanged, and a missing page stays missing.
    getPage: () => {
      const page = $mutedProfiles.get();
      return page && { profiles: page.mutes, cursor: page.cursor };
    },
    row: { rightItemTemplate: null },
  });
}
