import { html, type TemplateResult } from "lit-html";

/** The client's sign and name, as a link home. */
export function brandTemplate({
  onClick,
}: {
  onClick?: (event: MouseEvent) => unknown;
} = {}): TemplateResult {
  return html`<h1 class="brand">
    <a href="/" @click=${(event: MouseEvent) => onClick?.(event)}
      ><svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="M4 6h16M12 6v13M7 11c2 0 3.5-2 5-5 1.5 3 3 5 5 5"></path></svg
      ><span>TAVREL</span></a
    >
  </h1>`;
}
