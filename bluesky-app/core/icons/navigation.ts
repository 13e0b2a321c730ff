/*
 * Draws icons as lit SVG templates. Path strings and svg fragments pass through the helpers shape
 * and line, and icon wraps the result under a name; the menu alone goes through bareIcon. The
 * functions keep no state, so they can be called in any order. Where an icon takes filled, the
 * outline is the default, and the flag goes to icon as well as deciding the drawing. Shapes that a
 * plain fill would spoil get a heavier stroke or a drawing of their own instead.
 */
import { svg, type TemplateResult } from "lit-html";
import { bareIcon, type FilledOption, icon, line, shape } from "./frame.ts";

/**
 * The doorway, from x 9.5 to 14.5, is a notch in the outline itself, so it stays open when the
 * house is filled.
 */
const HOUSE = "M4 11 12 4.500l8 6.500v8a1 1 0 0 1-1 1h-4.500v-5.500h-5V20H5a1 1 0 0 1-1-1z";
/**
 * The round part is centred on about 12.5, 11.5. The chat dots and the plus are placed around that
 * point and must move with it.
 */
const BUBBLE = "M20.5 11.500a8 8 0 0 1-11.7 7.100L4 20l1.4-4.600A8 8 0 1 1 20.5 11.500z";
const BELL = "M6 10a6 6 0 1 1 12 0c0 5 2 6.5 2 6.500H4S6 15 6 10z";
/**
 * The cog reaches from y 3.5 to 19.5, so its hub lies at 12, 11.5. As the path closes with z, the
 * solid settings icon can append a second outline to it.
 */
const COG =
  "M10.4 3.500h3.200l.5 2.3 1.7 1 2.3-.7 1.6 2.8-1.7 1.600v2l1.7 1.6-1.6 2.8-2.3-.7-1.7 1-.5 2.300h-3.200l-.5-2.3-1.7-1-2.3.7-1.6-2.800L6 12.500v-2L4.3 8.900l1.6-2.8 2.3.7 1.7-1z";

export const homeIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon("home", shape(HOUSE, filled), { filled });

/**
 * The handle starts at 16, 16, just beyond the rim of the lens, and stays a stroke in both forms.
 */
export const searchIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon(
    "search",
    svg`${shape("M17.5 11a6.5 6.5 0 1 1-13 0 6.5 6.5 0 0 1 13 0z", filled)}${line("m16 16 4.3 4.3")}`,
    {
      filled,
    },
  );

/** A bubble with three dots; in the solid form the style sheet gives the dots the page's colour. */
export const chatIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon(
    "chat",
    filled
      ? svg`${shape(BUBBLE, true)}<circle cx="8.5" cy="11.5" r="1.2"></circle><circle cx="12.5" cy="11.5" r="1.2"></circle><circle cx="16.5" cy="11.5" r="1.2"></circle>`
      : svg`${shape(BUBBLE, false)}<circle cx="8.5" cy="11.5" r="1.2" fill="currentColor"></circle><circle cx="12.5" cy="11.5" r="1.2" fill="currentColor"></circle><circle cx="16.5" cy="11.5" r="1.2" fill="currentColor"></circle>`,
    { filled },
  );

export const messagePlusIconTemplate = (): TemplateResult =>
  icon("message-plus", svg`${shape(BUBBLE, false)}${line("M12.5 8.500v6M9.5 11.500h6")}`);

export const notificationsIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon("notifications", svg`${shape(BELL, filled)}${line("M10 20a2.2 2.2 0 0 0 4 0")}`, { filled });

/**
 * Strokes alone have no area to fill, so the filled form is told apart by its width, 3 instead of
 * 2.
 */
export const hashtagIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon("hashtag", line("M9.5 4 7.5 20M16.5 4l-2 16M4.5 9h15.500M4 15h15.5"), {
    filled,
    strokeWidth: filled ? 3 : 2,
  });

/**
 * Each box is 3 high and starts 1.5 above its line: y 5 belongs to the line at 6.5. The filled
 * form adds a stroke of 1.5, which makes a box 4.5 wide.
 */
