/// <reference types="vite/client" />
import type { NostrEvent } from "nostr-tools/core";
import { clientService } from "../services/singletons.ts";

/**
 * On the global object, because functions that are evaluated in this page from outside cannot
 * reach what a module keeps to itself.
 */
declare global {
  /** Follows each relay in so many subscriptions, and draws what comes a frame at a time. */
  var followRelays: (urls: string[], subscriptionsEach: number) => Promise<void>;
  var receivedCount: number;
}

const SHOWN_COUNT = 20;

globalThis.receivedCount = 0;
globalThis.followRelays = async (urls, subscriptionsEach) => {
  const list = document.getElementById("notes");
  let newest: NostrEvent[] = [];
  let isDrawn = true;
  function draw(): void {
    isDrawn = true;
    list?.replaceChildren(
      ...newest.map(({ content }) => Object.assign(document.createElement("p"), { textContent: content })),
    );
  }
  function handleNew(event: NostrEvent): void {
    globalThis.receivedCount += 1;
    // The order is that of arrival, whatever time the events carry, and older ones drop out beyond
    // twenty.
    newest = [event, ...newest].slice(0, SHOWN_COUNT);
    // Only the first event after a drawing asks for a frame. If 100 events arrive before it, they
    // share one drawing, which shows the last 20.
    if (isDrawn) requestAnimationFrame(draw);
    isDrawn = false;
  }
  const requests = urls.flatMap((url) =>
    Array.from({ length: subscriptionsEach }, (_, part) => ({
      urls: [url],
      filter: { kinds: [1], "#t": [`part${part}`], limit: 10 },
    })),
  );
  // Resolves when each subscription has reported that its first events are complete; one that
  // never does holds up the caller.
  await Promise.all(
    requests.map(
      (request) =>
        new Promise<void>((resolve) => {
          const onEvents = (_events: NostrEvent[], isDone: boolean) => isDone && resolve();
          void clientService.subscribeTimeline([request], { onEvents, onNew: handleNew });
        }),
    ),
  );
};
