import { settings } from "../../settings.ts";

const REPO_HOSTS = ["github", "tangled"] as const;

export interface RepoSpec {
  host: (typeof REPO_HOSTS)[number];
  /** Owner and name of the repository. */
  path: string;
}

/** Reads "owner/name", "github:owner/name" or "tangled:owner/name". */
export function parseRepoSpec(repo: string): RepoSpec {
  const colon = repo.indexOf(":");
  const hostName = colon < 0 ? "github" : repo.slice(0, colon);
  const host = REPO_HOSTS.find((known) => known === hostName);
  if (!host) throw new Error(`Unsupported plugin repo host "${hostName}"`);
  return { host, path: repo.slice(colon + 1) };
}

/** The repository's page for people. */
export function repoWebUrl(repo: string): string {
  const { host, path } = parseRepoSpec(repo);
  const [hostName] = host === "github" ? settings.githubHostNames : settings.tangledHostNames;
  return `https://${hostName}/${path}`;
}
