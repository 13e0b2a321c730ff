/**
 * Decides whether a URL falls under a permission pattern written as text. matchesPattern parses
 * the text anew on each call, then compares scheme, host, port and path, and one mismatch is
 * enough to refuse. Query, fragment and user name play no part in the comparison, and nothing is
 * kept between calls.
 */
interface FetchPattern {
  scheme: string;
  host: string;
  /** Null allows every port. */
  port: string | null;
  path: string;
}

/** Names of this very machine, which may be reached without encryption. */
export function isLoopbackHost(host: string): boolean {
  // A URL's hostname keeps the brackets of an IPv6 address, so "[::1]" has to become "::1" before
  // it is compared.
  const name = host.toLowerCase().replace(/^\[/, "").replace(/\]$/, "");
  return (
    name === "localhost" ||
    name.endsWith(".localhost") ||
    name === "::1" ||
    /^127(?:\.[0-9]{1,3}){3}$/.test(name)
  );
}

/** The only schemes that a plugin may use. */
export function isFetchableScheme({ protocol, hostname }: URL): boolean {
  return protocol === "https:" || (protocol === "http:" && isLoopbackHost(hostname));
}

function splitHostPort(authority: string): { host: string; port: string | null } {
  // Colons inside brackets belong to the address, so the search starts after "]": "[::1]:80"
  // splits into "[::1]" and "80".
  const colon = authority.startsWith("[")
    ? authority.indexOf(":", authority.indexOf("]"))
    : authority.lastIndexOf(":");
  if (colon < 0) return { host: authority, port: null };
  return { host: authority.slice(0, colon), port: authority.slice(colon + 1) };
}

/** Reads `scheme://host:port/path`, of which port and path may be missing. */
function parsePattern(pattern: string): FetchPattern {
  const [scheme = "", ...rest] = pattern.split("://");
  if (rest.length === 0) throw new Error("no protocol found");
  if (scheme !== "https" && scheme !== "http") throw new Error("https required");
  const address = rest.join("://");
  const slash = address.indexOf("/");
  const authority = slash < 0 ? address : address.slice(0, slash);
  const { host, port } = splitHostPort(authority.toLowerCase());
  if (port !== null && !/^[0-9]+$/.test(port)) throw new Error("invalid port");
  if (!host) throw new Error("no host found");
  if (scheme === "http" && !isLoopbackHost(host)) throw new Error("http is only allowed for loopback hosts");
  // Without a path the whole host is meant, whereas a lone "/" matches just the root.
  return { scheme, host, port, path: slash < 0 ? "/*" : address.slice(slash) };
}

function hostMatches(host: string, pattern: string): boolean {
  if (!pattern.includes("*")) return host === pattern;
  // "*.example.com" leaves "example.com", which matches itself and its subdomains; the dot put
  // before it below keeps "badexample.com" out.
  const suffix = pattern.slice(2);
  if (!pattern.startsWith("*.") || !suffix || suffix.includes("*")) return false;
  return host === suffix || host.endsWith(`.${suffix}`);
}

function pathMatches(path: string, pattern: string): boolean {
  return pattern.endsWith("*") ? path.startsWith(pattern.slice(0, -1)) : path === pattern;
}

/**
 * URL drops a scheme's default port and leaves "", so it is filled in here for patterns that spell
 * out 443 or 80.
 */
const effectivePort = ({ port, protocol }: URL) => port || (protocol === "https:" ? "443" : "80");

/** One that can't be read matches nothing. */
export function matchesPattern(url: URL, text: string): boolean {
  let pattern: FetchPattern;
  try {
    pattern = parsePattern(text);
  } catch (error) {
    console.error(error);
    console.warn(`invalid permission: ${text}`);
    return false;
  }
  return (
    url.protocol === `${pattern.scheme}:` &&
    hostMatches(url.hostname.toLowerCase(), pattern.host) &&
    (pattern.port === null || pattern.port === effectivePort(url)) &&
    pathMatches(url.pathname, pattern.path)
  );
}
