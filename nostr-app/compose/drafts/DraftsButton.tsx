/*
 * Draws a button whose badge adds up the drafts and failed posts of the current pubkey; the caller
 * decides what a click does.
 */
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { useDraftCounts } from "./usePostDrafts.ts";
import "./DraftsButton.css";

const MAX_COUNT = 99;

/** Leads to what waits in the box, and says how much that is. */
export function DraftsButton({ onClick }: { onClick: () => void }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { draft, failed } = useDraftCounts(pubkey);
  // 87 drafts and 12 failed posts show 99; one more shows "99+", and at zero there is no badge.
  const count = draft + failed;
  return (
    <Button variant="ghost" className="drafts-button" onClick={onClick}>
      {t("Drafts")}
      {count > 0 && <span className="drafts-count">{count > MAX_COUNT ? `${MAX_COUNT}+` : count}</span>}
    </Button>
  );
}
