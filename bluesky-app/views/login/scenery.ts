import { html, type TemplateResult } from "lit-html";

/** Hills under a low sun, in shades of the accent colour. */
export const sceneryTemplate = (): TemplateResult => html`<svg
  class="login-scenery"
  viewBox="0 0 600 300"
  preserveAspectRatio="xMidYMax slice"
  aria-hidden="true"
>
  <circle cx="352" cy="112" r="36" />
  <path d="M0 150C80 118 150 96 240 128s150 62 220 40 100-44 140-36v168H0z" />
  <path d="M0 206c70-30 150-40 230-12s130 42 210 14 120-30 160-22v114H0z" />
  <path d="M0 238c90 22 170 30 260 8s180-42 340 4v50H0z" />
</svg>`;
