import { createHash } from "node:crypto";

/** A content security policy: what each directive allows. */
export type Policy = Record<string, string>;

const SCRIPT = /<script([^>]*)>([\s\S]*?)<\/script>/g;

export function escapeAttribute(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
}

/** The element that holds the policy of a page, which also allows the scripts that stand in the page itself. */
export function writePolicy(policy: Policy, page: string): string {
  const inline = [...page.matchAll(SCRIPT)]
    .filter(([, attributes = ""]) => !attributes.includes("src="))
    .map(([, , code = ""]) => `'sha256-${createHash("sha256").update(code).digest("base64")}'`);
  const scripts = [policy["script-src"] ?? "'self'", ...new Set(inline)].join(" ");
  const content = Object.entries({ ...policy, "script-src": scripts })
    .map(([name, value]) => `${name} ${value}`)
    .join("; ");
  return `<meta http-equiv="Content-Security-Policy" content="${escapeAttribute(content)}">`;
}
