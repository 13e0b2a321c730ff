/** How many hashtags a paragraph is made of; nothing when there is anything else in it. */
function countHashtags(paragraph: Element): number | undefined {
  let count = 0;
  for (const child of paragraph.childNodes) {
    const text = child.textContent?.trim() ?? "";
    if (child instanceof HTMLAnchorElement && /^[#＃]/.test(text)) count++;
    else if (!(child instanceof HTMLBRElement) && !(child instanceof Text && text === "")) return undefined;
  }
  return count;
}

/** Marks paragraphs that are there to be found, not to be read. */
export function markHashtagStuffing(root: DocumentFragment): void {
  let isPreviousMarked = false;
  for (const paragraph of root.querySelectorAll("p")) {
    const count = countHashtags(paragraph) ?? 0;
    isPreviousMarked = count > 3 || (count > 1 && isPreviousMarked);
    if (!isPreviousMarked) continue;
    paragraph.classList.add("hashtag-stuffing");
    paragraph.title = paragraph.textContent ?? "";
  }
}
