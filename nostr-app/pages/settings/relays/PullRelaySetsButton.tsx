/*
 * Offers relay sets of the logged-in user for adding to the favorite relays. The button opens a
 * dialog whose body looks up relay set events by that pubkey, lets findRelaySets reduce them to
 * sets not yet in the list, and shows a card for each. Ticked cards live as ids in local state,
 * and pulling hands the matching events, not the parsed sets, to the favorite relays context. The
 * body is keyed by pubkey, so another account starts with nothing selected.
 */
import { CloudDownload } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { Relaysets } from "nostr-tools/kinds";
import { useState } from "react";
import { RelaySetCard } from "../../../feeds/switcher/RelaySetCard.tsx";
import { useFavoriteRelays } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { NoAnswerError } from "../../../services/client/lookups/lookUp.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../../services/relays/relayUrls.ts";
import { clientService } from "../../../services/singletons.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { ResponsiveDialog } from "../../../ui/overlays/ResponsiveDialog.tsx";
import { findRelaySets } from "./findRelaySets.ts";
import "./relaySettings.css";

/**
 * Caps the user's own write relays and not the default ones, which are added after the cut. With
 * six write relays the first four are asked, plus the defaults.
 */
const MAX_WRITE_RELAYS = 4;
const MAX_SETS = 50;

/** Brings back relay sets that the user made elsewhere, or has taken off the list. */
export function PullRelaySetsButton() {
  const t = useMessages();
  const { pubkey } = useNostr();
  const [isOpen, setIsOpen] = useState(false);
  const title = t("Select the relay sets you want to pull");
  return (
    <>
      <Button variant="link" size="sm" disabled={!pubkey} onClick={() => setIsOpen(true)}>
        <CloudDownload aria-hidden />
        {t("Pull relay sets")}
      </Button>
      <ResponsiveDialog open={isOpen} onOpenChange={setIsOpen} title={title}>
        {pubkey && (
          <div className="relay-sets-pull">
            <h2>{title}</h2>
            <PullRelaySetsDialog key={pubkey} pubkey={pubkey} close={() => setIsOpen(false)} />
          </div>
        )}
      </ResponsiveDialog>
    </>
  );
}

/** Fails when no relay has answered. */
async function fetchRelaySets(author: string, writeRelayUrls: string[]): Promise<NostrEvent[]> {
  // An empty result can mean that relays hold no sets or that none of them replied. This flag
  // tells the two apart, as the events alone can't.
  let hasAnswer = false;
  const events = await clientService.fetchEvents(
    dedupeRelayUrls(writeRelayUrls.slice(0, MAX_WRITE_RELAYS), getDefaultRelayUrls()),
    { kinds: [Relaysets], authors: [author], limit: MAX_SETS },
    {
      onanswer: () => {
        hasAnswer = true;
      },
    },
  );
  // Without this error, silence from the relays would end up as "No relay sets found" instead of
  // the advice to check the connection.
  if (!hasAnswer) throw new NoAnswerError();
  return events;
}

function PullRelaySetsDialog({ pubkey, close }: { pubkey: string; close: () => void }) {
  const t = useMessages();
  const { relayList } = useNostr();
  const { relaySets, addRelaySets } = useFavoriteRelays();
  const [selectedIds, setSelectedIds] = useState<string[]>([]);
  const { value: events, isFetching } = useLookup(
    pubkey,
    (author) => fetchRelaySets(author, relayList?.write ?? []),
    (found) => found.length > 0,
  );
  // Covers both a running lookup and one that ended without a value. An empty array is truthy, so
  // it passes on to the message for no sets below.
  if (!events) {
    const text = isFetching ? t("loading...") : t("Try again later or check your connection");
    return <p className="relay-settings-loading">{text}</p>;
  }
  // Worked out again on each render from the current favorites, so a set that joins them meanwhile
  // drops out of the offer.
  const found = findRelaySets(
    events,
    relaySets.map(({ id }) => id),
  );
  if (found.length === 0) return <p className="relay-settings-loading">{t("No relay sets found")}</p>;

  // Filtering the found sets, rather than counting the ids, leaves out a ticked id that is no
  // longer offered and keeps the order of the cards whatever the order of ticking.
  const selected = found.filter(({ relaySet }) => selectedIds.includes(relaySet.id));
  function handlePull() {
    // Not awaited, so the dialog closes at once while the sets are still being added.
    void addRelaySets(selected.map(({ event }) => event));
    close();
  }
  return (
    <>
      {found.map(({ relaySet }) => (
        <RelaySetCard
          key={relaySet.id}
          relaySet={relaySet}
          select={selectedIds.includes(relaySet.id)}
          onSelectChange={(isSelected) =>
            setSelectedIds((ids) =>
              isSelected ? [...ids, relaySet.id] : ids.filter((id) => id !== relaySet.id),
            )
          }
        />
      ))}
      <div className="relay-sets-pull-actions">
        <Button variant="secondary" onClick={() => setSelectedIds(found.map(({ relaySet }) => relaySet.id))}>
          {t("Select all")}
        </Button>
        <Button disabled={selected.length === 0} onClick={handlePull}>
          {selected.length > 0 ? t("Pull n relay sets", { n: selected.length }) : t("Pull")}
        </Button>
      </div>
    </>
  );
}
