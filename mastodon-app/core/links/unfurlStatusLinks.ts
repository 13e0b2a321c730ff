import { clientApi } from "../api/clients.ts";
import { type StoredStatus, states, type UnfurledLink } from "../state/states.ts";
import { statusKey } from "../state/statuses.ts";
import { parseInert } from "../util/parseInert.ts";
import { isMastodonLinkMaybe, parseCollectionLink } from "./linkShapes.ts";
import { getKnownPostLink } from "./unfurlMastodonLink.ts";
import { unfurlCollectionLinkQueued, unfurlMastodonLinkQueued, unfurlQueue } from "./unfurlQueue.ts";

/**
 * What one post is worth, with all that its links lead to: a server can make up posts without end, each with a link to
 * the next, and the user's own server answers only so often.
 */
const MAX_LOOKUPS = 20;

/**
 * So many may wait, at one a second. An answered post can have thousands of links below it, and would keep the user's server
 * from answering anything else for hours.
 */
const MOST_WAITING = 100;

/**
 * The links that a post has been given a lookup for, by its key, however often it is edited. All posts behind one share the
 * same.
 */
const allowances = new Map<string, Set<string>>();

function mayLookUp(link: string, allowance: Set<string>): boolean {
  if (!allowance.has(link) && allowance.size >= MAX_LOOKUPS) return false;
  if (unfurlQueue.size >= MOST_WAITING) return false;
  allowance.add(link);
  return true;
}

/**
 * Looks for other posts behind the links of a post, and shows those as its quotes.
 * @param quotedBy shares its lookups with the post
 */
export function unfurlStatusLinks(post: StoredStatus, instance?: string, quotedBy?: StoredStatus): void {
  const key = statusKey(post.id, instance);
  if (!key || !/<a/i.test(post.content ?? "")) return;
  const { instance: server } = clientApi();
  const shared = allowances.get(statusKey(quotedBy?.id, instance) ?? "");
  const allowance = allowances.get(key) ?? shared ?? new Set();
  allowances.set(key, allowance);
  for (const [position, link] of findPostLinks(post).entries()) {
    if (getKnownPostLink(server, link) === undefined && !mayLookUp(link, allowance)) continue;
    if (parseCollectionLink(link)) void unfurlCollectionLinkQueued(server, link);
    else {
      void unfurlMastodonLinkQueued(server, link).then((result) => {
        const found = statusKey(result?.id, result?.instance);
        if (found && found !== key && !allowances.has(found)) allowances.set(found, allowance);
        // An edit may have taken the link out meanwhile.
        const { content } = states.statuses[key] ?? post;
        if (result && result.id !== post.id && content === post.content) addQuote(key, position, result);
      });
    }
  }
}

/** The addresses as the post has them; under these the results are kept and looked up. */
function findPostLinks({ content, url, uri }: StoredStatus): string[] {
  const links = parseInert(content).querySelectorAll("a[href]:not(.u-url, .mention, .hashtag)");
  return [...links]
    .map((link) => link.getAttribute("href") ?? "")
    .filter((link) => link !== url && link !== uri && isMastodonLinkMaybe(link));
}

/** Results come in any order; each has its own place. */
function addQuote(key: string, position: number, quote: UnfurledLink): void {
  const quotes = [...(states.statusQuotes[key] ?? [])];
  if (quotes[position]) return;
  quotes[position] = quote;
  states.statusQuotes[key] = quotes;
}
