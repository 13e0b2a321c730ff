import type { NostrEvent } from "nostr-tools/core";
import type { ClientService } from "../../services/client/clientService.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { sortEventsNewestFirst } from "../../services/events/eventOrder.ts";
import { parsePollResponse } from "../../services/events/polls.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { createLoader } from "../../services/util/loader.ts";
import { readBallots } from "./readBallots.ts";

const MAX_POLLS = 500;
const MAX_BALLOTS = 1000;

export interface PollResults {
  /** Selections of options: who chose three of them counts three times. */
  totalVotes: number;
  /** Who chose each option, by its id. */
  results: Record<string, Set<string>>;
  /** Whose ballot has been counted; later ones of theirs don't count. */
  voters: Set<string>;
  /** Seconds; 0 before all ballots of all relays were there. */
  updatedAt: number;
  /** The date of the newest ballot when they last were. */
  newestAt?: number | undefined;
}

interface PollRequest {
  pollId: string;
  relayUrls: string[];
  optionIds: string[];
  isMultipleChoice: boolean;
  /** Seconds. */
  endsAt: number | undefined;
}

interface Ballot {
  pubkey: string;
  selectedOptionIds: string[];
}

const getNowSeconds = () => Math.floor(Date.now() / 1000);

function createResults(optionIds: string[]): PollResults {
  const results = Object.fromEntries(optionIds.map((id) => [id, new Set<string>()]));
  return { totalVotes: 0, results, voters: new Set(), updatedAt: 0 };
}

function count(results: PollResults, { pubkey, selectedOptionIds }: Ballot): void {
  if (results.voters.has(pubkey)) return;
  results.voters.add(pubkey);
  results.totalVotes += selectedOptionIds.length;
  for (const id of selectedOptionIds) results.results[id]?.add(pubkey);
}

/** The tallies of polls, as far as this page has asked for them. */
export function createPollResultsService(client: Pick<ClientService, "fetchEvents">) {
  const pollResultsMap = new BoundedMap<string, PollResults>({ maxSize: MAX_POLLS });
  const pollResultsSubscribers = new Map<string, Set<() => void>>();

  /** Stores a new object, so that who watches sees a change. */
  function store(pollId: string, results: PollResults): PollResults {
    const stored = { ...results };
    pollResultsMap.set(pollId, stored);
    return stored;
  }
  function notify(pollId: string): void {
    for (const callback of pollResultsSubscribers.get(pollId) ?? []) callback();
  }

  /** Gives nothing when no relay has answered. */
  async function _fetchResults(request: PollRequest): Promise<PollResults | undefined> {
    const { pollId, relayUrls, optionIds, isMultipleChoice, endsAt } = request;
    const known = pollResultsMap.get(pollId);
    if (known && endsAt !== undefined && known.updatedAt >= endsAt) return known;

    const read = await readBallots(client, relayUrls, {
      kinds: [AdditionalKind.POLL_RESPONSE],
      "#e": [pollId],
      limit: MAX_BALLOTS,
      ...(endsAt !== undefined && { until: endsAt }),
      ...(known?.newestAt !== undefined && { since: known.newestAt }),
    });
    if (!read) return undefined;

    const now = getNowSeconds();
    // Own votes may have been counted while relays were asked.
    const results = { ...(pollResultsMap.get(pollId) ?? createResults(optionIds)) };
    for (const event of sortEventsNewestFirst(read.ballots)) {
      const ballot = parsePollResponse(event, optionIds, isMultipleChoice);
      if (ballot) count(results, ballot);
    }
    // A relay may still have older ballots, so the same is asked again.
    const stored = store(
      pollId,
      read.isWhole
        ? { ...results, updatedAt: now, newestAt: findNewestDate(read.ballots, now) ?? results.newestAt }
        : results,
    );
    if (read.ballots.length > 0) notify(pollId);
    return stored;
  }

  const loader = createLoader<PollRequest, PollResults | undefined>({
    // Views of the same poll that ask at the same moment share one request.
    loadEach(requests) {
      const loads = new Map<string, Promise<PollResults | undefined>>();
      return requests.map((request) => {
        const load = loads.get(request.pollId) ?? _fetchResults(request).catch(reportFailure);
        loads.set(request.pollId, load);
        return load;
      });
    },
    getCacheKey: ({ pollId }) => pollId,
  });

  return {
    /** Gives nothing when the results could not be fetched. */
    fetchResults: (
      pollId: string,
      relayUrls: string[],
      optionIds: string[],
      isMultipleChoice: boolean,
      endsAt?: number,
    ): Promise<PollResults | undefined> =>
      loader.load({ pollId, relayUrls, optionIds, isMultipleChoice, endsAt }),

    subscribePollResults(pollId: string, callback: () => void): () => void {
      const callbacks = pollResultsSubscribers.get(pollId) ?? new Set();
      pollResultsSubscribers.set(pollId, callbacks.add(callback));
      return () => {
        callbacks.delete(callback);
        if (callbacks.size === 0 && pollResultsSubscribers.get(pollId) === callbacks)
          pollResultsSubscribers.delete(pollId);
      };
    },

    getPollResults: (pollId: string): PollResults | undefined => pollResultsMap.get(pollId),

    /** Counts a ballot that was just published. Without results of others there is nothing to add it to. */
    addPollResponse(pollId: string, pubkey: string, selectedOptionIds: string[]): void {
      const results = pollResultsMap.get(pollId);
      if (!results || results.voters.has(pubkey)) return;
      const changed = { ...results };
      count(changed, { pubkey, selectedOptionIds });
      store(pollId, changed);
      notify(pollId);
    },
  };
}

/** The clock of a voter may be wrong: who is ahead of now doesn't hide the ballots that come next. */
function findNewestDate(events: NostrEvent[], now: number): number | undefined {
  const dates = events.map(({ created_at }) => created_at).filter((date) => date <= now);
  return dates.length > 0 ? Math.max(...dates) : undefined;
}

function reportFailure(error: unknown): undefined {
  console.error("[polls] could not fetch the results:", error);
  return undefined;
}
