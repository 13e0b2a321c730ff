import type { mastodon } from "masto";
import { hashtagRoute } from "../../core/content/hashtagRoute.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { isSameWord } from "../../core/util/isSameWord.ts";
import { memoize } from "../../core/util/memoize.ts";
import { parseInert } from "../../core/util/parseInert.ts";

const SIGN = /^[\s\S]*?(?:[#＃]|\uFE0F|\u20E3)+/;
const getCollator = memoize(() => new Intl.Collator(undefined, { usage: "search", sensitivity: "base" }));

/** The hashtags that a post has and its text doesn't show. */
function findHiddenTags<Tag extends { name: string }>(tags: readonly Tag[], content: string): readonly Tag[] {
  if (!/[#＃]/.test(content)) return tags;
  const links = [...parseInert(content).querySelectorAll("a[href]")];
  const shown = links
    .filter(
      (link) => link.className.includes("hashtag") || /^[#＃][^#＃]+$/.test(link.textContent?.trim() ?? ""),
    )
    .map((link) => (link.textContent ?? "").replace(SIGN, "").trim());
  return tags.filter(({ name }) => !shown.some((one) => isSameWord(one, name, getCollator)));
}

export function StatusTags({ tags, content }: { tags?: readonly mastodon.v1.Tag[]; content: string }) {
  const hidden = tags?.length ? findHiddenTags(tags, content) : [];
  if (hidden.length === 0) return null;
  return (
    <div class="status-tags">
      {hidden.map(({ name }) => (
        <Link key={name} to={hashtagRoute(name)} class="bidi-isolate">
          <span class="insignificant">#</span>
          {name}
        </Link>
      ))}
    </div>
  );
}
