/*
 * Shows a post in a frame served by X and fits the frame to the height it reports. Far from the
 * view only a placeholder is drawn; close to it the frame mounts and listens for messages.
 * Reported heights go into a map shared by all posts, from which placeholders and new frames take
 * their first height. If no rendered post is reported in time, a link stands in.
 */
import { MessageCircle } from "lucide-react";
import { memo, useEffect, useRef, useState } from "react";
import { useTheme } from "../../../providers/contexts/ThemeContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { config } from "../../../services/config.ts";
import { toExternalContent } from "../../../services/links.ts";
import { BoundedMap } from "../../../services/util/boundedMap.ts";
import { supportsHover } from "../../../services/util/device.ts";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { useIsNear } from "../../../ui/lists/useIsNear.ts";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import { Skeleton } from "../../../ui/Skeleton.tsx";
import { ExternalLink } from "../../inline/ExternalLink.tsx";
import { readXReport } from "./readXReport.ts";
import "./XPost.css";

/**
 * Also the height of a post that has never reported one.
 */
const MIN_HEIGHT = 225;
const MAX_HEIGHT = 1000;
/** By the posts' ids: what comes back into a list takes its place at once. */
const knownHeights = new BoundedMap<string, number>({ maxSize: 500 });
/** Many networks and browsers let nothing of X through. */
const ANSWERS_WITHIN_MS = 15_000;

interface XPostProps {
  tweetId: string;
  url: string;
  className?: string | undefined;
  /**
   * False leaves out the button that leads to the comments.
   */
  embedded?: boolean;
}

/** A post of X's, in the frame that X fills. */
export const XPost = memo(function XPost(props: XPostProps) {
  const { theme } = useTheme();
  const box = useRef<HTMLDivElement>(null);
  const isNear = useIsNear(box);
  if (!isNear) {
    // Taking the remembered height keeps the list from shifting when the frame comes and goes.
    const height = knownHeights.get(props.tweetId) ?? MIN_HEIGHT;
    return (
      <div ref={box} className={joinClasses("x-post", props.className)} style={{ height }}>
        <Skeleton className="x-post-skeleton" />
      </div>
    );
  }
  // The frame is asked for one of two themes, so every theme but the light one counts as dark.
  const frameTheme = theme === "light" ? "light" : "dark";
  // A change of theme loads a new frame, and the key makes its rendered and late states start over
  // with it.
  return <PostFrame key={`${props.tweetId} ${frameTheme}`} theme={frameTheme} {...props} />;
});

function PostFrame({ tweetId, url, className, embedded = true, theme }: XPostProps & { theme: string }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const frame = useRef<HTMLIFrameElement>(null);
  const [height, setHeight] = useState(() => knownHeights.get(tweetId) ?? MIN_HEIGHT);
  const [isRendered, setIsRendered] = useState(false);
  const [isLate, setIsLate] = useState(false);

  useEffect(() => {
    function handleMessage({ origin, source, data }: MessageEvent<unknown>) {
      // The origin alone isn't enough: several posts on one page share it, and each must take only
      // what its own frame sends.
      if (origin !== config.xEmbedOrigin || source !== frame.current?.contentWindow) return;
      const report = readXReport(data);
      if (report.isRendered) setIsRendered(true);
      // A report may tell of the rendering without a height; the current height then stays.
      if (report.height === undefined) return;
      // Rounded up so that nothing is cut off, then kept within the bounds: 612.3 becomes 613, 80
      // becomes 225 and 1400 becomes 1000.
      const reported = Math.min(MAX_HEIGHT, Math.max(MIN_HEIGHT, Math.ceil(report.height)));
      knownHeights.set(tweetId, reported);
      setHeight(reported);
    }
    window.addEventListener("message", handleMessage);
    // Runs on even after the post has rendered, which does no harm: `isLate` matters only while
    // `isRendered` is false. A post that renders after the wait still replaces the link.
    const timer = setTimeout(() => setIsLate(true), ANSWERS_WITHIN_MS);
    return () => {
      clearTimeout(timer);
      window.removeEventListener("message", handleMessage);
    };
  }, [tweetId]);

  const query = new URLSearchParams({
    dnt: "true",
    frame: "false",
    hideCard: "false",
    hideThread: "true",
    id: tweetId,
    theme,
    width: "550px",
  });
  return (
    <div className={joinClasses("x-post", className)}>
      <iframe
        ref={frame}
        src={`${config.xEmbedOrigin}/embed/Tweet.html?${query}`}
        title={t("X post")}
        sandbox="allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox"
        scrolling="no"
        style={{ height: height + 1 }}
      />
      {!isRendered && !isLate && <Skeleton className="x-post-skeleton" />}
      {!isRendered && isLate && (
        <div className="x-post-late">
          <ExternalLink url={url} justOpenLink />
        </div>
      )}
      {isRendered && embedded && supportsHover() && (
        <button
          type="button"
          className="x-post-comments"
          onClick={(event) => {
            // Keeps the press from also reaching the card around the post.
            event.stopPropagation();
            push(toExternalContent(url));
          }}
        >
          <MessageCircle aria-hidden />
          {t("View Nostr comments")}
        </button>
      )}
    </div>
  );
}
