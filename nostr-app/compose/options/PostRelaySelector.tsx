import { ChevronDown, Server } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { useCurrentRelays } from "../../providers/contexts/CurrentRelaysContext.ts";
import { useFavoriteRelays } from "../../providers/contexts/FavoriteRelaysContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PostTargetItem } from "../../services/database/records.ts";
import { isProtectedEvent } from "../../services/events/tags.ts";
import { clientService } from "../../services/singletons.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import { CheckMenuItem, Chooser, ChooserSeparator } from "./Chooser.tsx";
import { describeTargets, getTargetUrls, isSameTarget, toggleTarget } from "./postTargets.ts";

/** Where a protected note was seen: an answer to it belongs there. */
export const getParentRelayUrls = (parent: NostrEvent | undefined): string[] =>
  parent && isProtectedEvent(parent) ? clientService.getSeenEventRelayUrls(parent.id) : [];

interface PostRelaySelectorProps {
  parentEvent: NostrEvent | undefined;
  /** What is ticked, in the order in which it was. */
  items: PostTargetItem[];
  onItemsChange: (items: PostTargetItem[]) => void;
}

/** Where the post goes. */
export function PostRelaySelector({ parentEvent, items, onItemsChange }: PostRelaySelectorProps) {
  const t = useMessages();
  const { relayUrls } = useCurrentRelays();
  const { favoriteRelays, relaySets } = useFavoriteRelays();
  // A draft can name relays that nothing else offers any more: they must be there to be taken out.
  const [firstItems] = useState(items);
  const firstUrls = getTargetUrls(firstItems.filter(({ type }) => type === "relay"));
  const offeredUrls = [
    ...new Set([...getParentRelayUrls(parentEvent), ...relayUrls, ...favoriteRelays, ...firstUrls]),
  ];
  const offeredSets = relaySets.filter((set) => set.relayUrls.length > 0);
  const lostSets = firstItems.filter(
    (item) => item.type === "relaySet" && !offeredSets.some(({ id }) => id === item.id),
  );
  const label = describeTargets(items, t);

  const getTick = (target: PostTargetItem) => ({
    checked: items.some((item) => isSameTarget(item, target)),
    onCheckedChange: () => onItemsChange(toggleTarget(items, target)),
  });
  return (
    <Chooser
      title={t("Post to")}
      label={
        <>
          <Server aria-hidden />
          <span>{label}</span>
          <ChevronDown aria-hidden />
        </>
      }
    >
      <CheckMenuItem {...getTick({ type: "optimalRelays" })}>
        <span>{t("Optimal relays")}</span>
      </CheckMenuItem>
      {offeredSets.length + lostSets.length > 0 && <ChooserSeparator />}
      {offeredSets.map(({ id, name, relayUrls: urls }) => (
        <CheckMenuItem key={id} {...getTick({ type: "relaySet", id, urls })}>
          <span>
            {name} ({urls.length})
          </span>
        </CheckMenuItem>
      ))}
      {lostSets.map((set) => (
        <CheckMenuItem key={JSON.stringify(set)} {...getTick(set)}>
          <span>{describeTargets([set], t)}</span>
        </CheckMenuItem>
      ))}
      {offeredUrls.length > 0 && <ChooserSeparator />}
      {offeredUrls.map((url) => (
        <CheckMenuItem key={url} {...getTick({ type: "relay", url })}>
          <RelayIcon url={url} />
          <span>{simplifyUrl(url)}</span>
        </CheckMenuItem>
      ))}
    </Chooser>
  );
}
