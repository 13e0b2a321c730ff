import { html, type TemplateResult } from "lit-html";
import { classnames } from "../../core/utils.ts";

/** Puts an account on a list, or takes it off again. */
export function membershipButtonTemplate({
  isMember,
  isPending,
  subject,
  onToggle,
}: {
  isMember: boolean;
  isPending: boolean;
  /** The name of what the row stands for: a list or an account. */
  subject: string;
  onToggle: () => unknown;
}): TemplateResult {
  const label = isMember ? "Remove" : "Add";
  // While it waits it keeps the focus, which a disabled button would lose.
  return html`<button
    type="button"
    class=${classnames("rounded-button small-button membership-button", {
      "primary-button": !isMember,
      "is-pending": isPending,
    })}
    aria-label=${`${label} ${subject}`}
    aria-busy=${String(isPending)}
    aria-disabled=${String(isPending)}
    @click=${onToggle}
  >
    ${isPending ? html`<span class="spinner"></span>` : label}
  </button>`;
}
