import type { EmojiPicture } from "../customEmoji.ts";
import { emojifyNodes } from "../emojifyText.ts";
import { formatCodeBlocks, formatInlineCode } from "./code.ts";
import { markHashtagStuffing } from "./hashtagStuffing.ts";
import { openOutside, shortenAddress } from "./links.ts";
import { MentionMarker } from "./mentions.ts";
import { linkTwitterMentions, NAMES_TWITTER } from "./twitterMentions.ts";

function noteAspectRatio(image: HTMLImageElement): void {
  const width = Number(image.getAttribute("width")) || image.naturalWidth;
  const height = Number(image.getAttribute("height")) || image.naturalHeight;
  if (width && height) image.style.setProperty("--original-aspect-ratio", `${width}/${height}`);
}

function wrapLooseText(root: DocumentFragment): void {
  for (const node of [...root.childNodes]) {
    if (!(node instanceof Text) || node.data.trim() === "") continue;
    const span = root.ownerDocument.createElement("span");
    node.replaceWith(span);
    span.append(node);
  }
}

/**
 * Changes clean nodes into what is shown. The steps build on each other, in this order; a cheap look at the text that the
 * nodes were made of decides which can change anything.
 */
export function enhanceNodes(
  root: DocumentFragment,
  html: string,
  emojis: readonly EmojiPicture[],
): DocumentFragment {
  if (/<a/i.test(html)) {
    const links = root.querySelectorAll("a");
    const mentions = new MentionMarker();
    for (const link of links) {
      openOutside(link);
      shortenAddress(link);
      mentions.mark(link);
    }
  }
  if (html.includes(":") && emojis.length > 0) emojifyNodes(root, emojis);
  if (html.includes("```")) formatCodeBlocks(root);
  if (html.includes("`")) formatInlineCode(root);
  if (NAMES_TWITTER.test(html)) linkTwitterMentions(root);
  if (/[#＃]/.test(html)) markHashtagStuffing(root);
  if (/<img/i.test(html)) for (const image of root.querySelectorAll("img")) noteAspectRatio(image);
  wrapLooseText(root);
  return root;
}
