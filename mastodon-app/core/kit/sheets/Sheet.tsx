import type { ComponentChildren, HTMLAttributes } from "preact";
import { useId } from "preact/hooks";
import { t } from "../../i18n/t.ts";
import { Icon } from "../icons/Icon.tsx";
import "./Sheet.css";

export interface SheetProps extends Omit<HTMLAttributes<HTMLElement>, "title"> {
  title?: ComponentChildren;
  /** Without it no close button is shown. */
  onClose?: () => void;
  /** Buttons between the title and the close button */
  actions?: ComponentChildren;
}

/** The paper that lies in a `ModalSheet`: a heading, a close button, and content that scrolls under them. */
export function Sheet({ title, onClose, actions, children, class: className, ...attributes }: SheetProps) {
  const titleId = useId();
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
          {onClose && (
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
