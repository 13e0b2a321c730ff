/*
 * Turns the text of a message into bubbles, galleries, players and cards. readMessage parses the
 * content once into slices of nodes and collects the pictures of the whole message; the component
 * joins the slices shown so far and groups them into segments. Text segments go through InlineNode
 * into a bubble, block segments through BlockNode. While media are held back, one button takes the
 * place of them all until the parent sets mediaRevealed.
 */
import { type Ref, useMemo } from "react";
import { EmbeddedNote } from "../../notes/cards/EmbeddedNote.tsx";
import { isEmojiOnly } from "../../notes/content/isEmojiOnly.ts";
import { ExternalLink } from "../../notes/inline/ExternalLink.tsx";
import { HashtagLink } from "../../notes/inline/HashtagLink.tsx";
import { InlineMention } from "../../notes/inline/InlineMention.tsx";
import { LightningInvoice } from "../../notes/inline/LightningInvoice.tsx";
import { RelayUrlLink } from "../../notes/inline/RelayUrlLink.tsx";
import { XPostEmbed } from "../../notes/media/embeds/XPostEmbed.tsx";
import { YoutubeVideoEmbed } from "../../notes/media/embeds/YoutubeVideoEmbed.tsx";
import { MediaPlayer } from "../../notes/media/MediaPlayer.tsx";
import { ImageGallery } from "../../notes/media/pictures/ImageGallery.tsx";
import { type ContentNode, getNodeCode } from "../../notes/tokens/contentNode.ts";
import { parseContent } from "../../notes/tokens/parseContent.ts";
import {
  emojiParser,
  eventParser,
  hashtagParser,
  invoiceParser,
  mentionParser,
  urlParser,
  websocketUrlParser,
} from "../../notes/tokens/parsers.ts";
import { sliceForDrawing } from "../../notes/tokens/sliceNodes.ts";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { type ImetaInfo, parseImetaTag } from "../../services/events/imeta.ts";
import { isValidPubkey, userIdToPubkey } from "../../services/events/userIds.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { useEntryState } from "../../ui/lists/useEntryState.ts";
import { ShrinkWrapBubble } from "../conversation/ShrinkWrapBubble.tsx";
import { ClickToLoadMediaButton } from "./ClickToLoadMediaButton.tsx";
import { groupContentNodes, isMediaNode, mediaPlaceholderKind } from "./contentSegments.ts";
import type { RevealProps } from "./EncryptedFileMessage.tsx";
import "./DmTextContent.css";

const PARSERS = [
  eventParser,
  mentionParser,
  urlParser,
  invoiceParser,
  websocketUrlParser,
  hashtagParser,
  emojiParser,
];

/**
 * Works on the whole message, even the slices that aren't shown yet. So the gallery's list of
 * pictures and the large emoji style stay the same when more is shown.
 */
function readMessage(content: string, tags: string[][]) {
  const slices = sliceForDrawing(parseContent(content, PARSERS));
  const nodes = slices.flat();
  // By address, so that a picture in the text finds the details its tag gives. Tags that aren't
  // readable as such are passed over.
  const infos = new Map(
    tags.flatMap((tag) => {
      const info = parseImetaTag(tag);
      return info ? [[info.url, info] as const] : [];
    }),
  );
  const images: ImetaInfo[] = [];
  // Where the pictures of each node begin in the common list. The key is the node object itself,
  // so grouping must hand on these same objects and not copies.
  const imagePlaces = new Map<ContentNode, number>();
  for (const node of nodes) {
    if (node.type !== "images") continue;
    // Noted before the push, while the length still is the index of this node's first picture.
    // With nodes of two and three pictures the places are 0 and 2.
    imagePlaces.set(node, images.length);
    images.push(...node.data.map((url) => infos.get(url) ?? { url }));
  }
  return {
    slices,
    images,
    imagePlaces,
    emojiInfos: getEmojiInfosFromEmojiTags(tags),
    isLarge: isEmojiOnly(nodes),
  };
}

interface DmTextContentProps extends RevealProps {
  messageId: string;
  content: string;
  tags: string[][];
  isOwn: boolean;
  /**
   * Matters to invoices alone; other content is drawn the same either way.
   */
  isSenderUnproven?: boolean;
  bubbleClass: string;
  isHighlighted?: boolean;
  containerRef?: Ref<HTMLDivElement> | undefined;
}

