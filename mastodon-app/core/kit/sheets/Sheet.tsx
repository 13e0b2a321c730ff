import type { ComponentChildren, HTMLAttributes } from "preact";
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
  return (
    <section {...attributes} class={["sheet", className].filter(Boolean).join(" ")} tabIndex={-1}>
      <header class="sheet-head">
        {title && <h2>{title}</h2>}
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
