import { EMOJI_REGEX } from "../../services/constants/patterns.ts";
import type { ContentNode } from "../tokens/contentNode.ts";

const MAX_LARGE_EMOJI = 3;

function countEmoji({ type, data }: ContentNode): number {
  if (type === "emoji") return 1;
  if (type !== "text") return Number.NaN;
  const count = data.match(EMOJI_REGEX)?.length ?? 0;
  return count > 0 && data.replace(EMOJI_REGEX, "").trim() === "" ? count : Number.NaN;
}

/** Whether a text is nothing but up to three emoji, which are then drawn large. */
export function isEmojiOnly(nodes: ContentNode[]): boolean {
  let count = 0;
  for (const node of nodes) {
    if (node.type === "text" && !node.data.trim()) continue;
    count += countEmoji(node);
    if (!(count <= MAX_LARGE_EMOJI)) return false;
  }
  return count > 0;
}
