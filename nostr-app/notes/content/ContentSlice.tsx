import { memo, useContext } from "react";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import type { ImetaInfo } from "../../services/events/imeta.ts";
import { isValidPubkey, userIdToPubkey } from "../../services/events/userIds.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { ExternalLink } from "../inline/ExternalLink.tsx";
import { HashtagLink } from "../inline/HashtagLink.tsx";
import { InlineMention } from "../inline/InlineMention.tsx";
import { LightningInvoice } from "../inline/LightningInvoice.tsx";
import { RelayUrlLink } from "../inline/RelayUrlLink.tsx";
import { XPostEmbed } from "../media/embeds/XPostEmbed.tsx";
import { YoutubeVideoEmbed } from "../media/embeds/YoutubeVideoEmbed.tsx";
import { MediaPlayer } from "../media/MediaPlayer.tsx";
import { ImageGallery } from "../media/pictures/ImageGallery.tsx";
import { type ContentNode, getNodeCode } from "../tokens/contentNode.ts";
import { EmbeddedNoteContext } from "./EmbeddedNoteContext.ts";

/** What the pieces of a text share. */
export interface ContentDetails {
  /** The author. */
  pubkey: string | undefined;
  imetaInfos: ImetaInfo[];
  /** All pictures of the text. */
  images: ImetaInfo[];
  /** Where the pictures of a piece begin among them. */
  imagePlaces: Map<ContentNode, number>;
  emojiInfos: EmojiInfo[];
  isEmojiOnly: boolean;
  /** Media load although the user wants none loaded. */
  mustLoad: boolean;
  isMediaHidden: boolean;
}

interface ContentSliceProps {
  nodes: ContentNode[];
  details: ContentDetails;
}

/** A stretch of a text that is drawn at once. */
export const ContentSlice = memo(function ContentSlice({ nodes, details }: ContentSliceProps) {
  return nodes.map((node, index) => {
    // The line breaks beside pictures belong to them. When they are hidden, the texts around them stay apart.
    if (node.type === "images" && details.isMediaHidden) return nodes[index - 1] && nodes[index + 1] && "\n";
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text never change places
    return <ContentPiece key={index} node={node} details={details} />;
  });
});

function ContentPiece({ node, details }: { node: ContentNode; details: ContentDetails }) {
  const EmbeddedNote = useContext(EmbeddedNoteContext);
  switch (node.type) {
    case "text":
      // An element, so that style sheets know whether a picture or a card is the last thing.
      return node.data && <span>{node.data}</span>;
    case "url":
      return <ExternalLink url={node.data} />;
    case "images":
    case "media":
    case "youtube":
    case "x-post":
      return details.isMediaHidden ? null : <ContentMedium node={node} details={details} />;
    case "invoice":
      return <LightningInvoice invoice={node.data} />;
    case "event":
      return <EmbeddedNote noteId={getNodeCode(node.data)} />;
    case "mention": {
      const code = getNodeCode(node.data);
      return isValidPubkey(userIdToPubkey(code)) ? <InlineMention userId={code} /> : node.data;
    }
    case "websocket-url":
      return <RelayUrlLink url={node.data} />;
    case "hashtag":
      return <HashtagLink hashtag={node.data} />;
    case "emoji":
      return <ContentEmoji name={node.data} details={details} />;
  }
}

function ContentMedium({ node, details }: { node: ContentNode; details: ContentDetails }) {
  const { images, imagePlaces, imetaInfos, pubkey, mustLoad } = details;
  if (node.type === "images") {
    const start = imagePlaces.get(node) ?? 0;
    return <ImageGallery images={images} start={start} end={start + node.data.length} mustLoad={mustLoad} />;
  }
  if (node.type === "youtube") return <YoutubeVideoEmbed url={node.data} mustLoad={mustLoad} />;
  if (node.type === "x-post") return <XPostEmbed url={node.data} mustLoad={mustLoad} />;
  const info = imetaInfos.find(({ url }) => url === node.data);
  return (
    <MediaPlayer
      src={node.data}
      pubkey={info?.pubkey ?? pubkey}
      mustLoad={mustLoad}
      dim={info?.dim}
      alt={info?.alt}
    />
  );
}

/** Only the author's own emoji are pictures; times and other texts between colons look the same. */
function ContentEmoji({ name, details }: { name: string; details: ContentDetails }) {
  const emoji = details.emojiInfos.find(({ shortcode }) => `:${shortcode}:` === name);
  if (!emoji) return name;
  return (
    <Emoji emoji={emoji} clickable classNames={details.isEmojiOnly ? { img: "content-large-emoji" } : {}} />
  );
}
