/*
 * Keeps a draft of the chosen kinds apart from what the feed shows, and stores it only on Apply.
 * The checkbox decides whether it becomes the default or the choice of this feed alone. After that
 * the feed is told if its kinds differ, and `onEnd` closes the panel.
 */
import { useId, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Checkbox } from "../../ui/controls/Checkbox.tsx";
import type { KindFilterProps } from "./KindFilter.tsx";
import { KindGroupToggles } from "./KindGroupToggles.tsx";
import { hasSameKinds, listAllKinds } from "./kindFilterGroups.ts";
import { useKindFilter } from "./useKindFilter.ts";
import "./KindChoice.css";

/** What the panel of the filter holds. */
export function KindChoice({
  feedId,
  showKinds,
  onShowKindsChange,
  onEnd,
}: KindFilterProps & { onEnd: () => void }) {
  const t = useMessages();
  const filter = useKindFilter();
  // Read at mount only: a later `showKinds` does not reach the draft, so the panel must be mounted
  // anew to start from the current kinds.
  const [kinds, setKinds] = useState(showKinds);
  const [isDefault, setIsDefault] = useState(false);
  const checkboxId = useId();

  function handleApply() {
    // In the order of their decimal texts, as they are stored.
    const chosen = kinds.map(String).sort().map(Number);
    // A new default also clears this feed's own choice, which would otherwise go before it here.
    if (isDefault) {
      filter.updateShowKinds(chosen);
      filter.clearShowKindsForFeed(feedId);
    } else filter.updateShowKindsForFeed(feedId, chosen);
    // Compared with what the feed showed before. Applying the same kinds still stores them, but
    // the feed gets no call.
    if (!hasSameKinds(chosen, showKinds)) onShowKindsChange(chosen);
    onEnd();
  }
  return (
    <>
      <KindGroupToggles kinds={kinds} onChange={setKinds} />
      <div className="filter-panel-row">
        <Button variant="secondary" onClick={() => setKinds(listAllKinds())}>
          {t("Select All")}
        </Button>
        <Button variant="secondary" onClick={() => setKinds([])}>
          {t("Clear All")}
        </Button>
        <Button
          variant="secondary"
          disabled={hasSameKinds(kinds, filter.showKinds)}
          onClick={() => setKinds(filter.showKinds)}
        >
          {t("Reset")}
        </Button>
      </div>
      <div className="kind-filter-default">
        <Checkbox
          id={checkboxId}
          checked={isDefault}
          onCheckedChange={(isChecked) => setIsDefault(isChecked === true)}
        />
        <label htmlFor={checkboxId}>{t("Set as default filter")}</label>
      </div>
      <Button size="lg" disabled={kinds.length === 0} onClick={handleApply}>
        {t("Apply")}
      </Button>
    </>
  );
}
