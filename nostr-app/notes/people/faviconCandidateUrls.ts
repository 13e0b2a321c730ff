import { parseTemplate } from "url-template";

const FALLBACK_PATHS = ["/favicon.ico", "/favicon.svg", "/favicon.png", "/apple-touch-icon.png"];

function expandTemplate(template: string, url: URL): string[] {
  const { href, origin, protocol, username, password, host, hostname, port, pathname, hash, search } = url;
  const parts = { href, origin, protocol, username, password, host, hostname, port, pathname, hash, search };
  try {
    return [parseTemplate(template).expand(parts)];
  } catch {
    return [];
  }
}

/** Where the picture of a site may lie, the likeliest address first. */
export function faviconCandidateUrls(template: string, siteUrl: string): string[] {
  if (!URL.canParse(siteUrl)) return [];
  const url = new URL(siteUrl);
  const fallbacks = FALLBACK_PATHS.map((path) => url.origin + path);
  // An empty template, or one that somebody is still writing, gives no address.
  const expanded = expandTemplate(template, url).filter((address) => URL.canParse(address));
  return [...new Set([...expanded, ...fallbacks])];
}
