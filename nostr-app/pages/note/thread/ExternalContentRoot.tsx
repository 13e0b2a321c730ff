/*
 * Draws the subject of a thread as a link labelled with the subject's own identifier, and puts a
 * web preview above it when that identifier is an http or https address. Other identifiers get the
 * link alone.
 */
import { MessagesSquare } from "lucide-react";
import { parseYoutubeUrl } from "../../../notes/media/embeds/parseYoutubeUrl.ts";
import { WebPreview } from "../../../notes/previews/WebPreview.tsx";
import { toExternalContent } from "../../../services/links.ts";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";
import "./thread.css";

const VIDEO_PICTURES_URL = "https://img.youtube.com";

function getVideoPicture(url: string): string | undefined {
  const { videoId } = parseYoutubeUrl(url);
  // Without a video id the falsy value itself comes back, and the caller then passes no fallback
  // picture; an id of abc gives a path of /vi/abc/hqdefault.jpg.
  return videoId && `${VIDEO_PICTURES_URL}/vi/${videoId}/hqdefault.jpg`;
}

/** What a thread is about when that is nothing of this network. It leads to all that people say about it. */
export function ExternalContentRoot({ id }: { id: string }) {
  const picture = getVideoPicture(id);
  return (
    <div className="external-root">
      {/^https?:\/\//i.test(id) && <WebPreview url={id} {...(picture && { fallbackImage: picture })} />}
      <SecondaryPageLink to={toExternalContent(id)} className="external-root-link">
        <MessagesSquare aria-hidden />
        <span dir="auto">{id}</span>
      </SecondaryPageLink>
    </div>
  );
}
