import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { X_URL_REGEX } from "../../../services/constants/patterns.ts";
import { ExternalLink } from "../../inline/ExternalLink.tsx";
import { ClickToLoad, useLastingMediaPermission } from "../ClickToLoad.tsx";
import { XPost } from "./XPost.tsx";

interface XPostEmbedProps {
  url: string;
  className?: string | undefined;
  /** Loads although the user wants no media loaded. */
  mustLoad?: boolean;
  /** Leads on to what people of this network say about it. */
  embedded?: boolean;
}

/** The post that an address of X's leads to. */
export function XPostEmbed({ url, className, mustLoad = false, embedded = true }: XPostEmbedProps) {
  const t = useMessages();
  const [isAllowed, allow] = useLastingMediaPermission(url, mustLoad);
  const tweetId = X_URL_REGEX.exec(url)?.[3];
  if (!tweetId) return <ExternalLink url={url} />;
  if (!isAllowed) return <ClickToLoad text={t("Click to load X post")} onLoad={allow} />;
  return <XPost tweetId={tweetId} url={url} className={className} embedded={embedded} />;
}
