import { memo } from "preact/compat";
import { useLayoutEffect, useRef } from "preact/hooks";
import { enhancePost } from "../../core/content/enhancePost.ts";
import { handleContentLinks } from "../../core/content/handleContentLinks.ts";
import { htmlToText } from "../../core/content/htmlToText.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { attempt } from "../../core/util/attempt.ts";

export interface PostContentProps {
  post: StoredStatus & { taggedCollections?: readonly { id: string; url: string }[] };
  instance?: string;
  previewMode?: boolean;
}

/** Where a press leads to the rest, only the first lines are seen. A post can be so long that the page stands still over it. */
const CUT = ":is(a, button) .status:not(.large) .content";
const LONGEST_CUT = 30_000;

/** Where the page's own font has no letters, the browser looks for another one at each word, or even at each letter. */
const FOREIGN_WORD = /[\u0530-\u1fff\u2e80-\uffff]+/g;
/** More than there is room for in the lines that are seen */
const MOST_FOREIGN_WORDS = 1000;

function cutContent(html: string): string {
  const beginning = html.slice(0, LONGEST_CUT);
  let count = 0;
  for (const { index } of beginning.matchAll(FOREIGN_WORD)) {
    if (++count > MOST_FOREIGN_WORDS) return beginning.slice(0, index);
  }
  return beginning;
}

/** The text of a post, with links that stay inside the client. */
export const PostContent = memo(({ post, instance, previewMode }: PostContentProps) => {
  const ref = useRef<HTMLDivElement>(null);
  const { content, emojis, language, mentions, url, taggedCollections } = post;
  const quotes = useEntry(states.statusQuotes, statusKey(post.id, instance));

  function markQuotes() {
    const addresses = new Set(quotes?.map((quote) => quote?.originalURL).filter(Boolean));
    for (const link of ref.current?.querySelectorAll("a") ?? []) {
      if (addresses.has(link.getAttribute("href") ?? "")) link.classList.add("is-quote");
    }
  }
  const mark = useRef(markQuotes);
  mark.current = markQuotes;

  useLayoutEffect(() => {
    let isWanted = true;
    function show(nodes: DocumentFragment) {
      if (!isWanted) return;
      for (const link of nodes.querySelectorAll("a.u-url[target='_blank']")) {
        if (!/^http/i.test(link.textContent?.trim() ?? "")) link.removeAttribute("target");
      }
      const element = ref.current;
      // With "auto" in force Chromium would look through all earlier paragraphs for each that comes.
      element?.removeAttribute("dir");
      element?.replaceChildren(nodes);
      element?.setAttribute("dir", "auto");
      mark.current();
    }
    const html = (ref.current?.closest(CUT) && content ? cutContent(content) : content) ?? "";
    // Long addresses make few lines. Higher than its place the post says that there is more.
    if (ref.current) ref.current.style.minHeight = html.length < (content?.length ?? 0) ? "41lh" : "";
    // What fails here would cost all posts that are drawn with this one their texts.
    const nodes = attempt(() => enhancePost(html, emojis));
    if (nodes instanceof DocumentFragment) show(nodes);
    else {
      // Its words are there at once, and stay when nothing more comes.
      ref.current?.replaceChildren(htmlToText(html));
      nodes?.then(show, () => {});
    }
    return () => {
      isWanted = false;
    };
  }, [content, emojis?.length]);

  useLayoutEffect(() => mark.current(), [quotes?.length]);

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
