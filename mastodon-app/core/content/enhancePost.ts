import { afterFirstPosts } from "../util/firstPosts.ts";
import { copyPlainMarkup } from "./copyPlainMarkup.ts";
import type { EmojiPicture } from "./customEmoji.ts";
import { enhanceNodes } from "./enhance/enhanceNodes.ts";
import { limitMarkup } from "./limitMarkup.ts";

type Enhance = typeof import("./enhanceContent.ts").enhanceContent;

let enhanceAny: Enhance | undefined;

async function loadSanitiser(): Promise<Enhance> {
  enhanceAny ??= (await import("./enhanceContent.ts")).enhanceContent;
  return enhanceAny;
}

void afterFirstPosts()
  .then(loadSanitiser)
  .catch(() => {});

/**
 * `enhanceContent` for posts, which are nearly all plain: these are ready at once. The first one that isn't has to wait
 * for the sanitiser.
 */
export function enhancePost(
  given: string,
  emojis: readonly EmojiPicture[] = [],
): DocumentFragment | Promise<DocumentFragment> {
  const html = limitMarkup(given);
  const plain = copyPlainMarkup(html);
  if (plain) return document.importNode(enhanceNodes(plain, html, emojis), true);
  const options = { emojis, returnDOM: true } as const;
  return enhanceAny?.(html, options) ?? loadSanitiser().then((enhance) => enhance(html, options));
}
