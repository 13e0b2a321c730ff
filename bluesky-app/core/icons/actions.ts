/*
 * Draws the icons for actions such as replying, sharing or editing. Each template passes path data
 * through the helpers of frame.ts and hands the shapes to icon, which wraps the drawing in a div,
 * or to bareIcon, which puts the classes on the drawing itself. The name given there becomes the
 * class "<name>-icon", so changing it detaches the icon from its style rules.
 */
import { svg, type TemplateResult } from "lit-html";
import { bareIcon, dot, type FilledOption, icon, line, shape, solid } from "./frame.ts";

/**
 * Shared by the heart and like icons, so an edit here alters both.
 */
const HEART = "M12 20S4 15.3 4 9.700A4.3 4.3 0 0 1 12 7.700a4.3 4.3 0 0 1 8 2C20 15.3 12 20 12 20z";

export const heartIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon("heart", shape(HEART, filled), { filled });

/** A small heart whose colours come from the style sheet alone. */
export const likeIconTemplate = (): TemplateResult => bareIcon("like", svg`<path d=${HEART}></path>`, 1);

export const replyIconTemplate = (): TemplateResult =>
  bareIcon("reply", line("M20 11.800a7.8 7.8 0 0 1-11.4 6.900L4 20l1.3-4.500A7.8 7.8 0 1 1 20 11.800z"));

export const repostIconTemplate = (): TemplateResult =>
  bareIcon(
    "repost",
    line(
      "M7 4 4 7l3 3M4 7h11.500A3.5 3.5 0 0 1 19 10.500V12M17 20l3-3-3-3M20 17H8.500A3.5 3.5 0 0 1 5 13.500V12",
    ),
  );

export const shareIconTemplate = (): TemplateResult =>
  bareIcon("share", line("M14 5.5 20 11l-6 5.500V13c-5 0-8 1.5-10 5 .3-6 4-9 10-9.500z"));

export const sendIconTemplate = (): TemplateResult =>
  icon("send", line("M20.5 3.5 10.5 13.500M20.5 3.5 14 20.500l-3.5-7-7-3.500z"));

/**
 * The options make no difference: the same solid drawing is returned either way, without the
 * "filled" class.
 */
export const editIconTemplate = (_options: FilledOption = {}): TemplateResult =>
  icon(
    "edit",
    solid(
      "M15.2 4.300a2 2 0 0 1 2.8 0l1.7 1.700a2 2 0 0 1 0 2.800L18 10.5 13.5 6zM12.3 7.200l4.5 4.5-8 8a2 2 0 0 1-.9.5l-3.7 1a.7.7 0 0 1-.9-.9l1-3.700a2 2 0 0 1 .5-.9z",
    ),
  );

/**
 * Only the head takes the fill; the needle is an open line and looks the same in both forms.
 */
export const pinIconTemplate = ({ filled = false }: FilledOption = {}): TemplateResult =>
  icon("pin", svg`${shape("M8.5 4h7l-1 6.5 3 3V15h-11v-1.500l3-3z", filled)}${line("M12 15v5.5")}`, {
    filled,
  });

export const trashCanIconTemplate = (): TemplateResult =>
  icon(
    "trash-can",
    line(
      "M4.5 7h15M9.5 7V4.500h5V7M6.5 7l.8 12a1 1 0 0 0 1 1h7.400a1 1 0 0 0 1-1l.8-12M10.3 10.800v5.500M13.7 10.800v5.5",
    ),
  );

export const linkIconTemplate = (): TemplateResult =>
  icon(
    "link",
    line(
      "M10 13.500a4 4 0 0 0 5.7 0l3-3a4 4 0 0 0-5.7-5.700L11.8 6M14 10.500a4 4 0 0 0-5.7 0l-3 3a4 4 0 0 0 5.7 5.700l1.2-1.2",
    ),
  );

export const checkIconTemplate = (): TemplateResult => icon("check", line("m5 12.5 5 5L19.5 7"));
export const circleCheckIconTemplate = (): TemplateResult =>
  icon(
    "circle-check",
    svg`<circle cx="12" cy="12" r="8.5" stroke="currentColor"></circle>${line("m8.3 12.3 2.7 2.7 4.9-5.5")}`,
  );

/**
 * Overrides the default stroke width of 2.
 */
export const cornerDownRightIconTemplate = (): TemplateResult =>
  icon("corner-down-right", line("M5 5v6.500A3.5 3.5 0 0 0 8.5 15H19M14.5 10.5 19 15l-4.5 4.5"), {
    strokeWidth: 2.5,
  });

export const emojiIconTemplate = (): TemplateResult =>
  bareIcon(
    "emoji",
    svg`<circle cx="12" cy="12" r="8.5" stroke="currentColor"></circle>${dot(9, 10, 1.2)}${dot(15, 10, 1.2)}${line("M8.3 14.300a4.3 4.3 0 0 0 7.4 0")}`,
  );
/**
 * Unlike the emoji icon, this one has a wrapper, and its eyes are strokes 0.6 long that the round
 * line caps turn into dots.
 */
export const smileIconTemplate = (): TemplateResult =>
  icon(
    "smile",
    svg`<circle cx="12" cy="12" r="8.5" stroke="currentColor"></circle>${line("M9 9.500v.6M15 9.500v.6M8.3 14.300a4.3 4.3 0 0 0 7.4 0")}`,
  );
