import { createHash } from "node:crypto";

/** What the build puts in place of the marks `<!-- build:name -->` in a page. */
export type PageParts = Record<string, string>;

const MARK = /^[ \t]*<!-- build:([a-z-]+) -->$/gm;
const SCRIPT = /<script([^>]*)>([\s\S]*?)<\/script>/g;

export function escapeAttribute(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
}

/** JSON that may stand inside a script element. */
export function toScriptJson(value: unknown): string {
  return JSON.stringify(value).replaceAll("<", "\\u003c");
}

/**
 * Plugins run in a frame with a policy of its own. Pictures, media and connections lead to any data server and
 * service; a page on the loopback host also reaches those beside it.
 */
function writePolicy(page: string): string {
  const inline = [...page.matchAll(SCRIPT)]
    .filter(([, attributes = ""]) => !attributes.includes("src="))
    .map(([, , code = ""]) => `'sha256-${createHash("sha256").update(code).digest("base64")}'`);
  const loopback = "http://localhost:* http://127.0.0.1:*";
  const policy = {
    "default-src": "'self'",
    "script-src": ["'self'", ...new Set(inline)].join(" "),
    "style-src": "'self' 'unsafe-inline' blob:",
    "img-src": `'self' data: blob: https: ${loopback}`,
    "media-src": `'self' data: blob: https: ${loopback}`,
    "font-src": "'self' data: blob:",
    "connect-src": "* data: blob:",
    "worker-src": "'self' blob:",
    "frame-src": "'self' https:",
    "object-src": "'none'",
    "base-uri": "'none'",
    "form-action": "'self'",
  };
  return Object.entries(policy)
    .map(([name, value]) => `${name} ${value}`)
    .join("; ");
}

/** Fills in the marks of a page shell and last, from what then stands in it, its policy. */
export function writePage(shell: string, parts: PageParts): string {
  const page = shell
    .replace(MARK, (mark, name: string) => (name === "policy" ? mark : (parts[name] ?? "")))
    .replace(/\n\s*\n/g, "\n");
  const policy = `<meta http-equiv="Content-Security-Policy" content="${escapeAttribute(writePolicy(page))}">`;
  return page.replace(MARK, () => policy);
}
