/*
 * Counts how many places on the screen show each relay and tells `clientService` which relays are
 * there now. Whoever adds URLs has to remove the same ones later: a relay stays until its count is
 * back at zero.
 */
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { clientService } from "../services/singletons.ts";
import { CurrentRelaysContext } from "./contexts/CurrentRelaysContext.ts";

/** How often each relay is on the screen. */
type Counts = ReadonlyMap<string, number>;

function change(counts: Counts, urls: string[], difference: 1 | -1): Counts {
  const changed = new Map(counts);
  for (const url of urls) {
    // Two additions give 2, one removal leaves 1, and the next takes the relay out. Removing an
    // unknown URL gives -1, which is not stored, so a later addition still starts at 1.
    const count = (changed.get(url) ?? 0) + difference;
    if (count > 0) changed.set(url, count);
    else changed.delete(url);
  }
  return changed;
}

export function CurrentRelaysProvider({ children }: { children: ReactNode }) {
  const [counts, setCounts] = useState<Counts>(new Map());
  const relayUrls = useMemo(() => [...counts.keys()], [counts]);
  useEffect(() => clientService.setCurrentRelays(relayUrls), [relayUrls]);
  const [actions] = useState(() => ({
    addRelayUrls(urls: string[], isByLink = false) {
      // Relays that came by a link are counted like the others, but not passed to `allowLogins`.
      if (!isByLink) clientService.allowLogins(urls);
      setCounts((known) => change(known, urls, 1));
    },
    removeRelayUrls: (urls: string[]) => setCounts((known) => change(known, urls, -1)),
  }));
  const value = useMemo(() => ({ relayUrls, ...actions }), [relayUrls, actions]);
  return <CurrentRelaysContext value={value}>{children}</CurrentRelaysContext>;
}
