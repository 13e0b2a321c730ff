import { memo } from "preact/compat";
import { useLayoutEffect, useRef } from "preact/hooks";
import { enhanceContent } from "../../core/content/enhanceContent.ts";
import { handleContentLinks } from "../../core/content/handleContentLinks.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";

export interface PostContentProps {
  post: StoredStatus & { taggedCollections?: readonly { id: string; url: string }[] };
  instance?: string;
  previewMode?: boolean;
}

/** The text of a post, with links that stay inside the client. */
export const PostContent = memo(({ post, instance, previewMode }: PostContentProps) => {
  const ref = useRef<HTMLDivElement>(null);
  const { content, emojis, language, mentions, url, taggedCollections } = post;
  const quotes = useEntry(states.statusQuotes, statusKey(post.id, instance));

  useLayoutEffect(() => {
    const nodes = enhanceContent(content ?? "", { emojis, returnDOM: true });
    for (const link of nodes.querySelectorAll("a.u-url[target='_blank']")) {
      if (!/^http/i.test(link.textContent?.trim() ?? "")) link.removeAttribute("target");
    }
    ref.current?.replaceChildren(nodes);
  }, [content, emojis?.length]);

  useLayoutEffect(() => {
    const addresses = new Set(quotes?.map((quote) => quote?.originalURL).filter(Boolean));
    for (const link of ref.current?.querySelectorAll("a") ?? []) {
      if (addresses.has(link.getAttribute("href") ?? "")) link.classList.add("is-quote");
    }
  }, [quotes?.length, content, emojis?.length]);

  return (
    // The links within take the keys themselves.
    // biome-ignore lint/a11y/noStaticElementInteractions: presses on links bubble up to here
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      ref={ref}
      class="inner-content"
      lang={language ?? undefined}
      dir="auto"
      onClick={handleContentLinks({ mentions, instance, previewMode, statusURL: url, taggedCollections })}
    />
  );
});
