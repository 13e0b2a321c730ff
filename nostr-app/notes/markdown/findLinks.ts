interface LinkFind {
  /** Where "[" or "![" stands, and where the text goes on after ")". */
  start: number;
  end: number;
  label: string;
}

/**
 * Finds "[label](target)", or with "![" pictures. It looks for the middle first and for a label only there: from each
 * "[" a pattern would search to the end of the text, and a text of brackets would hang the page.
 */
export function* findLinks(text: string, opening: "[" | "![", minLength = 0): Generator<LinkFind> {
  let labelFrom = 0;
  let targetEnd = -1;
  for (;;) {
    const labelEnd = text.indexOf("](", labelFrom);
    if (labelEnd < 0) return;
    // One bracket may close many that are none of a link's: it is looked for once.
    if (targetEnd < labelEnd + 2) targetEnd = text.indexOf(")", labelEnd + 2);
    if (targetEnd < 0) return;
    // A label holds no "]".
    const part = text.slice(labelFrom, labelEnd);
    const partStart = part.lastIndexOf("]") + 1;
    const start = part.indexOf(opening, partStart);
    const label = part.slice(start + opening.length);
    if (start >= 0 && label.length >= minLength && targetEnd - labelEnd - 2 >= minLength) {
      yield { start: labelFrom + start, end: targetEnd + 1, label };
      labelFrom = targetEnd + 1;
    } else labelFrom = labelEnd + 2;
  }
}
