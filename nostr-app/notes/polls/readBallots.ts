import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import type { ClientService } from "../../services/client/clientService.ts";

type Client = Pick<ClientService, "fetchEvents">;

const MAX_PAGES = 20;

interface Answer {
  ballots: NostrEvent[];
  /** Relays that have answered. */
  urls: Set<string>;
  /** Seconds. One of them may have more from before that, or of that second. */
  completeFrom: number | undefined;
}

async function ask(client: Client, relayUrls: string[], filter: Filter): Promise<Answer> {
  const answer: Answer = { ballots: [], urls: new Set(), completeFrom: undefined };
  await client.fetchEvents(relayUrls, filter, {
    onanswer: (url) => answer.urls.add(url),
    // The result has only the newest of what all relays together hold.
    onevent: (event) => answer.ballots.push(event),
    ongap: (completeFrom) => {
      answer.completeFrom = Math.max(completeFrom, answer.completeFrom ?? completeFrom);
    },
  });
  return answer;
}

/** The older ballots of one relay, page by page. */
async function readOlder(client: Client, url: string, filter: Filter, until: number) {
  const ballots = new Map<string, NostrEvent>();
  let next: number | undefined = until;
  for (let pageCount = 1; next !== undefined && pageCount < MAX_PAGES; pageCount += 1) {
    const page = await ask(client, [url], { ...filter, until: next });
    const knownCount = ballots.size;
    for (const ballot of page.ballots) ballots.set(ballot.id, ballot);
    if (page.urls.size === 0) break;
    next = ballots.size > knownCount ? page.completeFrom : undefined;
  }
  return { ballots: [...ballots.values()], isWhole: next === undefined };
}

/**
 * All ballots of a poll, also from relays that send only some hundreds of events at a time. `isWhole` says that each relay
 * has sent all it holds. Gives nothing when none has answered.
 */
export async function readBallots(client: Client, relayUrls: string[], filter: Filter) {
  const { ballots, urls, completeFrom } = await ask(client, relayUrls, filter);
  if (urls.size === 0) return undefined;
  const haveAllAnswered = relayUrls.every((url) => urls.has(url));
  if (completeFrom === undefined) return { ballots, isWhole: haveAllAnswered };
  const older = await Promise.all([...urls].map((url) => readOlder(client, url, filter, completeFrom)));
  return {
    ballots: [...ballots, ...older.flatMap((rest) => rest.ballots)],
    isWhole: haveAllAnswered && older.every((rest) => rest.isWhole),
  };
}
