import { settings } from "../../settings.ts";

/** A repository as plugins' entries name it: "owner/name", or "tangled:owner/name". Null for any other address. */
export function parseRepoUrl(address: unknown): string | null {
  if (typeof address !== "string" || !URL.canParse(address.trim())) return null;
  const { protocol, hostname, pathname } = new URL(address.trim());
  if (protocol !== "https:" && protocol !== "http:") return null;
  const [owner, repository = ""] = pathname.split("/").filter(Boolean);
  const name = repository.replace(/\.git$/, "");
  if (!owner || !name) return null;
  if (settings.githubHostNames.includes(hostname)) return `${owner}/${name}`;
  if (settings.tangledHostNames.includes(hostname)) return `tangled:${owner}/${name}`;
  return null;
}
