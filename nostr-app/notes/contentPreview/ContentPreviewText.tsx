import { useMemo } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { isValidPubkey, userIdToPubkey } from "../../services/events/userIds.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { InlineMentionText } from "../inline/InlineMentionText.tsx";
import { type ContentNode, getNodeCode } from "../tokens/contentNode.ts";
import { parseContent } from "../tokens/parseContent.ts";
import {
  bareEventParser,
  bareMentionParser,
  emojiParser,
  eventParser,
  mentionParser,
  urlParser,
} from "../tokens/parsers.ts";
import { SLICE_LENGTH, sliceNodes } from "../tokens/sliceNodes.ts";
import "./ContentPreview.css";

const PARSERS = [eventParser, mentionParser, urlParser, bareEventParser, bareMentionParser, emojiParser];

/** More than any preview has room for. */
const MAX_LENGTH = 1000;

interface ContentPreviewTextProps {
  content: string;
  emojiInfos?: EmojiInfo[];
  className?: string | undefined;
}

/** A text in one run, without anything to press; what can't be written is named in brackets. */
export function ContentPreviewText({ content, emojiInfos = [], className }: ContentPreviewTextProps) {
  const nodes = useMemo(
    () => sliceNodes(parseContent(content.trim().slice(0, SLICE_LENGTH), PARSERS), MAX_LENGTH)[0] ?? [],
    [content],
  );
  return (
    <span className={className} dir="auto">
      {nodes.map((node, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text never change places
        <PreviewNode key={index} node={node} isFirst={index === 0} emojiInfos={emojiInfos} />
      ))}
    </span>
  );
}

interface PreviewNodeProps {
  node: ContentNode;
  isFirst: boolean;
  emojiInfos: EmojiInfo[];
}

const PLACEHOLDERS: Partial<Record<ContentNode["type"], string>> = {
  images: "Image",
  media: "Media",
  event: "Note",
};

function PreviewNode({ node, isFirst, emojiInfos }: PreviewNodeProps) {
  const t = useMessages();
  const placeholder = PLACEHOLDERS[node.type];
  if (placeholder) return `${isFirst ? "" : " "}[${t(placeholder)}]`;
  if (node.type === "mention") {
    const code = getNodeCode(node.data);
    return isValidPubkey(userIdToPubkey(code)) ? <InlineMentionText userId={code} /> : node.data;
  }
  if (node.type === "emoji") {
    const emoji = emojiInfos.find(({ shortcode }) => `:${shortcode}:` === node.data);
    return emoji ? <Emoji emoji={emoji} classNames={{ img: "preview-emoji" }} /> : node.data;
  }
  return node.data;
}
