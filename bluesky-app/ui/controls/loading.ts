import { html, type TemplateResult } from "lit-html";

/** Stands where something is on its way. */
export const loadingTemplate = (label = "Loading"): TemplateResult =>
  html`<div class="loading"><span class="spinner" role="status" aria-label=${label}></span></div>`;