export const listIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon(
    "list",
    svg`${line("M10 6.500h10M10 12h10M10 17.500h10")}${[5, 10.5, 16].map((y) =>
      filled
        ? svg`<rect x="3.5" y=${y} width="3" height="3" rx=".6" fill="currentColor" stroke="currentColor" stroke-width="1.5"></rect>`
        : svg`<rect x="3.5" y=${y} width="3" height="3" rx=".6" fill="currentColor"></rect>`,
    )}`,
    { filled },
  );

export const bookmarkIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon("bookmark", shape("M6.5 4h11a.5.5 0 0 1 .5.5V20l-6-4.200L6 20V4.500a.5.5 0 0 1 .5-.5z", filled), {
    filled,
  });

/**
 * In the solid form the hub is a second outline in the same path, and the evenodd rule leaves it
 * as a hole. A circle drawn on top in the same colour would vanish.
 */
export const settingsIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon(
    "settings",
    filled
      ? svg`<path d=${`${COG}M12 9a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5z`} fill="currentColor" fill-rule="evenodd" stroke="currentColor" stroke-width="1"></path>`
      : svg`${line(COG)}<circle cx="12" cy="11.5" r="2.5" stroke="currentColor"></circle>`,
    { filled },
  );

/** Four rounded squares, the upper right one standing on its corner. */
export const widgetsIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult => {
  const fill = filled ? "currentColor" : "none";
  // The turn is about 17, 7, the centre of the square at 14, 4, so it stays in its quarter of the
  // grid.
  return icon(
    "widgets",
    svg`${[
      [4, 4],
      [4, 14],
      [14, 14],
    ].map(
      ([x, y]) =>
        svg`<rect x=${x} y=${y} width="6" height="6" rx="1.3" stroke="currentColor" fill=${fill}></rect>`,
    )}<rect x="14" y="4" width="6" height="6" rx="1.3" transform="rotate(45 17 7)" stroke="currentColor" fill=${fill}></rect>`,
    { filled },
  );
};

/**
 * The solid box is three separate faces; the gap between the two sides, x 11.2 to 12.8, stands in
 * for the drawn edge.
 */
export const boxIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon(
    "box",
    filled
      ? svg`<path d="M12 2.8 3.8 7.2 12 11.600l8.2-4.400zM3 8.800v7.700l8.2 4.500v-7.800zM21 8.800l-8.2 4.400V21L21 16.500z" fill="currentColor"></path>`
      : line("M12 3.5 4 7.800v8.400l8 4.3 8-4.300V7.800zM4.2 7.9 12 12l7.8-4.100M12 12v8.3"),
    { filled },
  );

export const menuIconTemplate = (): TemplateResult =>
  bareIcon(null, svg`<g role="img" stroke="currentColor"><path d="M4 7h16M4 12h16M4 17h16"></path></g>`);

export const moreMenuIconTemplate = (): TemplateResult =>
  icon(
    "more-menu",
    svg`<circle cx="5.5" cy="12" r="1.6" fill="currentColor"></circle><circle cx="12" cy="12" r="1.6" fill="currentColor"></circle><circle cx="18.5" cy="12" r="1.6" fill="currentColor"></circle>`,
  );

/**
 * The head's tip is at 4, 12; the shaft ends half a unit before it.
 */
export const arrowLeftIconTemplate = (): TemplateResult =>
  icon("arrow-left", line("M20 12H4.500M11 5l-7 7 7 7"));
export const chevronLeftIconTemplate = (): TemplateResult => icon("chevron-left", line("m15 5-7 7 7 7"));
export const chevronRightIconTemplate = (): TemplateResult => icon("chevron-right", line("m9 5 7 7-7 7"));
export const chevronUpIconTemplate = (): TemplateResult => icon("chevron-up", line("m5 15 7-7 7 7"));
export const closeIconTemplate = (): TemplateResult => icon("close", line("m6 6 12 12M18 6 6 18"));
export const plusIconTemplate = (): TemplateResult => icon("plus", line("M12 5v14M5 12h14"));
export const reloadIconTemplate = (): TemplateResult =>
  icon("reload", line("M19.5 12A7.5 7.5 0 1 1 17 6.400L19.5 9M19.5 4v5h-5"));
