import type { mastodon } from "masto";
import { type HtmlToTextOptions, htmlToText } from "../../core/content/htmlToText.ts";

export interface StatusTextOptions {
  /** A translator would translate the names of emoji. */
  maskCustomEmojis?: boolean;
  maskURLs?: boolean;
  /** Leaves out the link that stands for a quote where the quoted post is shown. */
  hideInlineQuote?: boolean;
  /**
   * The server that the post was read from. Names then say whose they are: without its server one is somebody else's
   * elsewhere.
   */
  instance?: string;
  htmlTextOpts?: HtmlToTextOptions;
}

type WrittenPost = Pick<mastodon.v1.Status, "content"> &
  Partial<Pick<mastodon.v1.Status, "spoilerText" | "poll" | "emojis" | "mentions">>;

/** A post as plain text: warning, text, choices of its poll. */
export function statusToText(
  { content, spoilerText, poll, emojis = [], mentions }: WrittenPost,
  { maskCustomEmojis, maskURLs, hideInlineQuote, instance, htmlTextOpts }: StatusTextOptions = {},
): string {
  let html = content ?? "";
  if (maskCustomEmojis) {
    for (const { shortcode } of emojis) html = html.replaceAll(`:${shortcode}:`, "⬚");
  }
  const text = htmlToText(html, {
    ...htmlTextOpts,
    preProcess(nodes) {
      if (hideInlineQuote) nodes.querySelector(".quote-inline")?.remove();
      for (const link of nodes.querySelectorAll("a[href]")) {
        const mentioned = mentions?.find(({ url }) => url === link.getAttribute("href"));
        const name = link.textContent?.trim().replace(/^[@＠]/, "");
        if (instance && mentioned && name === mentioned.username) {
          link.append(`@${mentioned.acct.split("@")[1] ?? instance}`);
        }
        if (maskURLs && /^https?:\/\//i.test(link.textContent?.trim() ?? "")) link.replaceWith("«🔗»");
      }
    },
  });
  const choices = poll && `📊:\n${poll.options.map(({ title }) => `- ${title}`).join("\n")}`;
  const parts = [spoilerText ?? "", text, ...(choices ? [choices] : [])];
  return parts.join("\n\n").trim();
}
