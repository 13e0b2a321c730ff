import { memoize } from "../util/memoize.ts";
import type { EmojiPicture } from "./customEmoji.ts";
import { enhanceNodes } from "./enhance/enhanceNodes.ts";
import { limitMarkup } from "./limitMarkup.ts";
import { parseSafely } from "./sanitizeHTML.ts";

export interface EnhanceOptions {
  /** The custom emoji of the post or account */
  emojis?: readonly EmojiPicture[];
  /** Gives nodes in place of HTML. */
  returnDOM?: boolean;
  /** Gets the nodes once the caller has its answer. */
  postEnhanceDOM?: (container: DocumentFragment) => void;
}

const createNodes = memoize((given: string, emojis: readonly EmojiPicture[]) => {
  const html = limitMarkup(given);
  return enhanceNodes(parseSafely(html), html, emojis);
});

const enhanceText = memoize((html: string, emojis: readonly EmojiPicture[]): string => {
  const container = document.implementation.createHTMLDocument("").body;
  container.append(createNodes(html, emojis).cloneNode(true));
  return container.innerHTML;
});

/**
 * Server HTML as it is shown: cleaned, its links leading outside, people and hashtags marked for `handleContentLinks`, custom
 * emoji as pictures, code as code.
 */
export function enhanceContent(html: string, options: EnhanceOptions & { returnDOM: true }): DocumentFragment;
export function enhanceContent(html: string, options?: EnhanceOptions & { returnDOM?: false }): string;
export function enhanceContent(html: string, options: EnhanceOptions = {}): DocumentFragment | string {
  const { emojis = [], returnDOM = false, postEnhanceDOM } = options;
  if (!returnDOM && !postEnhanceDOM) return html && enhanceText(html, emojis);
  // Everybody gets nodes of their own: putting them into the page takes them out of the fragment.
  const nodes = document.importNode(createNodes(html, emojis), true);
  if (postEnhanceDOM) queueMicrotask(() => postEnhanceDOM(nodes));
  return returnDOM ? nodes : enhanceText(html, emojis);
}
