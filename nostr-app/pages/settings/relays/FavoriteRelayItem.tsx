/*
 * Draws one favorite relay as a sortable row with a link to the relay and a dropdown for saving
 * it. The address is also the row's id, so it must equal the id of the list's item.
 */
import { SaveRelayDropdown } from "../../../feeds/relays/saving/SaveRelayDropdown.tsx";
import { toRelay } from "../../../services/links.ts";
import { RelayIcon } from "../../../ui/images/RelayIcon.tsx";
import { SortableRow } from "../../../ui/lists/SortableList.tsx";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";

export const FavoriteRelayItem = ({ relay }: { relay: string }) => (
  <SortableRow id={relay} label={relay} className="relay-row">
    <SecondaryPageLink to={toRelay(relay)} className="relay-row-link">
      <RelayIcon url={relay} />
      <strong dir="ltr">{relay}</strong>
    </SecondaryPageLink>
    <SaveRelayDropdown urls={[relay]} />
  </SortableRow>
);
