import { type ReactNode, Suspense, useRef, useState } from "react";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { Tabs } from "../../ui/navigation/Tabs.tsx";

const CustomizeFeedTabsDialog = lazyPage(
  async () => (await import("./CustomizeFeedTabsDialog.tsx")).CustomizeFeedTabsDialog,
);

interface FeedTabsProps {
  tabs: readonly FeedTab[];
  tab: FeedTab | undefined;
  onTabChange: (id: string) => void;
  /** Controls for the list, at the end of the strip. */
  options: ReactNode;
  /** Keeps the strip in view however far the user reads. */
  active?: boolean;
}

/** The tabs above a feed, and the way to have others. The list stands right below. */
export function FeedTabs({ tabs, tab, onTabChange, options, active = false }: FeedTabsProps) {
  const [isCustomizing, setIsCustomizing] = useState<boolean>();
  const anchor = useRef<HTMLDivElement>(null);

  function handleTabChange(id: string) {
    onTabChange(id);
    anchor.current?.scrollIntoView({ behavior: "smooth", block: "start" });
  }
  return (
    <>
      <Tabs
        tabs={tabs.map(({ id, label, builtin }) => ({ value: id, label, isOwnName: !builtin }))}
        value={tab?.id ?? ""}
        onTabChange={handleTabChange}
        onCustomize={() => setIsCustomizing(true)}
        options={options}
        active={active}
      />
      {isCustomizing !== undefined && (
        <Suspense>
          <CustomizeFeedTabsDialog open={isCustomizing} onOpenChange={setIsCustomizing} />
        </Suspense>
      )}
      <div ref={anchor} className="feed-anchor" />
    </>
  );
}

/** The one of these tabs that the reader has chosen, as long as it is among them. */
export function useChosenTab<Tab extends { id: string }>(tabs: readonly Tab[]) {
  const [chosenId, setChosenId] = useState<string>();
  const tab = tabs.find(({ id }) => id === chosenId) ?? tabs[0];
  if (tab && tab.id !== chosenId) setChosenId(tab.id);
  return { tab, chooseTab: setChosenId };
}
