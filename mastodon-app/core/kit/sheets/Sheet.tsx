import type { ComponentChildren, HTMLAttributes } from "preact";
import { useEffect, useId, useState } from "preact/hooks";
import { t } from "../../i18n/t.ts";
import { Icon } from "../icons/Icon.tsx";
import "./Sheet.css";

const PATIENCE_MS = 10_000;

export interface SheetProps extends Omit<HTMLAttributes<HTMLElement>, "title"> {
  title?: ComponentChildren;
  /** Without it no close button is shown. */
  onClose?: () => void;
  /** What was typed is on its way: a failure would lose it, so the sheet can be left only once that takes long. */
  isSaving?: boolean;
  /** Buttons between the title and the close button */
  actions?: ComponentChildren;
}

/** The paper that lies in a `ModalSheet`: a heading, a close button, and content that scrolls under them. */
export function Sheet({
  title,
  onClose,
  isSaving = false,
  actions,
  children,
  class: className,
  ...attributes
}: SheetProps) {
  const titleId = useId();
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    if (!isSaving) return;
    const timer = setTimeout(() => setSlow(true), PATIENCE_MS);
    return () => {
      clearTimeout(timer);
      setSlow(false);
    };
  }, [isSaving]);
  return (
    <section
      {...attributes}
      class={["sheet", className].filter(Boolean).join(" ")}
      role="dialog"
      aria-labelledby={title ? titleId : undefined}
      tabIndex={-1}
    >
      <header class="sheet-head">
        {title && <h2 id={titleId}>{title}</h2>}
        <span class="sheet-actions">
          {actions}
          {onClose && (!isSaving || isSlow) && (
            <button type="button" class="icon-btn sheet-close" onClick={() => onClose()}>
              <Icon icon="x" size="l" alt={t("Close")} />
            </button>
          )}
        </span>
      </header>
      <div class="sheet-body">{children}</div>
    </section>
  );
}
