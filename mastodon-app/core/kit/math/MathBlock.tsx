import type { RefObject } from "preact";
import { lazyPart } from "../lazyPart.tsx";

const FORMULA = /\\\[[\s\S]*?\\\]|\\\([\s\S]*?\\\)/;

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
  FORMULA.test(props.content) ? <MathSwitch {...props} /> : null;
