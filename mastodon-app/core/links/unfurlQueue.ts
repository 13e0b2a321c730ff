import PQueue from "p-queue";
import { waitForRateLimit } from "../api/rateLimits.ts";
import type { UnfurledLink } from "../state/states.ts";
import { unfurlCollectionLink } from "./unfurlCollectionLink.ts";
import { getKnownPostLink, unfurlMastodonLink } from "./unfurlMastodonLink.ts";

type Lookup = Promise<UnfurledLink | undefined>;

/** A timeline full of links asks the user's server for one of them a second. */
export const unfurlQueue = new PQueue({ concurrency: 1, interval: 1000, intervalCap: 1 });

/** Lookups that are waiting or under way, by server and link: several posts may have the same one. */
const lookups = new Map<string, Lookup>();

/** `unfurlMastodonLink` in its turn. The signal takes back a lookup that has not begun. */
export function unfurlMastodonLinkQueued(instance: string, link: string, signal?: AbortSignal): Lookup {
  const known = getKnownPostLink(instance, link);
  if (known !== undefined) return Promise.resolve(known ?? undefined);
  return lookUp(`${instance} ${link}`, instance, () => unfurlMastodonLink(instance, link), signal);
}

/** `unfurlCollectionLink` in its turn. */
export function unfurlCollectionLinkQueued(instance: string, link: string): Lookup {
  return lookUp(`${instance} ${link}`, instance, () => unfurlCollectionLink(link));
}

function lookUp(key: string, instance: string, work: () => Lookup, signal?: AbortSignal): Lookup {
  const underWay = lookups.get(key);
  if (underWay && !signal) return underWay;
  const run = async () => {
    await waitForRateLimit(instance);
    return work();
  };
  const lookup = unfurlQueue
    .add(run, { signal })
    .then((result) => result ?? undefined)
    .catch(() => undefined);
  if (!signal) {
    lookups.set(key, lookup);
    void lookup.then(() => lookups.delete(key));
  }
  return lookup;
}
