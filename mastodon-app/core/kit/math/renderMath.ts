import temml from "temml";
import "temml/dist/Temml-Local.css";
import { listTextNodes, replaceInText } from "../../content/enhance/textNodes.ts";

const FORMULA = /(\\\[[\s\S]+?\\\]|\\\([\s\S]+?\\\))/g;

/** The formulas come from strangers: no links, pictures or HTML in them, nor any that grow without end. */
const LIMITS = { trust: false, throwOnError: true, maxExpand: 200 } as const;

function createFormula(source: string): Element | undefined {
  const displayMode = source.startsWith("\\[");
  const formula = document.createElement("span");
  formula.className = displayMode ? "math-formula math-display" : "math-formula";
  try {
    formula.innerHTML = temml.renderToString(source.slice(2, -2), { ...LIMITS, displayMode, annotate: true });
    return formula;
  } catch {
    // What isn't understood stays as it was written.
    return undefined;
  }
}

/** Puts formulas in place of their LaTeX source between \( \) and \[ \]. */
export function renderMath(element: Element): void {
  for (const node of listTextNodes(element)) replaceInText(node, FORMULA, createFormula);
}
