import Fuse from "fuse.js";
import { cleanServerName } from "../util/domain.ts";

const MAX_SUGGESTIONS = 10;

export interface ServerChoice {
  suggestions: string[];
  /** The server that submitting leads to. */
  chosen: string | undefined;
}

const isServerName = (name: string) => /^[^\s/\\@]+\.[^\s/\\@]+$/.test(name);

/** What a typed or pasted text means: a server, or the beginning of one among the known. */
export function chooseServer(text: string, servers: readonly string[]): ServerChoice {
  const name = cleanServerName(text);
  const suggestions = name
    ? new Fuse(servers, {}).search(name, { limit: MAX_SUGGESTIONS }).map(({ item }) => item)
    : [];
  const wanted = text.trim().toLowerCase();
  const chosen = isServerName(name)
    ? name
    : (suggestions[0] ?? (wanted ? servers.find((server) => server.includes(wanted)) : undefined));
  return { suggestions, chosen };
}
