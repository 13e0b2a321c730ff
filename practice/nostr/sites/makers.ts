import { Answer, type Routes } from "../../shared/http.ts";
import type { Addresses } from "../addresses.ts";
import { RELAYS } from "../relays/network.ts";

/** The makers' own pages: collections of relays, and where the desktop builds would lie. */
export function createMakerRoutes(addresses: Addresses): Routes {
  const collect = (id: string, name: string, relays: { name: string }[]) => ({
    id,
    name,
    relays: relays.map((relay) => addresses.getRelayUrl(relay.name)),
  });
  return {
    "GET /collections.json": () => ({
      collections: [
        collect("town", "The town", [RELAYS.ordinary, RELAYS.second, RELAYS.third]),
        collect("words", "For readers", [RELAYS.picky, RELAYS.searching, RELAYS.third]),
        collect("abroad", "Away from home", [RELAYS.japanese, RELAYS.portuguese]),
        collect("patient", "For the patient", [RELAYS.slow, RELAYS.trending]),
      ],
    }),
    "GET /releases*": () =>
      Answer.page("Desktop builds", "<p>There is nothing to download in the practice network."),
  };
}