/** What a message says: its text in bubbles, and what it shows in between. Of a very long one the beginning, at first. */
export function DmTextContent(props: DmTextContentProps) {
  const { messageId, content, tags, isOwn, bubbleClass, isHighlighted = false, containerRef } = props;
  const { mediaRevealed, onRevealMedia, isSenderUnproven = false } = props;
  const t = useMessages();
  const { autoLoadMedia } = useContentPolicy();
  const { slices, isLarge, ...details } = useMemo(() => readMessage(content, tags), [content, tags]);
  // Counts slices, not segments. The message id in the key keeps the counts of different messages
  // apart.
  const [shownCount, setShownCount] = useEntryState(`slices of ${messageId}`, 1);
  // Slices are joined before grouping, so that the grouping sees one run of nodes and not the
  // edges between slices.
  const segments = useMemo(() => groupContentNodes(slices.slice(0, shownCount).flat()), [slices, shownCount]);
  // Has to stay below the hooks, which React needs in the same order on every render.
  if (segments.length === 0) return null;
  // Either the reader's settings or a click on the button is enough to show media.
  const isHeldBack = !autoLoadMedia && !mediaRevealed;
  // Looked for among the shown segments only. It is compared by identity below, to give the button
  // a single place.
  const firstMedium = segments.find((segment) => segment.kind === "block" && isMediaNode(segment.node));

  // React would write a false data attribute out as the word "false", and a selector for the bare
  // attribute would still match it. Undefined leaves the attribute out.
  return (
    <div
      ref={containerRef}
      className="dm-content"
      data-own={isOwn || undefined}
      data-wide={segments.some(({ kind }) => kind === "block") || undefined}
      data-highlighted={isHighlighted || undefined}
    >
      {segments.map((segment, position) => {
        // The position will do as a key, since showing more only adds nodes at the end.
        const key = position;
        if (segment.kind === "text") {
          const texts = segment.nodes.map((node, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text never change places
            <InlineNode key={index} node={node} emojiInfos={details.emojiInfos} isLarge={isLarge} />
          ));
          // A message of nothing but emoji stands without a bubble.
          return isLarge ? (
            <div key={key} className="dm-large-emoji">
              {texts}
            </div>
          ) : (
            <ShrinkWrapBubble
              key={key}
              bubbleClass={bubbleClass}
              innerClassName="dm-text"
              measureDep={segments}
              isPlainText={segment.nodes.every(({ type }) => type === "text")}
            >
              {texts}
            </ShrinkWrapBubble>
          );
        }
        const { node } = segment;
        // Blocks that don't count as media are drawn even while media are held back.
        if (!isHeldBack || !isMediaNode(node)) {
          return (
            <BlockNode
              key={key}
              node={node}
              mustLoad={mediaRevealed}
              isSenderUnproven={isSenderUnproven}
              {...details}
            />
          );
        }
        // One button for all media of the message.
        if (segment !== firstMedium) return null;
        // Its wording follows the first medium alone, though the click reveals the others too.
        return (
          <ClickToLoadMediaButton
            key={key}
            kind={mediaPlaceholderKind(node)}
            isOwn={isOwn}
            onClick={onRevealMedia}
          />
        );
      })}
      {shownCount < slices.length && (
        <Button variant="secondary" onClick={() => setShownCount(shownCount + 1)}>
          {t("Show more")}
        </Button>
      )}
    </div>
  );
}

interface InlineNodeProps {
  node: ContentNode;
  emojiInfos: EmojiInfo[];
  isLarge: boolean;
}

/**
 * Draws the nodes of a text segment. A type without a case here vanishes from the message, so a
 * new inline type needs one.
 */
function InlineNode({ node, emojiInfos, isLarge }: InlineNodeProps) {
  switch (node.type) {
    case "text":
      return isLarge ? <span className="dm-large-text">{node.data}</span> : node.data;
    case "url":
      return <ExternalLink url={node.data} justOpenLink />;
    case "mention": {
      const code = getNodeCode(node.data);
      // A code that yields no valid key stays in the text as it was typed.
      return isValidPubkey(userIdToPubkey(code)) ? <InlineMention userId={code} /> : node.data;
    }
    case "hashtag":
      return <HashtagLink hashtag={node.data} />;
    case "websocket-url":
      return <RelayUrlLink url={node.data} />;
    case "emoji": {
      // The node keeps its colons and the tag's shortcode has none: ":wave:" matches the shortcode
      // "wave". Without a match the typed code stays as text.
      const emoji = emojiInfos.find(({ shortcode }) => `:${shortcode}:` === node.data);
      if (!emoji) return node.data;
      return <Emoji emoji={emoji} clickable classNames={isLarge ? { img: "dm-large-picture" } : {}} />;
    }
    default:
      return null;
  }
}

interface BlockNodeProps {
  node: ContentNode;
  isSenderUnproven: boolean;
  mustLoad: boolean;
  images: ImetaInfo[];
  imagePlaces: Map<ContentNode, number>;
}

/**
 * Draws a node that stands between bubbles. As with inline nodes, a type without a case shows
 * nothing.
 */
function BlockNode({ node, isSenderUnproven, mustLoad, images, imagePlaces }: BlockNodeProps) {
  switch (node.type) {
    case "images": {
      // The gallery gets all pictures of the message and the range that belongs here. A node of
      // three pictures after one of two gets start 2 and end 5, where end is exclusive.
      const start = imagePlaces.get(node) ?? 0;
      const end = start + node.data.length;
      return <ImageGallery images={images} start={start} end={end} mustLoad={mustLoad} />;
    }
    case "media":
      return <MediaPlayer src={node.data} mustLoad={mustLoad} />;
    case "youtube":
      return <YoutubeVideoEmbed url={node.data} mustLoad={mustLoad} />;
    case "x-post":
      return <XPostEmbed url={node.data} mustLoad={mustLoad} className="dm-block-wide" />;
    case "event":
      return <EmbeddedNote noteId={getNodeCode(node.data)} className="dm-block-wide" />;
    case "invoice":
      return (
        <LightningInvoice invoice={node.data} className="dm-invoice" isSenderUnproven={isSenderUnproven} />
      );
    default:
      return null;
  }
}
