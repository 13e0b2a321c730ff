/*
 * An id becomes an event by a lookup, the event becomes a title, a picture and public keys by
 * parsing, and the keys feed two tabs: a list of people and a feed of their notes. FollowPackPage
 * handles waiting and failing, so FollowPack can count on having an event. FollowPackFeed adds one
 * more asynchronous step, from keys to relay requests, before the feed has anything to ask for.
 */
import type { NostrEvent } from "nostr-tools/core";
import { type Ref, useMemo } from "react";
import { NormalFeed } from "../../feeds/tabs/NormalFeed.tsx";
import { ImageWithLightbox } from "../../notes/media/pictures/ImageWithLightbox.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { parseFollowPack } from "../../services/events/metadataReaders.ts";
import { clientService } from "../../services/singletons.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../ui/controls/Tabs.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { PubkeyList } from "./PubkeyList.tsx";
import "../../ui/lists/listEnd.css";
import "./FollowPackPage.css";

interface FollowPackPageProps {
  ref: Ref<PageHandle>;
  index: number;
  id: string;
}

/** People whom somebody recommends together, and what they write. */
export function FollowPackPage({ id, ...props }: FollowPackPageProps) {
  const t = useMessages();
  // An event at hand is shown whatever isFetching says, because it is tested first. Without one,
  // silent relays get another text than a pack that was not found, since silence does not prove
  // that the pack is missing.
  const { event, isFetching, isSilent } = useFetchEvent(id);
  return (
    <SecondaryPageLayout {...props} title={t("Follow Pack")} displayScrollToTopButton={!isFetching}>
      {event ? (
        <FollowPack event={event} />
      ) : isFetching ? (
        <div className="follow-pack-head">
          <Skeleton className="follow-pack-image" />
          <Skeleton className="follow-pack-title-skeleton" />
        </div>
      ) : (
        <p className="list-end">
          {t(isSilent ? "Try again later or check your connection" : "Follow pack not found")}
        </p>
      )}
    </SecondaryPageLayout>
  );
}

function FollowPack({ event }: { event: NostrEvent }) {
  const t = useMessages();
  // Parsed once per event, so pubkeys stays the same array between renders; the memoized question
  // in FollowPackFeed depends on that identity.
  const { title, description, image, pubkeys } = useMemo(() => parseFollowPack(event), [event]);
  return (
    <Tabs defaultValue="users">
      <div className="follow-pack-head">
        {image && (
          <ImageWithLightbox
            image={{ url: image, pubkey: event.pubkey }}
            className="follow-pack-picture"
            classNames={{ wrapper: "follow-pack-image" }}
          />
        )}
        <h1 dir="auto">{title}</h1>
        <p className="follow-pack-members">{t("n users", { count: pubkeys.length })}</p>
        {description && (
          <p className="follow-pack-text" dir="auto">
            {description}
          </p>
        )}
        <TabsList className="follow-pack-switch">
          <TabsTrigger value="users">{t("Users")}</TabsTrigger>
          <TabsTrigger value="feed">{t("Feed")}</TabsTrigger>
        </TabsList>
      </div>
      <TabsContent value="users">{pubkeys.length > 0 && <PubkeyList pubkeys={pubkeys} />}</TabsContent>
      <TabsContent value="feed">
        {pubkeys.length > 0 && (
          <FollowPackFeed feedId={`follow-pack-${getEventKey(event)}`} pubkeys={pubkeys} />
        )}
      </TabsContent>
    </Tabs>
  );
}

/**
 * One array for the whole module, so that the feed gets the same reference on each render while
 * the requests are still unknown. A literal in the default would be a new array every time.
 */
const NO_REQUESTS: SubRequest[] = [];

function FollowPackFeed({ feedId, pubkeys }: { feedId: string; pubkeys: string[] }) {
  const { pubkey } = useNostr();
  // Memoized so that the lookup sees a new question only when the keys or the account change. A
  // logged-out account, null here, is passed on as undefined.
  const question = useMemo(() => ({ pubkeys, pubkey: pubkey ?? undefined }), [pubkeys, pubkey]);
  // The Set drops repeated keys before relays are chosen: [a, b, a] is asked for as [a, b].
  const { value: subRequests = NO_REQUESTS } = useLookup(question, (asked) =>
    clientService.generateSubRequestsForPubkeys([...new Set(asked.pubkeys)], asked.pubkey),
  );
  return <NormalFeed feedId={feedId} subRequests={subRequests} />;
}
