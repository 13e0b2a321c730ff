import type { mastodon } from "masto";
import { htmlToText } from "./htmlToText.ts";

const MEDIA_MARKS = new Map([
  ["image", "🖼️"],
  ["gifv", "🎞️"],
  ["video", "📹"],
  ["audio", "🎵"],
]);

/** A post in a few words, for menus, tooltips and titles. */
export function statusPeek(post: mastodon.v1.Status): string {
  const { spoilerText, content, poll, mediaAttachments, quote } = post;
  const quoted = quote && "quotedStatus" in quote && quote.quotedStatus?.id ? quote.quotedStatus : undefined;
  const dropInlineQuote = (parsed: DocumentFragment) => parsed.querySelector(".quote-inline")?.remove();
  const text = spoilerText?.trim() || htmlToText(content, { preProcess: quoted && dropInlineQuote });
  const mark = poll?.multiple ? "▪️" : "•";
  const options = poll?.options?.map(({ title }) => `\n${mark} ${title}`) ?? [];
  const media = mediaAttachments?.map(({ type }) => MEDIA_MARKS.get(type) ?? "") ?? [];
  return [
    text,
    options.length > 0 ? `\n\n📊:${options.join("")}` : "",
    media.length > 0 ? ` ${media.join("")}` : "",
    quoted ? `\n\n❝\n${statusPeek(quoted)}\n❞` : "",
  ].join("");
}
