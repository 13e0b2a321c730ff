import { useMemo } from "react";
import { HashtagLink } from "../../notes/inline/HashtagLink.tsx";
import { RelayUrlLink } from "../../notes/inline/RelayUrlLink.tsx";
import { XPostEmbed } from "../../notes/media/embeds/XPostEmbed.tsx";
import { YoutubeVideoEmbed } from "../../notes/media/embeds/YoutubeVideoEmbed.tsx";
import { MediaPlayer } from "../../notes/media/MediaPlayer.tsx";
import { ImageGallery } from "../../notes/media/pictures/ImageGallery.tsx";
import { WebPreview } from "../../notes/previews/WebPreview.tsx";
import { parseContent } from "../../notes/tokens/parseContent.ts";
import { hashtagParser, urlParser, websocketUrlParser } from "../../notes/tokens/parsers.ts";

const PARSERS = [urlParser, websocketUrlParser, hashtagParser];

interface ExternalContentViewProps {
  /** A web address, or any other id of something outside the network. */
  content: string;
  /** Loads media although the user wants none loaded. */
  mustLoadMedia?: boolean;
}

/** Something outside the network, as well as it can be shown from its id. */
export function ExternalContentView({ content, mustLoadMedia = false }: ExternalContentViewProps) {
  const node = useMemo(() => parseContent(content, PARSERS)[0], [content]);
  switch (node?.type) {
    case undefined:
      return null;
    case "url":
      return <WebPreview url={node.data} mustLoad={mustLoadMedia} />;
    case "x-post":
      return <XPostEmbed url={node.data} mustLoad={mustLoadMedia} embedded={false} />;
    case "youtube":
      return <YoutubeVideoEmbed url={node.data} mustLoad={mustLoadMedia} />;
    case "images":
      return <ImageGallery images={node.data.map((url) => ({ url }))} mustLoad={mustLoadMedia} />;
    case "media":
      return <MediaPlayer src={node.data} mustLoad={mustLoadMedia} />;
    case "websocket-url":
      return <RelayUrlLink url={node.data} />;
    case "hashtag":
      return <HashtagLink hashtag={node.data} />;
    default:
      return (
        <p className="external-content-text" dir="auto">
          {content}
        </p>
      );
  }
}
