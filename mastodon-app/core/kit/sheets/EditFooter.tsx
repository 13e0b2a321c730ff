import { t } from "../../i18n/t.ts";
import { Loader } from "../Loader.tsx";
import { MenuConfirm } from "../menus/MenuConfirm.tsx";

export interface EditFooterProps {
  isLoading: boolean;
  /** Asked before it is deleted */
  question: string;
  /** Absent while it is new */
  onDelete?: () => void;
}

/** Ends the form of something that is made, changed or deleted there. */
export const EditFooter = ({ isLoading, question, onDelete }: EditFooterProps) => (
  <footer>
    <button type="submit" class="btn primary" disabled={isLoading}>
      {onDelete ? t("Save") : t("Create")} {isLoading && <Loader abrupt />}
    </button>
    {onDelete && (
      <MenuConfirm align="end" menuItemClassName="danger" confirmLabel={question} onClick={onDelete}>
        <button type="button" class="btn plain danger" disabled={isLoading}>
          {t("Delete…")}
        </button>
      </MenuConfirm>
    )}
  </footer>
);
