import { toReachableUrl } from "./practiceNames.ts";
import { toHttpUrl } from "./urlTests.ts";

const LOCAL_ADDRESS = /^(localhost[:/]|127\.|192\.168\.)/;

/** One text for all ways to write an address; "" for one that can't be read. */
function normalize(text: string, defaultScheme: string, schemes: Record<string, string>): string {
  const address = text.trim();
  try {
    const parsed = new URL(address.includes("://") ? address : `${defaultScheme}://${address}`);
    // Some browsers make a name of any words, with "%20" in it.
    if (parsed.hostname.includes("%")) throw new Error("Not a host name");
    parsed.protocol = schemes[parsed.protocol] ?? parsed.protocol;
    const url = toReachableUrl(parsed);
    url.pathname = url.pathname.replace(/\/+/g, "/").replace(/\/$/, "");
    url.searchParams.sort();
    url.hash = "";
    return url.href;
  } catch {
    console.warn("Invalid URL:", text);
    return "";
  }
}

/**
 * The one form in which relay addresses are stored and compared, or "". Schemes other than http and ws stay as they
 * are: who needs a relay asks `isWebsocketUrl` besides.
 */
export function normalizeUrl(text: string): string {
  const defaultScheme = LOCAL_ADDRESS.test(text.trim()) ? "ws" : "wss";
  return normalize(text, defaultScheme, { "https:": "wss:", "http:": "ws:" });
}

/** The one form of web addresses, which always begins with http or https, or "". */
export function normalizeHttpUrl(text: string): string {
  const url = normalize(text, "https", { "wss:": "https:", "ws:": "http:" });
  return /^https?:/.test(url) ? url : "";
}

/**
 * A web address that leads where its author wants, or "". Without a scheme it gets "https://", but for servers on one's own
 * network, which hardly ever have a certificate.
 */
export function completeHttpUrl(text: string): string {
  if (!normalizeHttpUrl(text)) return "";
  const address = text.trim();
  const scheme = LOCAL_ADDRESS.test(address) ? "http" : "https";
  return toHttpUrl(address.includes("://") ? address : `${scheme}://${address}`) ?? "";
}

/** Loopback and private networks, whose addresses mean nothing to others. */
export function isLocalNetworkUrl(text: string): boolean {
  if (!URL.canParse(text)) return false;
  const { hostname } = new URL(text);
  if (hostname === "localhost" || hostname.endsWith(".local")) return true;
  if (hostname.startsWith("[")) return /^\[(::1\]|fe80:|fc|fd)/.test(hostname);
  return /^(127\.0\.0\.1$|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)[\d.]*$/.test(hostname);
}

/** The UTF-8 bytes of one character beyond ASCII, as addresses write them. */
const CODED_LETTER =
  /%[cd][\da-f]%[89ab][\da-f]|%e[\da-f](?:%[89ab][\da-f]){2}|%f[0-4](?:%[89ab][\da-f]){3}/gi;
/** Blanks and what is invisible or turns the direction: shown as it is, it could hide where a link leads. */
const UNSEEN = /[\p{Z}\p{C}\p{Default_Ignorable_Code_Point}\u2800]/u;

function decodeLetter(code: string): string {
  try {
    const letter = decodeURIComponent(code);
    return UNSEEN.test(letter) ? code : letter;
  } catch {
    return code;
  }
}

/** No letter is cut off from its marks. */
function cut(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  let kept = "";
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    if (kept.length + segment.length > maxLength - 3) break;
    kept += segment;
  }
  return `${kept}...`;
}

/** Host and path for people to read, at most `maxLength` characters. */
export function shortenUrl(text: string, maxLength = 40): string {
  if (!URL.canParse(text)) return cut(text.replace(/^https?:\/\//, "").replace(/^www\./, ""), maxLength);
  const { hostname, pathname } = new URL(text);
  const host = hostname.replace(/^www\./, "");
  if (host.length > maxLength - 3) return `${host.slice(0, maxLength - 3)}...`;
  return cut(host + pathname.replace(/\/$/, "").replace(CODED_LETTER, decodeLetter), maxLength);
}
