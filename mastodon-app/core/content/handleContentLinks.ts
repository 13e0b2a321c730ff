import { states } from "../state/states.ts";
import { getDomain, parseURL } from "../util/domain.ts";
import { opensElsewhere } from "../util/opensElsewhere.ts";
import { uncoverPage } from "../util/uncoverPage.ts";
import { isLargerThanShown } from "./customEmoji.ts";
import { hashtagRoute } from "./hashtagRoute.ts";
import { htmlToText } from "./htmlToText.ts";
import { isSameURL } from "./isSameURL.ts";

export interface Mention {
  url: string;
  acct: string;
  username: string;
}

export interface ContentLinkOptions {
  /** Whom the post mentions */
  mentions?: readonly Mention[] | null;
  /** The server that the content was read from */
  instance?: string;
  /** Only people open inside the client. */
  previewMode?: boolean;
  /** The post's own address, which leads out */
  statusURL?: string | null;
  /** Collections that the post carries */
  taggedCollections?: readonly { id?: string | null; url?: string | null }[] | null;
}

/** Where a pointer can't rest on a link, nobody sees where it leads. */
const canHover = () => matchMedia("(hover: hover)").matches;

/** What a link looks like to its reader. */
interface ReadLink {
  element: HTMLAnchorElement;
  /** As written in the post, which is how known links are kept */
  address: string;
  text: string;
  textBefore: string;
}

function readLink(element: HTMLAnchorElement): ReadLink {
  return {
    element,
    address: element.getAttribute("href") ?? "",
    text: element.textContent?.trim() ?? "",
    textBefore: element.previousSibling?.textContent ?? "",
  };
}

function isMention({ element, text, textBefore }: ReadLink): boolean {
  const hasSign = /^[@＠]/.test(text);
  return hasSign ? element.matches(".u-url, .mention") : /[@＠]$/.test(textBefore);
}

/** Some servers link to another address of an account; of two people called alice the host then tells who is meant. */
function findMentioned(mentions: readonly Mention[], address: string, name: string): Mention | undefined {
  const exact = mentions.find(({ url }) => url === address);
  if (exact) return exact;
  const named = mentions.filter(({ acct, username }) => acct === name || username === name);
  const host = parseURL(address)?.host;
  return named.find(({ url }) => parseURL(url)?.host === host) ?? named[0];
}

/** Opens the sheet of the person that a link names. False when it names none. */
function openMentioned(link: ReadLink, { mentions, instance }: ContentLinkOptions): boolean {
  const shownName = (link.element.querySelector("span") ?? link.element).textContent?.trim() ?? "";
  const mentioned = findMentioned(mentions ?? [], link.address, shownName.replace(/^[@＠]/, ""));
  if (!mentioned && /^http/i.test(shownName)) return false;
  // The sheet finds out whom an address belongs to.
  states.showAccount = { account: mentioned?.acct ?? link.address, instance };
  return true;
}

/** The client's own page for what a link names, if it has one. */
function findRoute(link: ReadLink, options: ContentLinkOptions): string | undefined {
  const { address, text, textBefore, element } = link;
  const { instance, taggedCollections, statusURL } = options;
  if (element.matches(".hashtag") || /[#＃]$/.test(textBefore)) {
    return hashtagRoute(text.replace(/^[#＃]/, "").trim(), instance);
  }
  const collection = taggedCollections?.find(({ id, url }) => id && isSameURL(url, address));
  if (collection) return `${instance ? `/${instance}` : ""}/c/${collection.id}`;
  const known = address === statusURL ? undefined : states.unfurledLinks[address];
  if (known?.url) {
    const [, pathname = "", search] = /^#?([^?]*)(\?.*)?/.exec(location.hash) ?? [];
    states.prevLocation = { pathname, search };
    return known.url;
  }
  return undefined;
}

/** Who writes more before a host than anybody reads is asked about. */
const READ_LENGTH = 2000;
const HOST = /[\p{L}\p{M}\p{N}_-]+(?:\.[\p{L}\p{M}\p{N}_-]+)+/u;

/** Whether the first host that can be read in a link is the one that it leads to. */
function namesHost({ address, element }: ReadLink): boolean {
  const domain = getDomain(address);
  const text = htmlToText(element.innerHTML).slice(0, READ_LENGTH);
  // What stands first may be read last.
  const mayBeTurned = /\p{Bidi_Control}/u.test(text) || element.querySelector("[dir]") !== null;
  const [named] = HOST.exec(text) ?? [];
  return !domain || (!mayBeTurned && getDomain(`https://${named}`) === domain);
}

function showLargeEmoji(target: Element, content: Element): boolean {
  const picture = target.closest(".shortcode-emoji");
  const link = target.closest("a");
  if (!(picture instanceof HTMLImageElement) || (link && content.contains(link))) return false;
  if (!isLargerThanShown(picture)) return false;
  const { src, title, alt } = picture;
  const attachment = {
    id: src,
    type: "image",
    url: src,
    previewUrl: src,
    description: title || alt,
  } as const;
  states.showMediaModal = { mediaAttachments: [attachment] };
  return true;
}

/** Does what a press means inside the client. False lets the browser follow the link. */
function answerPress(target: Element, content: Element, options: ContentLinkOptions): boolean {
  if (showLargeEmoji(target, content)) return true;
  const element = target.closest("a");
  if (!element || !content.contains(element)) return false;
  const link = readLink(element);
  if (isMention(link)) {
    if (openMentioned(link, options)) return true;
  } else if (!options.previewMode) {
    const route = findRoute(link, options);
    if (route) {
      location.hash = `#${route}`;
      uncoverPage();
      return true;
    }
  }
  if (canHover() || namesHost(link)) return false;
  states.showOpenLink = { url: link.address, linkText: link.text };
  return true;
}

/** Makes the click handler of an element with content from `enhanceContent`: it keeps the reader inside the client where it can. */
export function handleContentLinks(options: ContentLinkOptions = {}): (event: MouseEvent) => void {
  return (event) => {
    const { target, currentTarget } = event;
    if (opensElsewhere(event)) return;
    if (!(target instanceof Element) || !(currentTarget instanceof Element)) return;
    if (!answerPress(target, currentTarget, options)) return;
    event.preventDefault();
    event.stopPropagation();
  };
}
