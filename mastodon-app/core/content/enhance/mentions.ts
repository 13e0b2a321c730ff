/**
 * Recognises by their trimmed text which links are handles or hashtags, keeps the sign as plain
 * text, puts the rest into a span and adds classes. One `MentionMarker` has to see all links of a
 * text in their order, as its map of names and domains decides when a domain is shown.
 */
const HANDLE = /^([@＠])([^@＠]+)(?:@([^@＠]+))?$/;
/**
 * The keycap stands first in the choice: a bare # would leave its two other characters in the tag.
 */
const HASHTAG = /^(#\uFE0F\u20E3|[#＃])([^#＃]*)$/;
const KEYCAP = "#\uFE0F\u20E3";

function showAfterSign(link: Element, sign: string, text: string): void {
  const span = link.ownerDocument.createElement("span");
  span.textContent = text;
  link.replaceChildren(sign, span);
}

/**
 * Marks the links to people and hashtags of one text. People are called by their user name alone, until another one of
 * that name comes.
 */
export class MentionMarker {
  readonly #shown = new Map<string, Set<string>>();

  mark(link: HTMLAnchorElement): void {
    if (!link.hasAttribute("href")) return;
    const text = link.textContent?.trim() ?? "";
    const [, at = "", user, domain = ""] = HANDLE.exec(text) ?? [];
    if (user) {
      if (link.childElementCount === 0) showAfterSign(link, at, this.#getShownName(user, domain));
      link.classList.add("mention");
    }
    const [, hash = "", tag] = HASHTAG.exec(text) ?? [];
    if (tag) {
      if (link.childElementCount === 0 || hash === KEYCAP) showAfterSign(link, hash, tag);
      link.classList.add("mention", "hashtag");
    }
  }

  #getShownName(user: string, domain: string): string {
    const domains = this.#shown.get(user) ?? new Set();
    if (domain && domains.size > 0 && !domains.has(domain)) return `${user}@${domain}`;
    this.#shown.set(user, domains.add(domain));
    return user;
  }
}
