import { type Policy, writePolicy } from "../../tools/build/policy.ts";

/** What the build puts in place of the marks `<!-- build:name -->` in a page. */
export type PageParts = Record<string, string>;

const MARK = /^[ \t]*<!-- build:([a-z-]+) -->$/gm;
const LOOPBACK = "http://localhost:* http://127.0.0.1:*";

/**
 * Plugins run in a frame with a policy of its own. Pictures, media and connections lead to any data server and
 * service; a page on the loopback host also reaches those beside it.
 */
const POLICY: Policy = {
  "default-src": "'self'",
  "script-src": "'self'",
  "style-src": "'self' 'unsafe-inline' blob:",
  "img-src": `'self' data: blob: https: ${LOOPBACK}`,
  "media-src": `'self' data: blob: https: ${LOOPBACK}`,
  "font-src": "'self' data: blob:",
  "connect-src": "* data: blob:",
  "worker-src": "'self' blob:",
  "frame-src": "'self' https:",
  "object-src": "'none'",
  "base-uri": "'none'",
  "form-action": "'self'",
};

/** JSON that may stand inside a script element. */
export function toScriptJson(value: unknown): string {
  return JSON.stringify(value).replaceAll("<", "\\u003c");
}

/** Fills in the marks of a page shell and last, from what then stands in it, its policy. */
export function writePage(shell: string, parts: PageParts): string {
  const page = shell
    .replace(MARK, (mark, name: string) => (name === "policy" ? mark : (parts[name] ?? "")))
    .replace(/\n\s*\n/g, "\n");
  return page.replace(MARK, () => writePolicy(POLICY, page));
}
