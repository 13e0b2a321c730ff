import { useEffect, useState, useSyncExternalStore } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { toast } from "../../providers/toast.ts";
import { isExpectedRelayCloseReason } from "../../services/relays/relayCloseReasons.ts";
import { clientService, threadService } from "../../services/singletons.ts";
import { untilNamesAsked } from "../../services/util/firstNotes.ts";
import { usePageActive } from "../../ui/navigation/PageActiveContext.ts";
import { createFeedTimeline, type FeedHandlers, type FeedRequest } from "./feedTimeline.ts";

const DEPS = {
  client: clientService,
  addRepliesToThread: (events: Parameters<typeof threadService.addRepliesToThread>[0]) =>
    threadService.addRepliesToThread(events),
  untilNamesAsked,
};

interface FeedOptions extends Pick<FeedHandlers, "chooseDirect" | "isReadingBelow"> {
  /** Tells the user when a relay refuses to answer. */
  showRelayCloseReason?: boolean | undefined;
}

/** Follows the relays of one feed while its page is on view. For another feed the component needs another key. */
export function useFeedTimeline(request: FeedRequest, options: FeedOptions) {
  const { checkLogin } = useNostr();
  const isActive = usePageActive();
  const getHandlers = useLatest({ ...options, checkLogin });
  const [timeline] = useState(() =>
    createFeedTimeline(DEPS, request, {
      // Who is logged in says in the feed that this relay may know it.
      startLogin: () => void getHandlers().checkLogin(),
      chooseDirect: (...arrivals) => getHandlers().chooseDirect(...arrivals),
      isReadingBelow: (olderThan) => getHandlers().isReadingBelow?.(olderThan),
      onRelayClose(url, reason) {
        if (getHandlers().showRelayCloseReason && !isExpectedRelayCloseReason(reason)) {
          toast.error(`${url}: ${reason}`);
        }
      },
    }),
  );
  const state = useSyncExternalStore(timeline.listen, timeline.get);
  useEffect(() => (isActive ? timeline.open() : undefined), [timeline, isActive]);
  return { timeline, state };
}
