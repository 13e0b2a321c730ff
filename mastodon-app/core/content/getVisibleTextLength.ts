import { parseInert } from "../util/parseInert.ts";

/** How much text a reader of this HTML sees, in UTF-16 units: shortened links count as they are shown. */
export function getVisibleTextLength(html: string | null | undefined): number {
  if (!html) return 0;
  const nodes = parseInert(html);
  for (const element of nodes.querySelectorAll(".invisible")) element.remove();
  return nodes.textContent?.length ?? 0;
}
