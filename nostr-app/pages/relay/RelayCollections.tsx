/*
 * Shows relays in sections, with those recommended for the current language above the fetched
 * collections. The recommendations are there at once, while the collections come from a lookup, so
 * either part can be shown without the other. Only when there are no recommendations does the page
 * need a skeleton or a message in place of the sections.
 */
import { useMemo, useSyncExternalStore } from "react";
import { RelayInfoCardSkeleton } from "../../feeds/relays/info/RelayInfoCard.tsx";
import { getLanguage, listenLanguage } from "../../i18n/catalogues.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getRelaysForLanguage } from "../../services/relays/languageRelays.ts";
import type { RelayCollection } from "../../services/relays/relayInfoService.ts";
import { relayInfoService } from "../../services/singletons.ts";
import { useDeepBrowsing } from "../../ui/navigation/DeepBrowsing.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { RelayItem } from "./RelayItem.tsx";
import "./RelayCollections.css";

/** Relays to discover: those for speakers of the reader's language, then what people have put together. */
export function RelayCollections() {
  const t = useMessages();
  // Subscribes to the language, so that a change of it draws the page again with other
  // recommendations.
  const language = useSyncExternalStore(listenLanguage, getLanguage);
  const recommended = useMemo(() => getRelaysForLanguage(language), [language]);
  // The key is constant because the collections depend neither on the reader nor on the language.
  const { value: collections } = useLookup(
    "collections",
    () => relayInfoService.getAwesomeRelayCollections(),
    (found) => found.length > 0,
  );
  // No value yet means that the answer is still to come. An empty array is truthy and so passes on
  // to the next check, which shows the message instead of an endless skeleton.
  if (!collections && recommended.length === 0) {
    return (
      <div className="relay-collection">
        <Skeleton className="relay-collection-skeleton" />
        <RelayInfoCardSkeleton />
      </div>
    );
  }
  if (collections?.length === 0 && recommended.length === 0) {
    return <p className="list-end">{t("Try again later or check your connection")}</p>;
  }
  return (
    <>
      {recommended.length > 0 && (
        <RelayCollectionSection
          collection={{ id: "recommended", name: t("Recommended"), relays: recommended }}
        />
      )}
      {collections?.map((collection) => (
        <RelayCollectionSection key={collection.id} collection={collection} />
      ))}
    </>
  );
}

/**
 * The URL is the key of each item, so repeated URLs are dropped first: a, b, a becomes a, b.
 */
function RelayCollectionSection({ collection: { name, relays } }: { collection: RelayCollection }) {
  // When this is false, the heading gets undefined and React leaves the attribute out; a plain
  // false would be written as "false" and still match a selector for the attribute.
  const { deepBrowsing } = useDeepBrowsing();
  return (
    <section className="relay-collection">
      <h2 data-high={deepBrowsing || undefined}>{name}</h2>
      <div className="relay-collection-items">
        {[...new Set(relays)].map((url) => (
          <RelayItem key={url} url={url} />
        ))}
      </div>
    </section>
  );
}
