import { ArrowLeft } from "lucide-react";
import { ShortTextNote } from "nostr-tools/kinds";
import { EventErrorBoundary } from "../../notes/contentPreview/EventErrorBoundary.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { ScrollArea } from "../../ui/controls/ScrollArea.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../ui/controls/Tabs.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { type DraftTab, useDraftBox } from "./DraftBoxContext.ts";
import { DraftItem } from "./DraftItem.tsx";
import { usePostDrafts } from "./usePostDrafts.ts";
import "./DraftsPanel.css";

const TABS: { tab: DraftTab; title: string }[] = [
  { tab: "draft", title: "Drafts" },
  { tab: "failed", title: "Failed" },
];

/** The box with what the user has put aside and what relays have not taken. */
export function DraftsPanel() {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { open, closeDraftBox } = useDraftBox();
  const handleOpenChange = (isOpen: boolean) => !isOpen && closeDraftBox();

  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={handleOpenChange}>
      <DrawerContent title={t("Drafts")} className="drafts-drawer">
        <DraftLists Title={DrawerTitle} />
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={handleOpenChange}>
      <DialogContent className="drafts-dialog">
        <DraftLists Title={DialogTitle} />
      </DialogContent>
    </Dialog>
  );
}

function DraftLists({ Title }: { Title: typeof DialogTitle | typeof DrawerTitle }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { activeTab, showTab, canGoBack, goBack, startEditingDraft } = useDraftBox();
  const entries = usePostDrafts(pubkey);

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
