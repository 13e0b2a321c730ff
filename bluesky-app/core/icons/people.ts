/*
 * Draws people, a robot's head and two badges as lit SVG templates. The single figures take a
 * filled form, which here means the same outlines with currentColor in place of none; the others
 * have one form. Most go through icon with a name, the robot and the badges through bareIcon with
 * null. Nothing is kept between calls but constant drawings.
 */
import { svg, type TemplateResult } from "lit-html";
import { bareIcon, dot, type FilledOption, icon, line, solid } from "./frame.ts";

const SHOULDERS = "M4.7 20c.6-3.7 3.5-5.6 7.3-5.600s6.7 1.9 7.3 5.600z";

export const userIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult => {
  const fill = filled ? "currentColor" : "none";
  return icon(
    "user",
    svg`<circle cx="12" cy="8" r="3.8" stroke="currentColor" fill=${fill}></circle><path d=${SHOULDERS} stroke="currentColor" fill=${fill}></path>`,
    { filled },
  );
};

/** The person gives way to the plus: a disc at the lower right is masked out of the figure. */
export const userPlusIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult => {
  // The mask and the url(#…) that refers to it must carry the same id, or the figure loses its
  // cutout. Ids count for the whole document, so each form has its own.
  const maskId = filled ? "user-plus-cutout" : "user-plus-cutout-outline";
  const fill = filled ? "currentColor" : "none";
  // White keeps and black hides. The disc and the plus share the centre 18, 17; with radius 5.8
  // against arms of 3.2, a clear rim remains. The plus is drawn outside the masked group, which
  // would otherwise hide it too.
  return icon(
    "user-plus",
    svg`<mask id=${maskId} maskUnits="userSpaceOnUse" x="0" y="0" width="24" height="24"><rect width="24" height="24" fill="white"></rect><circle cx="18" cy="17" r="5.8" fill="black"></circle></mask><g mask=${`url(#${maskId})`}><circle cx="11" cy="8" r="3.8" stroke="currentColor" fill=${fill}></circle><path d="M3.7 20c.6-3.7 3.5-5.6 7.3-5.600s6.7 1.9 7.3 5.600z" stroke="currentColor" fill=${fill}></path></g>${line("M18 13.800v6.400M14.8 17h6.4")}`,
    { filled },
  );
};

export const usersIconTemplate = (): TemplateResult =>
  icon(
    "users",
    svg`<circle cx="9" cy="8.5" r="3.3" stroke="currentColor"></circle>${line("M2.8 19c.5-3.2 3-4.9 6.2-4.900s5.7 1.7 6.2 4.900M15.5 5.400a3.3 3.3 0 0 1 0 6.200M17.3 14.500c2.2.6 3.6 2.1 3.9 4.5")}`,
  );

export const contactsIconTemplate = (): TemplateResult =>
  icon(
    "contacts",
    svg`<rect x="4" y="4" width="16" height="16" rx="3.5" stroke="currentColor"></rect><circle cx="12" cy="10" r="2.3" fill="currentColor"></circle>${solid("M7.8 16.800c.3-2.2 2-3.3 4.2-3.300s3.9 1.1 4.2 3.300z")}`,
  );

/**
 * The antenna's line ends at y 5, inside the dot that reaches down to 5.7, so no gap shows.
 */
export const automatedAccountIconTemplate = (): TemplateResult =>
  bareIcon(
    null,
    svg`<rect x="4.5" y="8.5" width="15" height="11" rx="3" stroke="currentColor"></rect>${line("M12 8.500V5M2.5 13v2.500M21.5 13v2.5")}${dot(12, 4.3, 1.4)}${dot(9, 13.5, 1.3)}${dot(15, 13.5, 1.3)}`,
  );

/**
 * The badges are filled with currentColor, so the check needs a fixed colour to stand out. It must
 * follow the badge in the markup, because later elements are painted on top.
 */
const WHITE_CHECK = svg`<path d="m7.3 12.4 3.2 3.2 6.3-7" stroke="white" stroke-width="2.2"></path>`;

export const verifiedCheckIconTemplate = (): TemplateResult =>
  bareIcon(null, svg`<circle cx="12" cy="12" r="11.5" fill="currentColor"></circle>${WHITE_CHECK}`);

export const verifierCheckIconTemplate = (): TemplateResult =>
  bareIcon(
    null,
    svg`<path d="M12 .8 15 3l3.7-.2 1.2 3.5 3.1 2-1.1 3.6 1.1 3.6-3.1 2-1.2 3.5-3.7-.2-3 2.3-3-2.3-3.7.2-1.2-3.5-3.1-2 1.1-3.600L1 8.300l3.1-2 1.2-3.500L9 3z" fill="currentColor" stroke="currentColor" stroke-width="1"></path>${WHITE_CHECK}`,
  );
