import { html, type SVGTemplateResult, svg, type TemplateResult } from "lit-html";
import { classnames } from "../utils.ts";

export interface FilledOption {
  filled?: boolean;
}

/** A drawing of 24 by 24 that takes the colour of the text around it; the caller's style sets its size. */
function drawing(shapes: SVGTemplateResult, strokeWidth: number, className: string): TemplateResult {
  return className
    ? html`<svg class=${className} xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24" fill="none" stroke-width=${strokeWidth} stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shapes}</svg>`
    : html`<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24" fill="none" stroke-width=${strokeWidth} stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shapes}</svg>`;
}

/** One icon inside its wrapper, which carries the classes by which style sheets find it. */
export function icon(
  name: string,
  shapes: SVGTemplateResult,
  { filled = false, strokeWidth = 2 }: FilledOption & { strokeWidth?: number } = {},
): TemplateResult {
  return html`<div class=${classnames("icon", `${name}-icon`, { filled })}>${drawing(shapes, strokeWidth, "")}</div>`;
}

/** An icon without a wrapper: the drawing itself carries the classes, or none. */
export function bareIcon(name: string | null, shapes: SVGTemplateResult, strokeWidth = 2): TemplateResult {
  return drawing(shapes, strokeWidth, name === null ? "" : `icon ${name}-icon`);
}

export const line = (path: string): SVGTemplateResult => svg`<path d=${path} stroke="currentColor"></path>`;
export const solid = (path: string): SVGTemplateResult =>
  svg`<path d=${path} fill="currentColor" fill-rule="evenodd"></path>`;
/** The outline and its inside, for the filled form of an icon that has one outline for both. */
export const shape = (path: string, filled: boolean): SVGTemplateResult =>
  svg`<path d=${path} stroke="currentColor" fill=${filled ? "currentColor" : "none"}></path>`;
export const dot = (x: number, y: number, radius: number): SVGTemplateResult =>
  svg`<circle cx=${x} cy=${y} r=${radius} fill="currentColor"></circle>`;
