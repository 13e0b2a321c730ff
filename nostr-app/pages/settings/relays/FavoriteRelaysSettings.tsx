/*
 * Draws the relay sets and the single relays, each list followed by a field for a new entry. Lists
 * and actions come from the favorite relays context, so a new entry shows up once the context
 * holds it. Both fields hand the promise of the save to AddField, which puts the text back when
 * the result is false or undefined.
 */
import { useFavoriteRelays } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { normalizeUrl } from "../../../services/util/url.ts";
import { SortableList } from "../../../ui/lists/SortableList.tsx";
import { SectionHeader } from "../../../ui/SectionHeader.tsx";
import { AddField } from "./AddField.tsx";
import { FavoriteRelayItem } from "./FavoriteRelayItem.tsx";
import { PullRelaySetsButton } from "./PullRelaySetsButton.tsx";
import { RelaySetItem } from "./RelaySetItem.tsx";
import { RelaySetsSettingComponentProvider } from "./RelaySetsSettingComponentProvider.tsx";
import "./relaySettings.css";

/** The relays and relay sets that the user likes to read. Every change is published at once. */
export const FavoriteRelaysSettings = () => (
  <RelaySetsSettingComponentProvider>
    <div className="relay-settings">
      <RelaySetList />
      <AddRelaySetInput />
      <FavoriteRelayList />
      <AddFavoriteRelayInput />
    </div>
  </RelaySetsSettingComponentProvider>
);

function RelaySetList() {
  const t = useMessages();
  const { relaySets, reorderRelaySets } = useFavoriteRelays();
  return (
    <section>
      <SectionHeader title={t("Relay sets")} action={<PullRelaySetsButton />} />
      <SortableList items={relaySets} onReorder={reorderRelaySets} dragDistance={0}>
        {(relaySet) => <RelaySetItem key={relaySet.id} relaySet={relaySet} />}
      </SortableList>
    </section>
  );
}

/**
 * There is no check here, so a name that is already in use is passed on as well; AddField itself
 * stops at an empty text.
 */
function AddRelaySetInput() {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { createRelaySet } = useFavoriteRelays();
  return (
    <AddField
      placeholder={t("Add a new relay set")}
      onAdd={(name) => checkLogin(() => createRelaySet(name))}
    />
  );
}

/**
 * The list works on items with an id, while the relays are plain addresses. They are wrapped for
 * it and unwrapped in the new order, so the address serves as id and must not occur twice.
 */
function FavoriteRelayList() {
  const t = useMessages();
  const { favoriteRelays, reorderFavoriteRelays } = useFavoriteRelays();
  return (
    <section>
      <SectionHeader title={t("Relays")} />
      <SortableList
        items={favoriteRelays.map((id) => ({ id }))}
        onReorder={(items) => reorderFavoriteRelays(items.map(({ id }) => id))}
        dragDistance={0}
      >
        {({ id }) => <FavoriteRelayItem key={id} relay={id} />}
      </SortableList>
    </section>
  );
}

function AddFavoriteRelayInput() {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { favoriteRelays, addFavoriteRelays } = useFavoriteRelays();
  // Looks for the normalized address, the same form that is saved below, so another spelling of a
  // saved relay is refused too. A text that normalizes to nothing stops here and never reaches the
  // save.
  function check(text: string): string | undefined {
    const url = normalizeUrl(text);
    if (!url) return t("Invalid URL");
    return favoriteRelays.includes(url) ? t("Already saved") : undefined;
  }
  return (
    <AddField
      placeholder={t("Add a new relay")}
      check={check}
      onAdd={(text) => checkLogin(() => addFavoriteRelays([normalizeUrl(text)]))}
    />
  );
}
