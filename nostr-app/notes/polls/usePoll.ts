import type { NostrEvent } from "nostr-tools/core";
import { type RefObject, useEffect, useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { guardAccount } from "../../providers/guardAccount.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { toast } from "../../providers/toast.ts";
import { PollType } from "../../services/constants/policies.ts";
import { createPollResponseDraftEvent } from "../../services/events/actionDrafts.ts";
import type { PollMetadata } from "../../services/events/polls.ts";
import { clientService } from "../../services/singletons.ts";
import { listenMinutes } from "../../services/util/minutes.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { isElementInViewport } from "../../services/util/viewport.ts";
import type { PollResults } from "./createPollResultsService.ts";
import { getPollRelays } from "./getPollRelays.ts";
import { pollResultsService } from "./pollResultsService.ts";
import { usePollResults } from "./usePollResults.ts";

/** Who scrolls past asks for nothing. */
const LOOKS_AFTER_MS = 200;
const RETRY_AFTER_MS = 30_000;

const getNowSeconds = () => Math.floor(Date.now() / 1000);

/** Loads a poll's results; views of the same poll see together that it goes on. */
function useResultsLoad(event: NostrEvent, poll: PollMetadata) {
  const runName = `poll ${event.id}`;

  async function load(): Promise<PollResults | undefined> {
    try {
      const relayUrls = await getPollRelays(event.pubkey, poll);
      const optionIds = poll.options.map(({ id }) => id);
      const isMultipleChoice = poll.pollType === PollType.MULTIPLE_CHOICE;
      return await pollResultsService.fetchResults(
        event.id,
        relayUrls,
        optionIds,
        isMultipleChoice,
        poll.endsAt,
      );
    } catch (error) {
      console.error("Failed to fetch poll results:", error);
      const reason = error instanceof Error ? error.message : String(error);
      toast.error(`${lookupMessage("Failed to fetch poll results")}: ${reason}`);
      return undefined;
    }
  }
  return { isLoading: useIsRunning(runName), load: () => runOnce(runName, load), loadAnyway: load };
}

/** Loads the results of a poll that somebody looks at. What failed is tried again when the network may be better. */
function useAutomaticLoad(
  box: RefObject<Element | null>,
  isWanted: boolean,
  load: () => Promise<PollResults | undefined>,
): void {
  const getLoad = useLatest(load);
  const [attempt, setAttempt] = useState(0);
  useEffect(() => {
    const element = box.current;
    if (!element || !isWanted) return;
    const ended = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;

    async function loadWhenSeen(): Promise<void> {
      if (!element || !isElementInViewport(element)) return;
      observer.disconnect();
      if (await getLoad()()) return;
      await untilOnline(RETRY_AFTER_MS, ended.signal);
      if (!ended.signal.aborted) setAttempt(attempt + 1);
    }
    const observer = new IntersectionObserver(
      (entries) => {
        clearTimeout(timer);
        if (entries.at(-1)?.isIntersecting) timer = setTimeout(loadWhenSeen, LOOKS_AFTER_MS);
      },
      { threshold: 0.1 },
    );
    observer.observe(element);
    return () => {
      observer.disconnect();
      clearTimeout(timer);
      ended.abort();
    };
  }, [box, isWanted, attempt, getLoad]);
}

/** Where a poll stands for the reader, and what they can do. */
export function usePoll(event: NostrEvent, poll: PollMetadata, box: RefObject<Element | null>) {
  const t = useMessages();
  const { pubkey, publish, startLogin, followAccount } = useNostr();
  const results = usePollResults(event.id);
  const { isLoading, load, loadAnyway } = useResultsLoad(event, poll);
  const [now, setNow] = useState(getNowSeconds);
  useEffect(() => listenMinutes(() => setNow(getNowSeconds())), []);
  const voteName = `vote ${pubkey} ${event.id}`;
  const isVoting = useIsRunning(voteName);

  const hasEnded = (time: number) => poll.endsAt !== undefined && time > poll.endsAt;
  const getVotes = (known: PollResults | undefined) =>
    pubkey ? poll.options.map(({ id }) => id).filter((id) => known?.results[id]?.has(pubkey)) : [];
  const ownVotes = getVotes(results);
  const isOver = hasEnded(now);
  // More may have voted before the end.
  const isFromBefore =
    isOver && results !== undefined && results.updatedAt > 0 && !hasEnded(results.updatedAt);
  useAutomaticLoad(box, results === undefined || isFromBefore, load);
  const canVote = !isOver && ownVotes.length === 0;

  /** Some relays have the vote and never say so. */
  const isCounted = async () => getVotes(await loadAnyway()).length > 0;

  /** Other relays may have taken the vote, but it counts only where the poll's votes are collected. */
  async function confirmBallot(ballot: NostrEvent, relayUrls: string[]): Promise<void> {
    const look = async () => {
      if (!(await isCounted())) throw new AggregateError([]);
    };
    await Promise.any([look(), ...relayUrls.map((url) => clientService.publishEvent([url], ballot))]);
  }

  /** Gives whether the choice has been published. */
  async function publishVote(optionIds: string[]): Promise<boolean> {
    if (!pubkey) return false;
    const checkAccount = guardAccount(followAccount);
    try {
      const known = pollResultsService.getPollResults(event.id) ?? (await loadAnyway());
      if (getVotes(known).length > 0) return false;
      const additionalRelayUrls = await getPollRelays(event.pubkey, poll);
      checkAccount();
      const ballot = await publish(createPollResponseDraftEvent(event, optionIds), { additionalRelayUrls });
      checkAccount();
      await confirmBallot(ballot, additionalRelayUrls);
      pollResultsService.addPollResponse(event.id, pubkey, optionIds);
    } catch (error) {
      // Relays that refuse the vote may all be others than the poll's.
      if (error instanceof AggregateError && (await isCounted())) return true;
      showFailure(t("Failed to vote"), error);
      return false;
    }
    if (!pollResultsService.getPollResults(event.id)) await loadAnyway();
    return true;
  }

  async function vote(optionIds: string[]): Promise<boolean> {
    if (optionIds.length === 0) return false;
    if (!pubkey) {
      startLogin();
      return false;
    }
    const pressedAt = getNowSeconds();
    setNow(pressedAt);
    if (hasEnded(pressedAt)) return false;
    return (await runOnce(voteName, () => publishVote(optionIds))) ?? false;
  }

  return {
    results,
    ownVotes,
    isOver,
    canVote,
    showsResults: event.pubkey === pubkey || !canVote,
    isLoading,
    load,
    isVoting,
    vote,
  };
}
