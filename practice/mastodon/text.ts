import type { Actor } from "./types.ts";
import type { Server, World } from "./world.ts";

const escapeHtml = (text: string) =>
  text.replace(
    /[&<>"]/g,
    (letter) => ({ "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" })[letter] ?? letter,
  );

const PIECE =
  /(https?:\/\/[^\s<]+[^\s<.,;:!?)])|(?<![\w/])@([\w.-]+(?:@[\w.:-]+\w)?)|(?<![\w/&])#([\p{L}\p{M}\p{N}_\u00B7\u30FB\u200C]*[\p{L}\p{M}\p{N}_])/gu;

export interface WrittenText {
  html: string;
  mentions: Actor[];
  tags: string[];
  links: string[];
}

/** Turns what somebody typed into HTML as servers write it, and finds whom and what it names. */
export function writeText(world: World, server: Server, text: string): WrittenText {
  const mentions: Actor[] = [];
  const tags: string[] = [];
  const links: string[] = [];
  const writePiece = (whole: string, link?: string, handle?: string, tag?: string): string => {
    if (link) {
      links.push(link);
      const shown = link.replace(/^https?:\/\//, "");
      const prefix = link.slice(0, link.length - shown.length);
      const [head, tail] = [shown.slice(0, 30), shown.slice(30)];
      const rest = tail ? `<span class="invisible">${escapeHtml(tail)}</span>` : "";
      return (
        `<a href="${escapeHtml(link)}" target="_blank" rel="nofollow noopener" translate="no"><span class="invisible">${prefix}</span>` +
        `<span class="${tail ? "ellipsis" : ""}">${escapeHtml(head)}</span>${rest}</a>`
      );
    }
    if (handle) {
      const actor = world.findActor(handle, server);
      if (!actor) return escapeHtml(whole);
      if (!mentions.includes(actor)) mentions.push(actor);
      return `<span class="h-card" translate="no"><a href="${world.getProfileUrl(actor)}" class="u-url mention">@<span>${actor.username}</span></a></span>`;
    }
    const name = tag ?? "";
    if (!tags.includes(name)) tags.push(name);
    const address = `${server.origin}/tags/${encodeURIComponent(name.toLowerCase())}`;
    return `<a href="${address}" class="mention hashtag" rel="tag">#<span>${name}</span></a>`;
  };
  const paragraphs = text.split(/\n{2,}/).map((paragraph) => {
    let html = "";
    let end = 0;
    for (const found of paragraph.matchAll(PIECE)) {
      html +=
        escapeHtml(paragraph.slice(end, found.index)) + writePiece(found[0], found[1], found[2], found[3]);
      end = found.index + found[0].length;
    }
    return `<p>${(html + escapeHtml(paragraph.slice(end))).replaceAll("\n", "<br />")}</p>`;
  });
  return { html: text ? paragraphs.join("") : "", mentions, tags, links };
}

/** HTML of `writeText` as it was typed. */
export const unwrapText = (html: string) =>
  html
    .replace(/<br ?\/?>/g, "\n")
    .replace(/<\/p><p>/g, "\n\n")
    .replace(/<[^>]+>/g, "")
    .replace(/&(lt|gt|quot|amp);/g, (_, name: string) => ({ lt: "<", gt: ">", quot: '"' })[name] ?? "&");
