const KEPT_CLASSES = new Set(["u-url", "mention", "hashtag"]);

/** The start of an address that says nothing, then as much as is shown, then the rest. */
const ADDRESS = /^(https?:\/\/(?:www\.)?|xmpp:)(.{0,30})(.*)$/su;

export function openOutside(link: HTMLAnchorElement): void {
  link.target = "_blank";
  for (const name of [...link.classList]) if (!KEPT_CLASSES.has(name)) link.classList.remove(name);
  if (link.classList.length === 0) link.removeAttribute("class");
}

function createSpan(link: Element, text: string, className: string): Element {
  const span = link.ownerDocument.createElement("span");
  span.className = className;
  span.textContent = text;
  return span;
}

/** Shows the telling part of an address. Copied, it is whole. */
export function shortenAddress(link: HTMLAnchorElement): void {
  const text = link.textContent ?? "";
  if (!link.hasAttribute("href") || !/^\s*https?:\/\//.test(text)) return;
  link.classList.add("has-url-text");
  const [, prefix, shown, rest] = (link.childElementCount === 0 && ADDRESS.exec(text)) || [];
  if (!prefix || shown === undefined || rest === undefined) return;
  link.replaceChildren(
    createSpan(link, prefix, "invisible"),
    createSpan(link, shown, rest ? "ellipsis" : ""),
    createSpan(link, rest, "invisible"),
  );
}
