import { MastoHttpError, type mastodon } from "masto";
import { clientApi } from "../api/clients.ts";
import { nullIfMissing } from "../api/isMissing.ts";
import { LoginRequiredError } from "../api/pageLogin.ts";
import { states, type UnfurledLink } from "../state/states.ts";
import { getQuotedStatus, saveStatus } from "../state/statuses.ts";
import { getDomain, parseURL } from "../util/domain.ts";
import { wait } from "../util/wait.ts";
import { isFrom } from "./isFrom.ts";
import { extractStatusID, isForeignLink, toPostAddress } from "./linkShapes.ts";

/** How long the user's own server may look for a post that its own server shows as well. */
const SEARCH_LEAD_MS = 3000;
const LOOKUP_TIMEOUT_MS = 10_000;

/** Links that lead to no post. Each is tried once while the page is open. */
const failedLinks = new Set<string>();

interface FoundPost {
  post: mastodon.v1.Status;
  /** The server under whose id the post was found. */
  instance: string;
}

/** What an earlier lookup has found; null when it found nothing. */
export function getKnownPostLink(instance: string, link: string): UnfurledLink | null | undefined {
  if (isForeignLink(link) || failedLinks.has(link)) return null;
  const known = states.unfurledLinks[link];
  return known?.url.includes(`${instance}/`) ? known : undefined;
}

/**
 * Finds the post behind a link, best as the user's own server knows it, because there one can answer and boost it.
 * Gives nothing where there is none.
 */
export async function unfurlMastodonLink(instance: string, link: string): Promise<UnfurledLink | undefined> {
  const known = getKnownPostLink(instance, link);
  if (known !== undefined) return known ?? undefined;
  const address = toPostAddress(link);
  const url = parseURL(address);
  if (!url?.host) return undefined;
  try {
    const [found, state] = await Promise.race([
      findPost(instance, url, address).then(
        async (found) => [found, await findBarredState(instance, found)] as const,
      ),
      failAfter(LOOKUP_TIMEOUT_MS),
    ]);
    const { id, account } = found.post;
    const result: UnfurledLink = {
      id,
      instance: found.instance,
      url: `/${found.instance}/s/${id}`,
      originalURL: link,
      originalDomain: getDomain(link),
      ...(state && { state, account }),
      ...(address !== link && { canonicalURL: address, canonicalDomain: getDomain(address) }),
    };
    states.unfurledLinks[link] = result;
    saveStatus(found.post, found.instance, { skipThreading: true });
    return result;
  } catch (error) {
    if (!mayPassLater(error)) failedLinks.add(link);
    return undefined;
  }
}

async function findPost(own: string, url: URL, address: string, isSource = false): Promise<FoundPost> {
  const search = searchPost(own, address);
  const id = extractStatusID(url.pathname);
  if (!id) return search;
  const fetched = fetchPost(url.host, id).then((found) => {
    const source = findSource(found, own);
    if (!source) return found.instance === own ? found : leaveOutHearsay(found);
    if (isSource) throw new Error("No results");
    return findPost(own, source, source.href, true);
  });
  // Whichever loses is nobody's concern.
  for (const attempt of [search, fetched]) attempt.catch(() => {});
  const inTime = await Promise.race([search, wait(SEARCH_LEAD_MS)]).catch(() => undefined);
  return inTime ?? fetched.catch(() => search);
}

async function fetchPost(instance: string, id: string): Promise<FoundPost> {
  const post = await clientApi({ instance }).masto.v1.statuses.$select(id).fetch();
  if (!post?.id) throw new Error("No results");
  return { post: post.reblog ?? post, instance };
}

/**
 * Where to ask for a post that a stranger's server has shown of another one's people. Honest ones show such posts, too, as
 * links copied in a web client name the reader's server.
 */
function findSource({ post, instance }: FoundPost, own: string): URL | undefined {
  if (isFrom(post.account, instance) || instance === own) return undefined;
  const source = parseURL(post.url ?? post.uri);
  if (!source) throw new Error("No results");
  return source;
}

function quotesOthers(post: mastodon.v1.Status, instance: string): boolean {
  const quoted = getQuotedStatus(post);
  return Boolean(quoted && (!isFrom(quoted.account, instance) || quotesOthers(quoted, instance)));
}

/** Nor is a stranger's server believed whom its people quote. The text links to the quoted post, which is looked for as well. */
const leaveOutHearsay = ({ post, instance }: FoundPost): FoundPost => ({
  post: quotesOthers(post, instance) ? { ...post, quote: null } : post,
  instance,
});

/** Servers that also search the words of posts find those, too, that only mention an address. */
export function leaveOutMentions<Post extends Pick<mastodon.v1.Status, "url" | "uri" | "content">>(
  posts: readonly Post[],
  address: string,
): Post[] {
  return posts.filter(
    ({ url, uri, content }) => url === address || uri === address || !content.includes(address),
  );
}

/** Finds the post at an address as one of the user's servers has it. Throws where there is none. */
export async function searchPost(instance: string, address: string): Promise<FoundPost> {
  const { masto } = clientApi({ instance });
  const { statuses } = await masto.v2.search.list({ q: address, type: "statuses", resolve: true, limit: 1 });
  const [post, ...others] = leaveOutMentions(statuses, address);
  if (!post || others.length > 0) throw new Error("No results");
  return { post, instance };
}

/** Servers find posts of people whom the user has muted or blocked, too. Gives what they say of a quote of such a post. */
async function findBarredState(own: string, { post, instance }: FoundPost): Promise<string | undefined> {
  const { masto, authenticated } = clientApi({ instance: own });
  if (!authenticated) return undefined;
  const { accounts } = masto.v1;
  async function lookUpAuthor() {
    const { acct } = post.account;
    return accounts.lookup({ acct: acct.includes("@") ? acct : `${acct}@${instance}` });
  }
  // Whom the user's server doesn't know, nobody there has muted or blocked.
  const known = instance === own ? post.account : await nullIfMissing(lookUpAuthor());
  const [relationship] = known ? await accounts.relationships.fetch({ id: [known.id] }) : [];
  if (relationship?.blocking) return "blocked_account";
  if (relationship?.domainBlocking) return "blocked_domain";
  return relationship?.muting ? "muted_account" : undefined;
}

async function failAfter(milliseconds: number): Promise<never> {
  await wait(milliseconds);
  throw new Error("No answer");
}

/** Without a network, or when the server answers nobody so often, a failure tells nothing about the link. */
function mayPassLater(error: unknown): boolean {
  return (
    error instanceof TypeError ||
    error instanceof LoginRequiredError ||
    (error instanceof MastoHttpError && error.statusCode === 429)
  );
}
