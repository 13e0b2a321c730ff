import type { mastodon } from "masto";
import { getBarredState } from "../state/barredPeople.ts";
import { htmlToText } from "./htmlToText.ts";

const MEDIA_MARKS = new Map([
  ["image", "🖼️"],
  ["gifv", "🎞️"],
  ["video", "📹"],
  ["audio", "🎵"],
]);

/** What a post quotes, unless a quote card would show a notice in its place or above it: previews have no room for one. */
export function getPlainQuote({ quote }: mastodon.v1.Status): mastodon.v1.Status | undefined {
  const quoted = quote && "quotedStatus" in quote ? quote.quotedStatus : undefined;
  if (!quoted?.id || quoted.filtered?.length || getBarredState(quoted.account)) return undefined;
  const { state = "accepted" } = quote as { state?: string };
  return state === "accepted" ? quoted : undefined;
}

/** In the post's HTML. A few words are asked for, and a post can be as long as a book. */
const LONGEST = 10_000;

/** A post in a few words, for menus, tooltips and titles. */
export function statusPeek(post: mastodon.v1.Status): string {
  const { spoilerText, content, poll, mediaAttachments } = post;
  const quoted = getPlainQuote(post);
  const dropInlineQuote = (parsed: DocumentFragment) => parsed.querySelector(".quote-inline")?.remove();
  const text =
    spoilerText?.slice(0, LONGEST).trim() ||
    htmlToText(content?.slice(0, LONGEST), { preProcess: quoted && dropInlineQuote });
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
