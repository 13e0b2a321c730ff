/*
 * Sorts the parsed nodes of a message into what is drawn as a text bubble and what stands alone as
 * a block. Nodes gather in a run until a block comes; the run is then trimmed and closed, and the
 * block follows it, so the order of the message is kept.
 */
import type { ContentNode } from "../../notes/tokens/contentNode.ts";

const mediaNodeTypes: readonly ContentNode["type"][] = ["images", "media", "youtube", "x-post"];
const blockNodeTypes: readonly ContentNode["type"][] = [...mediaNodeTypes, "event", "invoice"];

/** These obey the user's setting for media. */
export const isMediaNode = ({ type }: ContentNode) => mediaNodeTypes.includes(type);
export const mediaPlaceholderKind = ({ type }: ContentNode) => (type === "images" ? "image" : "media");

/** A run of text, or something that is drawn by itself. */
export type DmContentSegment = { kind: "text"; nodes: ContentNode[] } | { kind: "block"; node: ContentNode };

/**
 * Touches one node at the given end and drops it when only space was in it. The input array stays
 * as it was.
 */
function trimEdge(nodes: ContentNode[], position: 0 | -1): ContentNode[] {
  const node = nodes.at(position);
  if (node?.type !== "text") return nodes;
  const data = position === 0 ? node.data.trimStart() : node.data.trimEnd();
  const trimmed = data ? [{ type: node.type, data }] : [];
  return position === 0 ? [...trimmed, ...nodes.slice(1)] : [...nodes.slice(0, -1), ...trimmed];
}

/** Cuts a message into the bubbles and blocks that it is drawn as. */
export function groupContentNodes(nodes: readonly ContentNode[]): DmContentSegment[] {
  const segments: DmContentSegment[] = [];
  let run: ContentNode[] = [];

  function closeRun(): void {
    const trimmed = trimEdge(trimEdge(run, 0), -1);
    // Trimming reaches just one node at each end: of three nodes that are all " ", the middle one
    // is left. This check keeps such a run, and an empty one, from becoming a bubble.
    const saysSomething = trimmed.some((node) => node.type !== "text" || node.data.trim() !== "");
    if (saysSomething) segments.push({ kind: "text", nodes: trimmed });
    run = [];
  }
  for (const node of nodes) {
    if (!blockNodeTypes.includes(node.type)) {
      run.push(node);
      continue;
    }
    closeRun();
    segments.push({ kind: "block", node });
  }
  closeRun();
  return segments;
}
