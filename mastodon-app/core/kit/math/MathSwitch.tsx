import { useEffect, useState } from "preact/hooks";
import { breakLongRuns, joinRuns } from "../../content/enhance/longRuns.ts";
import { joinMathTextNodes } from "../../content/joinMathTextNodes.ts";
import { t } from "../../i18n/t.ts";
import { Icon } from "../icons/Icon.tsx";
import { showToastNotice } from "../toasts/showToastNotice.ts";
import type { MathBlockProps } from "./MathBlock.tsx";
import "./MathBlock.css";

/** Draws the formulas of a post when asked to. */
export function MathSwitch({ content, contentRef, onRevert }: MathBlockProps) {
  const [isFormatted, setIsFormatted] = useState(false);

  // Another version of the post is drawn plain.
  useEffect(() => setIsFormatted(false), [content]);

  async function format() {
    const renderer = await import("./renderMath.ts").catch((error) => {
      // The next press tries again.
      console.error("Math:", error);
    });
    const element = contentRef.current;
    if (!renderer || !element) return;
    joinRuns(element);
    joinMathTextNodes(element);
    renderer.renderMath(element);
    breakLongRuns(element);
    if (element.querySelector("math")) {
      setIsFormatted(true);
      return;
    }
    showToastNotice(t("Unable to format math"));
    onRevert();
  }

  function handleClick(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    if (isFormatted) {
      setIsFormatted(false);
      onRevert();
    } else format();
  }

  return (
    <div class="math-block">
      <Icon icon="formula" size="s" /> <span>{t("Math expressions found.")}</span>{" "}
      <button type="button" class="btn light small" onClick={handleClick}>
        {isFormatted ? t("Show markup") : t("Format math")}
      </button>
    </div>
  );
}
