import type { mastodon } from "masto";
import { parseURL, toUnicode } from "../util/domain.ts";
import { serverURL } from "../util/serverURL.ts";

export const getHost = (instance: string) => parseURL(serverURL(instance))?.host;

/**
 * Whether a server tells of one of its own people, by handle and by address. A stranger's is believed of nobody else: it could
 * put any words into their mouths.
 */
export function isFrom({ acct, url }: mastodon.v1.Account, instance: string): boolean {
  const host = getHost(instance);
  const [, domain = instance] = /^@?[^@]+@(.+)$/s.exec(acct) ?? [];
  return toUnicode(domain) === toUnicode(instance) && (parseURL(url)?.host ?? host) === host;
}
