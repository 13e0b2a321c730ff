/*
 * Lays out the relay settings page. In community mode it shows the mailbox settings alone, and
 * otherwise two tabs, for favorite relays and for read and write relays. The hash of the page's
 * address picks the first tab, and local state takes over from there. After the first switch both
 * tabs stay mounted, and the one not chosen is hidden.
 */
import { type Ref, useState } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { IS_COMMUNITY_MODE } from "../../../services/constants/urls.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../../ui/controls/Tabs.tsx";
import type { PageHandle } from "../../../ui/navigation/PrimaryPageContext.ts";
import { usePageUrl } from "../../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../../ui/navigation/SecondaryPageLayout.tsx";
import { FavoriteRelaysSettings } from "./FavoriteRelaysSettings.tsx";
import { MailboxSettings } from "./MailboxSettings.tsx";
import "./relaySettings.css";

interface RelaySettingsPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** The user's relays: those to read for pleasure, and those for notes and answers. */
export function RelaySettingsPage(props: RelaySettingsPageProps) {
  const t = useMessages();
  const { hash } = usePageUrl();
  // The hash counts for the first render alone, so a later change of it doesn't move the tab. Any
  // value but "#mailbox", an empty one included, opens the favorite relays.
  const [tab, setTab] = useState(hash === "#mailbox" ? "mailbox" : "favorite-relays");
  /** What is not saved yet outlives a look at the other tab. */
  const [areBothKept, setAreBothKept] = useState(false);

  // React applies both updates in one render. The tab being left is therefore kept mounted in the
  // same step that hides it, and its unsaved input survives. Before the first switch forceMount is
  // undefined, so the tab that nobody has opened isn't mounted yet.
  function handleTab(value: string) {
    setAreBothKept(true);
    setTab(value);
  }
  return (
    <SecondaryPageLayout {...props} title={t("Relay settings")}>
      {IS_COMMUNITY_MODE ? (
        <MailboxSettings />
      ) : (
        <Tabs value={tab} onValueChange={handleTab}>
          <div className="relay-settings-tabs">
            <TabsList>
              <TabsTrigger value="favorite-relays">{t("Favorite Relays")}</TabsTrigger>
              <TabsTrigger value="mailbox">{t("Read & Write Relays")}</TabsTrigger>
            </TabsList>
          </div>
          <TabsContent
            value="favorite-relays"
            forceMount={areBothKept || undefined}
            hidden={tab !== "favorite-relays"}
          >
            <FavoriteRelaysSettings />
          </TabsContent>
          <TabsContent value="mailbox" forceMount={areBothKept || undefined} hidden={tab !== "mailbox"}>
            <MailboxSettings />
          </TabsContent>
        </Tabs>
      )}
    </SecondaryPageLayout>
  );
}
