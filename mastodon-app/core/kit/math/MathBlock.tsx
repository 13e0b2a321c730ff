import type { RefObject } from "preact";
import { lazyPart } from "../lazyPart.tsx";

const SIGNS = [
  ["\\[", "\\]"],
  ["\\(", "\\)"],
] as const;

/** Without a pattern: that would look for the end behind each sign anew, and a post can have thousands. */
const hasFormula = (content: string) =>
  SIGNS.some(([opening, end]) => {
    const start = content.indexOf(opening);
    return start >= 0 && content.includes(end, start + opening.length);
  });

export interface MathBlockProps {
  /** The post as HTML */
  content: string;
  /** The element that shows it */
  contentRef: RefObject<HTMLElement>;
  /** Draws that element afresh. */
  onRevert: () => void;
}

const MathSwitch = lazyPart(async () => (await import("./MathSwitch.tsx")).MathSwitch);

/** Offers to draw the formulas of a post, if it has any. */
export const MathBlock = (props: MathBlockProps) =>
  hasFormula(props.content) ? <MathSwitch {...props} /> : null;
