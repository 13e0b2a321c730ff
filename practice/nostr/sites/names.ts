import { Answer, type Routes } from "../../shared/http.ts";
import { people } from "../seed/people.ts";
import { getDomainName } from "../seed/profiles.ts";
import { createKey, getPublicKey } from "../signing.ts";
import { drawIcon } from "./portraits.ts";

/** What every host of the network answers: its icon, and who may call themselves after it. */
export function createNameRoutes(): Routes {
  return {
    "GET /.well-known/nostr.json"({ site, query }) {
      const wanted = query.get("name");
      const names = people
        .filter(({ domain }) => domain === site)
        .map((person) => [getDomainName(person), getPublicKey(createKey(person.name))])
        .filter(([name]) => wanted === null || name === wanted);
      return names.length > 0 ? { names: Object.fromEntries(names) } : new Answer(404, { names: {} });
    },
    "GET /favicon.ico": ({ site }) => drawIcon(site),
    "GET /favicon.svg": ({ site }) => drawIcon(site),
  };
}
