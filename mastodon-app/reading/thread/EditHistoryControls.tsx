/*
 * Draws the buttons for moving between the versions of an edited post, with the position among
 * them. The hook useEditHistory holds the state and does the moving; index 0 is the newest
 * version, and higher ones are older.
 */
import { t } from "../../core/i18n/t.ts";
import { useEditHistory } from "../../core/kit/editHistory.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";

/** Steps through the versions of a post while its thread follows. */
export function EditHistoryControls() {
  const {
    editHistoryMode,
    editHistoryRef,
    editedAtIndex = 0,
    prevEditedAt,
    nextEditedAt,
    exitEditHistory,
  } = useEditHistory();
  const count = editHistoryRef?.current?.length ?? 0;
  if (!editHistoryMode || count === 0) return null;
  // The number shown counts from the oldest. With 4 versions, index 0 reads "4 / 4" and bars Next,
  // while index 3 reads "1 / 4" and bars Previous, since 3 + 1 reaches the count.
  return (
    <section class="edit-history-controls" aria-label={t("Edit History Snapshots")}>
      <h2>
        <Icon icon="pencil" /> {t("Edit History Snapshots")}
      </h2>
      <button type="button" class="icon-btn" disabled={editedAtIndex + 1 >= count} onClick={prevEditedAt}>
        <Icon icon="chevron-left" alt={t("Previous")} />
      </button>
      <span aria-live="polite">
        <b>{count - editedAtIndex}</b> / {count}
      </span>
      <button type="button" class="icon-btn" disabled={editedAtIndex === 0} onClick={nextEditedAt}>
        <Icon icon="chevron-right" alt={t("Next")} />
      </button>
      <button type="button" class="icon-btn" onClick={exitEditHistory}>
        <Icon icon="x" alt={t("Exit")} />
      </button>
    </section>
  );
}
