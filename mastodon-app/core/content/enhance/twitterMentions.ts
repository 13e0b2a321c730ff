import { listTextNodes, replaceInText } from "./textNodes.ts";

const MENTION = /@([a-zA-Z0-9_]+)@(?:twitter|x)\.com(?![\w-]|\.\w)/g;

export const NAMES_TWITTER = /(?:twitter|x)\.com/i;

const PROFILE_PAGES = "https://x.com/";

/** People there are named like people of a server, but no server answers for them. */
export function linkTwitterMentions(root: DocumentFragment): void {
  for (const node of listTextNodes(root)) {
    if (node.parentElement?.closest("a")) continue;
    replaceInText(node, MENTION, (mention, userName) => {
      const link = root.ownerDocument.createElement("a");
      link.href = PROFILE_PAGES + userName;
      link.rel = "nofollow noopener";
      link.target = "_blank";
      link.textContent = mention;
      return link;
    });
  }
}
