/*
 * Draws the bar at the top of a screen from one options object: a menu or back button, the avatar
 * and title, an optional spinner and right item, and an optional row below. Parts given as
 * functions are called during drawing, and those left out take no place. Presses go to the
 * caller's callbacks, except that the back button falls back on the router.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "./container-link.ts";
import { arrowLeftIconTemplate, menuIconTemplate } from "../../core/icons.ts";
import { classnames } from "../../core/utils.ts";

export interface HeaderOptions {
  title?: string | null | undefined;
  subtitle?: string | null | undefined;
  /** Makes the avatar and the title one link. */
  titleHref?: string | null | undefined;
  avatarTemplate?: (() => unknown) | null | undefined;
  titleRightItemTemplate?: (() => unknown) | null | undefined;
  showLoadingSpinner?: boolean | undefined;
  /**
   * "menu" gives the menu button; any other value, or none, gives the back button.
   */
  leftButton?: string | undefined;
  /** Where the back button leads on a page that was opened directly. */
  backButtonFallbackRoute?: string | null | undefined;
  /**
   * Takes the place of the router's step back; the fallback route is then not used.
   */
  onClickBackButton?: ((event: Event) => unknown) | null | undefined;
  onClickMenuButton?: ((event: Event) => unknown) | null | undefined;
  rightItemTemplate?: (() => unknown) | null | undefined;
  bottomItemTemplate?: (() => unknown) | null | undefined;
}

function leftButtonTemplate(options: HeaderOptions): TemplateResult {
  const { leftButton, backButtonFallbackRoute: fallbackRoute = null } = options;
  if (leftButton === "menu") {
    return html`<button
      type="button"
      class="icon-button header-menu-button"
      aria-label="Menu"
      aria-haspopup="dialog"
      @click=${(event: Event) => options.onClickMenuButton?.(event)}
    >${menuIconTemplate()}</button>`;
  }
  // The callback is looked up on the press. Without one the router goes back and gets the fallback
  // route, or null.
  const goBack = (event: Event) =>
    options.onClickBackButton ? options.onClickBackButton(event) : window.router.back({ fallbackRoute });
  return html`<button type="button" class="icon-button header-back-button" aria-label="Back" @click=${goBack}>
    ${arrowLeftIconTemplate()}
  </button>`;
}

function titleTemplate(options: HeaderOptions): unknown {
  const { title, subtitle, titleHref, avatarTemplate, titleRightItemTemplate } = options;
  // An avatar alone is enough for this part. A subtitle or an item beside the title is drawn only
  // together with a title.
  if (!title && !avatarTemplate) return nothing;
  const content = html`${avatarTemplate ? html`<div class="header-avatar">${avatarTemplate()}</div>` : nothing}
  ${
    title
      ? html`<div class="header-titles">
          <h1 class="header-title"
            ><span class="header-title-text" dir="auto">${title}</span>${titleRightItemTemplate?.() ?? nothing}</h1
          >
          ${subtitle ? html`<div class="header-subtitle" dir="auto">${subtitle}</div>` : nothing}
        </div>`
      : nothing
  }`;
  // The link is a container-link because its content comes from the caller and may hold controls,
  // which keep their own clicks there. An empty titleHref gives a plain block.
  return titleHref
    ? html`<container-link class="header-identity" href=${titleHref}>${content}</container-link>`
    : html`<div class="header-identity">${content}</div>`;
}

/** The bar at the top of a screen. */
export function headerTemplate(options: HeaderOptions = {}): TemplateResult {
  const { showLoadingSpinner = false, rightItemTemplate, bottomItemTemplate } = options;
  // The spacer is needed for the spinner as well as for the right item, as either one stands at
  // the far side.
  const hasRightSide = showLoadingSpinner || Boolean(rightItemTemplate);
  // Tabs that need no title take its place.
  const isOneRow = Boolean(bottomItemTemplate) && !options.title && !options.avatarTemplate;
  // With tabs below and neither title nor avatar the class one-row is set; adding a title of
  // "Home" removes it.
  return html`<header class=${classnames("header", { "one-row": isOneRow })}>
    <div class=${classnames("header-row", { "has-bottom-row": bottomItemTemplate })}>
      ${leftButtonTemplate(options)} ${titleTemplate(options)}
      ${hasRightSide ? html`<div class="header-spacer"></div>` : nothing}
      ${
        showLoadingSpinner
          ? html`<div class="spinner header-spinner" role="status" aria-label="Loading"></div>`
          : nothing
      }
      ${rightItemTemplate?.() ?? nothing}
    </div>
    ${bottomItemTemplate ? html`<div class="header-bottom-row">${bottomItemTemplate()}</div>` : nothing}
  </header>`;
}
