/*
 * Draws signs and objects, each in one form without options, as lit SVG templates. Strokes go
 * through line, filled areas through solid or dot, and icon wraps the drawing under its name. Four
 * signs are built on the same ring, so a change to it shows in all of them.
 */
import { svg, type TemplateResult } from "lit-html";
import { dot, icon, line, solid } from "./frame.ts";

/**
 * The ring spans 3.5 to 20.5 on both axes. The globe's lines end exactly there, and the bar of the
 * restricted sign, from 6, 6 to 18, 18, ends on the ring as well; another radius would part them.
 */
const RING = svg`<circle cx="12" cy="12" r="8.5" stroke="currentColor"></circle>`;
const EYE = "M2.8 12S6 5.5 12 5.5 21.2 12 21.2 12 18 18.5 12 18.5 2.8 12 2.8 12z";

export const alertIconTemplate = (): TemplateResult =>
  icon("alert", svg`${RING}${line("M12 7.800v4.9")}${dot(12, 16, 1.2)}`);
export const infoIconTemplate = (): TemplateResult =>
  icon("info", svg`${RING}${line("M12 11.300v5")}${dot(12, 8, 1.2)}`);
export const restrictedIconTemplate = (): TemplateResult =>
  icon("restricted", svg`${RING}${line("m6 6 12 12")}`);
export const globeIconTemplate = (): TemplateResult =>
  icon("globe", svg`${RING}${line("M3.5 12h17M12 3.500c5 5.5 5 11.5 0 17M12 3.500c-5 5.5-5 11.5 0 17")}`);
export const eyeIconTemplate = (): TemplateResult =>
  icon("eye", svg`${line(EYE)}<circle cx="12" cy="12" r="2.8" stroke="currentColor"></circle>`);
/**
 * The outline is left open at the upper left and lower right, where the slash crosses it, so EYE
 * can't be reused. Of the pupil only the half below the slash remains.
 */
export const eyeSlashIconTemplate = (): TemplateResult =>
  icon(
    "eye-slash",
    line(
      "M9.8 5.800c.7-.2 1.4-.3 2.2-.3 6 0 9.2 6.5 9.2 6.500a16 16 0 0 1-2.6 3.500M6.3 7.300A15 15 0 0 0 2.8 12S6 18.5 12 18.500c1.7 0 3.2-.5 4.5-1.200M10 10a2.8 2.8 0 0 0 4 4M4 4l16 16",
    ),
  );
/**
 * The shackle's feet end at y 10.5, the top edge of the body.
 */
export const lockIconTemplate = (): TemplateResult =>
  icon(
    "lock",
    svg`<rect x="5" y="10.5" width="14" height="9.5" rx="2" stroke="currentColor"></rect>${line("M8 10.500V8a4 4 0 0 1 8 0v2.500M12 14.300v2")}`,
  );
export const codeIconTemplate = (): TemplateResult =>
  icon("code", line("m8 6.5-5.5 5.500L8 17.500M16 6.500l5.5 5.5-5.5 5.5"));
/**
 * The rises and falls add up to nothing, -7 + 13 - 6, so the line ends at the height where it
 * began.
 */
export const trendingIconTemplate = (): TemplateResult =>
  icon("trending", line("M3 12.500h4l2.5-7 5 13 2.5-6h4"));
/**
 * An open hand: four fingers, each 3 units wide, stand side by side and share their edges at x
 * 10.5, 13.5 and 16.5.
 */
export const mutedWordIconTemplate = (): TemplateResult =>
  icon(
    "muted-word",
    line(
      "M7.5 12.500V6.800a1.5 1.5 0 0 1 3 0V11M10.5 11V4.800a1.5 1.5 0 0 1 3 0V11M13.5 11V6.300a1.5 1.5 0 0 1 3 0v5.200M16.5 11.500V9.300a1.5 1.5 0 0 1 3 0v5.200c0 3.6-2.5 6-6 6-3 0-4.5-1.3-5.8-3.500L4.6 12.900a1.5 1.5 0 0 1 2.5-1.700l.9 1.3",
    ),
  );
export const inboxIconTemplate = (): TemplateResult =>
  icon(
    "inbox",
    line(
      "M4 13.5 6.5 5h11L20 13.500V18a1.5 1.5 0 0 1-1.5 1.500h-13A1.5 1.5 0 0 1 4 18zM4 13.500h4.500l1.3 2.500h4.400l1.3-2.500H20",
    ),
  );
export const imageIconTemplate = (): TemplateResult =>
  icon(
    "image",
    svg`<rect x="3.5" y="4.5" width="17" height="15" rx="2.5" stroke="currentColor"></rect><circle cx="8.5" cy="9.5" r="1.6" fill="currentColor"></circle>${line("m4 17 5-4.5 3.5 3 3-2.5 4.5 4")}`,
  );
/**
 * Body, gap and lens are one path. The gap's circle runs against the direction of the other two,
 * so the default nonzero rule leaves it empty and fills the lens again. Reversing one of these
 * arcs would change what is filled.
 */
export const cameraIconTemplate = (): TemplateResult =>
  icon(
    "camera",
    solid(
      "M8.7 5.400A2 2 0 0 1 10.4 4.500h3.200a2 2 0 0 1 1.7.9l.8 1.300h2.400a2.5 2.5 0 0 1 2.5 2.500V17a2.5 2.5 0 0 1-2.5 2.500h-13A2.5 2.5 0 0 1 3 17V9.200a2.5 2.5 0 0 1 2.5-2.500h2.400zM12 9.200a3.8 3.8 0 1 0 0 7.6 3.8 3.8 0 0 0 0-7.600zM12 11a2 2 0 1 1 0 4 2 2 0 0 1 0-4z",
    ),
  );
export const playIconTemplate = (): TemplateResult =>
  icon("play", solid("M7 4.800a1 1 0 0 1 1.5-.9l11.3 7.200a1 1 0 0 1 0 1.800L8.5 20.100a1 1 0 0 1-1.5-.9z"));
/**
 * The second arrow is the first turned half round about 12, 12.
 */
export const cropIndicatorIconTemplate = (): TemplateResult =>
  icon("crop-indicator", line("M14 4.500h5.500V10M19.5 4.5 13.5 10.500M10 19.500H4.500V14M4.5 19.500l6-6"));
