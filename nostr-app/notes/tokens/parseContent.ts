import type { ContentNode, ContentParser, RawContentNode } from "./contentNode.ts";
import { splitAtFinds } from "./parsers.ts";

/** Characters. No name, code or invoice is longer; the page would stop to draw one without end in one piece. */
const MAX_CODE_LENGTH = 10_000;

function applyParser(text: string, parser: ContentParser): RawContentNode[] {
  if (typeof parser === "function") return parser(text);
  const { type, regex } = parser;
  const finds = [...text.matchAll(regex)].map(({ 0: match, index }) => ({
    index,
    length: match.length,
    node: { type, data: match },
  }));
  return splitAtFinds(
    text,
    finds.filter(({ length }) => length <= MAX_CODE_LENGTH),
  );
}

function mergeTextNodes(nodes: RawContentNode[]): RawContentNode[] {
  const merged: RawContentNode[] = [];
  for (const { type, data } of nodes) {
    const last = merged.at(-1);
    if (type === "text" && last?.type === "text") last.data += data;
    else merged.push({ type, data });
  }
  return merged;
}

/** Pictures with only white space between them become one group. */
function mergeImageNodes(nodes: RawContentNode[]): ContentNode[] {
  const merged: ContentNode[] = [];
  for (const [index, { type, data }] of nodes.entries()) {
    const last = merged.at(-1);
    if (type === "image") {
      if (last?.type === "images") last.data.push(data);
      else merged.push({ type: "images", data: [data] });
    } else if (
      type !== "text" ||
      data.trim() ||
      last?.type !== "images" ||
      nodes[index + 1]?.type !== "image"
    )
      merged.push({ type, data });
  }
  return merged;
}

const isBlock = (node: ContentNode | undefined) => node?.type === "images" || node?.type === "event";

/** A block brings a line of its own: the line break that the author put beside it would be an empty line. */
function trimNewlinesBesideBlocks(nodes: ContentNode[]): ContentNode[] {
  return nodes.map((node, index) => {
    if (node.type === "images" || isBlock(node)) return node;
    let { data } = node;
    if (isBlock(nodes[index - 1])) data = data.replace(/^ *\n/, "");
    if (isBlock(nodes[index + 1])) data = data.replace(/\n *$/, "");
    return { type: node.type, data };
  });
}

/** Cuts a text as it stands. The parsers run in the order given, each on what the earlier ones left as text. */
export function cutText(text: string, parsers: ContentParser[]): RawContentNode[] {
  let nodes: RawContentNode[] = [{ type: "text", data: text }];
  for (const parser of parsers) {
    nodes = nodes
      .flatMap((node) => (node.type === "text" ? applyParser(node.data, parser) : [node]))
      .filter(({ data }) => data !== "");
  }
  return mergeTextNodes(nodes);
}

/** Cuts what a user wrote into the pieces that are drawn. */
export function parseContent(content: string, parsers: ContentParser[]): ContentNode[] {
  return trimNewlinesBesideBlocks(mergeImageNodes(cutText(content.trim(), parsers)));
}
