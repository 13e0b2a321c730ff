import { ListFilter } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { lazyContent } from "../../ui/navigation/lazyPage.tsx";
import { FilterPanel } from "./FilterPanel.tsx";
import { hasSameKinds } from "./kindFilterGroups.ts";
import { useKindFilter } from "./useKindFilter.ts";

const KindChoice = lazyContent(async () => (await import("./KindChoice.tsx")).KindChoice);

export interface KindFilterProps {
  feedId: string;
  /** What the feed shows now. */
  showKinds: number[];
  onShowKindsChange: (kinds: number[]) => void;
}

/** Chooses which kinds of notes a feed shows, or all feeds that have no choice of their own. */
export function KindFilter({ feedId, showKinds, onShowKindsChange }: KindFilterProps) {
  const t = useMessages();
  const { showKinds: defaultKinds } = useKindFilter();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <FilterPanel
      open={isOpen}
      onOpenChange={setIsOpen}
      title={t("Filter")}
      icon={<ListFilter aria-hidden />}
      mark={hasSameKinds(showKinds, defaultKinds) ? undefined : "dot"}
    >
      {/* Made anew with each opening: what was not applied is forgotten. */}
      <KindChoice
        feedId={feedId}
        showKinds={showKinds}
        onShowKindsChange={onShowKindsChange}
        onEnd={() => setIsOpen(false)}
      />
    </FilterPanel>
  );
}
