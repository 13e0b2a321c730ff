import { t } from "../../core/i18n/t.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { useTruncated } from "../../core/kit/view/useTruncated.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import type { FilteredStatusProps } from "./FilteredStatus.tsx";
import { StatusView } from "./StatusView.tsx";
import { statusRoute } from "./statusRoute.ts";

export interface FilteredStatusPeekProps extends Pick<FilteredStatusProps, "status" | "titles" | "instance"> {
  onClose: () => void;
}

/** The filtered post for those who ask to see it, and the way to its page. */
export function FilteredStatusPeek({ status, titles, instance, onClose }: FilteredStatusPeekProps) {
  const ref = useTruncated<HTMLAnchorElement>();
  return (
    <ModalSheet onClose={onClose}>
      <Sheet
        id="filtered-status-peek"
        title={
          <>
            {t("Filtered")} {titles}
          </>
        }
        onClose={onClose}
      >
        <Link
          ref={ref}
          class="status-link"
          to={statusRoute((status.reblog ?? status).id, instance)}
          data-read-more={t("Read more →")}
          onClick={(event) => opensElsewhere(event) || onClose()}
        >
          <StatusView status={status} instance={instance} size="s" readOnly />
        </Link>
      </Sheet>
    </ModalSheet>
  );
}
