import type { Root as DrawnRoot } from "hast";
import type { Nodes, Root } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmAutolinkLiteralFromMarkdown } from "mdast-util-gfm-autolink-literal";
import { gfmStrikethroughFromMarkdown } from "mdast-util-gfm-strikethrough";
import { gfmTableFromMarkdown } from "mdast-util-gfm-table";
import { toHast } from "mdast-util-to-hast";
import { gfmAutolinkLiteral } from "micromark-extension-gfm-autolink-literal";
import { gfmStrikethrough } from "micromark-extension-gfm-strikethrough";
import { gfmTable } from "micromark-extension-gfm-table";
import { contentTokensPlugin } from "./contentTokensPlugin.ts";
import { endBareLinks } from "./endBareLinks.ts";
import { nostrLinksPlugin } from "./nostrLinksPlugin.ts";
import { nostrUrlTransform } from "./nostrUrlTransform.ts";

/** What draws a tree goes down into it step by step, and fails for one that is too deep. */
const MAX_DEPTH = 100;

export interface MarkdownOptions {
  /** Invoices, hashtags and custom emoji are drawn as such. */
  hasContentTokens: boolean;
}

/** Every node, without going down into the tree. */
function listNodes(root: Root): { node: Nodes; depth: number }[] {
  const nodes: { node: Nodes; depth: number }[] = [{ node: root, depth: 0 }];
  for (const { node, depth } of nodes) {
    if ("children" in node) for (const child of node.children) nodes.push({ node: child, depth: depth + 1 });
  }
  return nodes;
}

/** The elements of a Markdown text, or null for one that can only be shown as it is. */
export function createMarkdownTree(text: string, { hasContentTokens }: MarkdownOptions): DrawnRoot | null {
  try {
    const root = fromMarkdown(text, {
      extensions: [gfmTable(), gfmStrikethrough(), gfmAutolinkLiteral()],
      mdastExtensions: [
        gfmTableFromMarkdown(),
        gfmStrikethroughFromMarkdown(),
        gfmAutolinkLiteralFromMarkdown(),
      ],
    });
    const nodes = listNodes(root);
    if (nodes.some(({ depth }) => depth > MAX_DEPTH)) return null;
    for (const { node } of nodes) {
      if ("url" in node) node.url = nostrUrlTransform(node.url);
      if ("children" in node) Object.assign(node, { children: node.children.flatMap(endBareLinks) });
    }
    nostrLinksPlugin(root);
    if (hasContentTokens) contentTokensPlugin(root);
    // Markup of the author's own is shown, never obeyed.
    const tree = toHast(root, { handlers: { html: (_, { value }) => ({ type: "text", value }) } });
    return tree.type === "root" ? tree : null;
  } catch (error) {
    console.warn("A Markdown text is shown as it is:", error);
    return null;
  }
}
