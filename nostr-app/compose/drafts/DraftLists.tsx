/*
 * Shows the box's title, a tab with a count for drafts and one for failed posts, and the entries
 * under the open tab. The entries come from usePostDrafts for the current pubkey, while the open
 * tab and the way back live in the draft box context. Counts and lists are filtered from that one
 * array at each render, which keeps them in step.
 */
import { ArrowLeft } from "lucide-react";
import { ShortTextNote } from "nostr-tools/kinds";
import { EventErrorBoundary } from "../../notes/contentPreview/EventErrorBoundary.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { ScrollArea } from "../../ui/controls/ScrollArea.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../ui/controls/Tabs.tsx";
import type { DialogTitle } from "../../ui/overlays/Dialog.tsx";
import type { DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { type DraftTab, useDraftBox } from "./DraftBoxContext.ts";
import { DraftItem } from "./DraftItem.tsx";
import { usePostDrafts } from "./usePostDrafts.ts";
import "./DraftLists.css";

/**
 * Each tab value is compared with an entry's status below, so the two must stay spelled alike. An
 * entry that is pending matches neither tab. The titles are keys for t.
 */
const TABS: { tab: DraftTab; title: string }[] = [
  { tab: "draft", title: "Drafts" },
  { tab: "failed", title: "Failed" },
];

/** What the box holds, below its title. */
export function DraftLists({ Title }: { Title: typeof DialogTitle | typeof DrawerTitle }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { activeTab, showTab, canGoBack, goBack, startEditingDraft } = useDraftBox();
  const entries = usePostDrafts(pubkey);

  // Tabs reports a plain string, so whatever isn't "failed" counts as the draft tab.
  return (
    <Tabs
      value={activeTab}
      onValueChange={(value) => showTab(value === "failed" ? "failed" : "draft")}
      className="drafts-box"
    >
      <header className="drafts-head">
        {canGoBack && (
          <Button variant="ghost" size="icon" title={t("Back")} aria-label={t("Back")} onClick={goBack}>
            <ArrowLeft aria-hidden className="drafts-back" />
          </Button>
        )}
        <Title>{t("Drafts")}</Title>
      </header>
      <TabsList className="drafts-tabs">
        {TABS.map(({ tab: value, title }) => {
          // With two drafts and one failed post the tabs read "Drafts 2" and "Failed 1"; at zero
          // the number is left out.
          const count = entries.filter(({ status }) => status === value).length;
          return (
            <TabsTrigger key={value} value={value}>
              {t(title)}
              {count > 0 && ` ${count}`}
            </TabsTrigger>
          );
        })}
      </TabsList>
      {TABS.map(({ tab: value }) => {
        // The same filter as for the count, so the number on a tab equals the rows below it.
        const shown = entries.filter(({ status }) => status === value);
        return (
          <TabsContent key={value} value={value} className="drafts-list">
            <ScrollArea className="drafts-scroll">
              {shown.length === 0 && <p className="drafts-empty">{t("No drafts yet")}</p>}
              <ul>
                {shown.map((entry) => (
                  <EventErrorBoundary key={entry.id} event={{ id: entry.id, kind: ShortTextNote }}>
                    <DraftItem entry={entry} onEdit={() => startEditingDraft(entry)} />
                  </EventErrorBoundary>
                ))}
              </ul>
            </ScrollArea>
          </TabsContent>
        );
      })}
    </Tabs>
  );
}
