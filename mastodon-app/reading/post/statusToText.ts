import type { mastodon } from "masto";
import { type HtmlToTextOptions, htmlToText } from "../../core/content/htmlToText.ts";

export interface StatusTextOptions {
  /** A translator would translate the names of emoji. */
  maskCustomEmojis?: boolean;
  maskURLs?: boolean;
  /** Leaves out the link that stands for a quote where the quoted post is shown. */
  hideInlineQuote?: boolean;
  htmlTextOpts?: HtmlToTextOptions;
}

type WrittenPost = Pick<mastodon.v1.Status, "content"> &
  Partial<Pick<mastodon.v1.Status, "spoilerText" | "poll" | "emojis">>;

/** A post as plain text: warning, text, choices of its poll. */
export function statusToText(
  { content, spoilerText, poll, emojis = [] }: WrittenPost,
  { maskCustomEmojis, maskURLs, hideInlineQuote, htmlTextOpts }: StatusTextOptions = {},
): string {
  let html = content ?? "";
  if (maskCustomEmojis) {
    for (const { shortcode } of emojis) html = html.replaceAll(`:${shortcode}:`, "⬚");
  }
  const text = htmlToText(html, {
    ...htmlTextOpts,
    preProcess(nodes) {
      if (hideInlineQuote) nodes.querySelector(".quote-inline")?.remove();
      if (!maskURLs) return;
      for (const link of nodes.querySelectorAll("a[href]")) {
        if (/^https?:\/\//i.test(link.textContent?.trim() ?? "")) link.replaceWith("«🔗»");
      }
    },
  });
  const choices = poll && `📊:\n${poll.options.map(({ title }) => `- ${title}`).join("\n")}`;
  const parts = [spoilerText ?? "", text, ...(choices ? [choices] : [])];
  return parts.join("\n\n").trim();
}
