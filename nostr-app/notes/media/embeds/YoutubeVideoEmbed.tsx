import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { ExternalLink } from "../../inline/ExternalLink.tsx";
import { ClickToLoad, useLastingMediaPermission } from "../ClickToLoad.tsx";
import { parseYoutubeUrl } from "./parseYoutubeUrl.ts";
import { YoutubePlayer } from "./YoutubePlayer.tsx";

interface EmbedProps {
  url: string;
  className?: string | undefined;
  /** Loads although the user wants no media loaded. */
  mustLoad?: boolean;
}

/** What an address of YouTube's leads to, to play in its place. */
export function YoutubeVideoEmbed({ url, className, mustLoad = false }: EmbedProps) {
  const t = useMessages();
  const [isAllowed, allow] = useLastingMediaPermission(url, mustLoad);
  const { videoId, isShort } = parseYoutubeUrl(url);
  if (!videoId) return <ExternalLink url={url} />;
  if (!isAllowed) return <ClickToLoad text={t("Click to load YouTube video")} onLoad={allow} />;
  return <YoutubePlayer videoId={videoId} isShort={isShort} className={className} />;
}
