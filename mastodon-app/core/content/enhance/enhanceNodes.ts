import type { EmojiPicture } from "../customEmoji.ts";
import { emojifyNodes } from "../emojifyText.ts";
import { countSigns } from "../limitMarkup.ts";
import { formatCodeBlocks, formatInlineCode } from "./code.ts";
import { markHashtagStuffing } from "./hashtagStuffing.ts";
import { openOutside, shortenAddress } from "./links.ts";
import { breakLongRuns, cutTurningText, LONGEST_RUN, settleDirections } from "./longRuns.ts";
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

const MOST_SIGNS = 5000;

/** Whether a sign is there to be read: each can become elements, and the page would stand still over a text full of them. */
const uses = (html: string, sign: string) =>
  html.includes(sign) && countSigns(html, sign, MOST_SIGNS) <= MOST_SIGNS;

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
  if (emojis.length > 0 && uses(html, ":")) emojifyNodes(root, emojis);
  if (html.includes("```")) formatCodeBlocks(root);
  if (uses(html, "`")) formatInlineCode(root);
  if (NAMES_TWITTER.test(html) && uses(html, "@")) linkTwitterMentions(root);
  if (/[#＃]/.test(html)) markHashtagStuffing(root);
  if (/<img/i.test(html)) for (const image of root.querySelectorAll("img")) noteAspectRatio(image);
  if (html.length > LONGEST_RUN) {
    cutTurningText(root);
    breakLongRuns(root);
    settleDirections(root);
  }
  wrapLooseText(root);
  return root;
}
