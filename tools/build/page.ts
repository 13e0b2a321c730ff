import { createHash } from "node:crypto";
import { build } from "esbuild";

/** What the build puts in place of the marks `<!-- build:name -->` in a page. */
export type PageParts = Record<string, string>;

const MARK = /^[ \t]*<!-- build:([a-z-]+) -->$/gm;
const SCRIPT = /<script([^>]*)>([^]*?)<\/script>/g;

export function escapeAttribute(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
}

/** JSON that may stand inside a script element. */
export function toScriptJson(value: unknown): string {
  return JSON.stringify(value).replaceAll("<", "\\u003c");
}

/**
 * A script that must run at once can't wait for modules. It may still be written as one: it is bundled with all
 * that it imports, and the bundle stands in the page.
 */
async function bundleScript(source: string, folder: string): Promise<string> {
  const { outputFiles } = await build({
    stdin: { contents: source, resolveDir: folder, loader: "ts" },
    bundle: true,
    write: false,
    format: "iife",
    target: "es2023",
    minify: true,
  });
  return (outputFiles[0]?.text ?? "").trim();
}

async function replaceAsync(
  text: string,
  pattern: RegExp,
  replace: (match: RegExpMatchArray) => Promise<string>,
): Promise<string> {
  const replaced = await Promise.all([...text.matchAll(pattern)].map(replace));
  return text.replace(pattern, () => replaced.shift() ?? "");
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

/** Fills in a page shell: its marks, its ordinary scripts and last, from what then stands there, its policy. */
export async function writePage(shell: string, folder: string, parts: PageParts): Promise<string> {
  const bundled = await replaceAsync(shell, SCRIPT, async ([script, attributes = "", code = ""]) =>
    attributes.includes("module") || !code.includes("import ")
      ? script
      : `<script${attributes}>${await bundleScript(code, folder)}</script>`,
  );
  const filled = bundled.replace(MARK, (mark, name: string) =>
    name === "policy" ? mark : (parts[name] ?? ""),
  );
  const policy = `<meta http-equiv="Content-Security-Policy" content="${escapeAttribute(writePolicy(filled))}">`;
  return filled.replace(MARK, () => policy).replace(/\n\s*\n/g, "\n");
}
