import { Check } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { type CSSProperties, useMemo, useRef } from "react";
import { formatPercent } from "../../i18n/formatPercent.ts";
import { getIntlLanguage } from "../../i18n/intlLanguage.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { toast } from "../../providers/toast.ts";
import { PollType } from "../../services/constants/policies.ts";
import { type PollMetadata, parsePoll } from "../../services/events/polls.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useEntryState } from "../../ui/lists/useEntryState.ts";
import { useStepwiseItems } from "../../ui/lists/useStepwiseItems.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import type { PollResults } from "./createPollResultsService.ts";
import { usePoll } from "./usePoll.ts";
import "./PollNote.css";

/** More than any honest poll has. */
const SHOWN_STEP = 50;

interface PollNoteProps {
  event: NostrEvent;
  className?: string;
}

/** The choices of a poll, and what it has come to. The question stands above. */
export function PollNote({ event, className }: PollNoteProps) {
  const translated = useTranslatedEvent(event.id);
  const poll = useMemo(() => parsePoll(translated ?? event), [translated, event]);
  return poll && <Poll event={event} poll={poll} className={className} />;
}

/** The reader's choice stays while the note is scrolled out of view. */
function useChoice(event: NostrEvent, { options, pollType }: PollMetadata) {
  const [kept, keep] = useEntryState(`choice ${event.id}`, "[]");
  const ids: unknown = JSON.parse(kept);
  const chosen = options.map(({ id }) => id).filter((id) => Array.isArray(ids) && ids.includes(id));

  function toggle(id: string) {
    const others = pollType === PollType.MULTIPLE_CHOICE ? chosen.filter((each) => each !== id) : [];
    keep(JSON.stringify(chosen.includes(id) ? others : [...others, id]));
  }
  return { chosen, toggle, clear: () => keep("[]") };
}

function Poll({ event, poll, className }: PollNoteProps & { poll: PollMetadata }) {
  const t = useMessages();
  const box = useRef<HTMLDivElement>(null);
  const { chosen, toggle, clear } = useChoice(event, poll);
  const { results, ownVotes, isOver, canVote, showsResults, isLoading, load, isVoting, vote } = usePoll(
    event,
    poll,
    box,
  );
  const { visibleItems, restMark } = useStepwiseItems(poll.options, SHOWN_STEP);
  // Drawn bit by bit, an ordinary poll would push down what stands below it.
  const isShort = poll.options.length <= SHOWN_STEP;
  const tally = showsResults ? results : undefined;
  const mostVoters = tally ? countMostVoters(tally) : 0;

  async function handleLoad() {
    if (!(await load())) toast.error(t("No relay answered"));
  }
  async function handleVote() {
    if (await vote(chosen)) clear();
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps presses from the card around it
    <div ref={box} className={joinClasses("poll", className)} onClick={(press) => press.stopPropagation()}>
      {poll.pollType === PollType.MULTIPLE_CHOICE && <p>{t("Multiple choice (select one or more)")}</p>}
      {poll.endsAt !== undefined && (
        <p>{isOver ? t("Poll has ended") : t("Poll ends at {{time}}", { time: formatTime(poll.endsAt) })}</p>
      )}
      {(isShort ? poll.options : visibleItems).map(({ id, label }) => (
        <PollOption
          key={id}
          label={label}
          share={getShare(id, tally)}
          isLeading={mostVoters > 0 && tally !== undefined && countVoters(id, tally) === mostVoters}
          isChosen={chosen.includes(id)}
          isOwn={ownVotes.includes(id)}
          disabled={!canVote}
          onClick={() => toggle(id)}
        />
      ))}
      {!isShort && restMark}
      <div className="poll-foot">
        {results && <span>{t("{{number}} votes", { number: results.totalVotes })}</span>}
        {isLoading ? (
          <span>{t("Loading...")}</span>
        ) : (
          showsResults && (
            <button type="button" className="poll-load" onClick={handleLoad}>
              {t(results ? "Refresh results" : "Load results")}
            </button>
          )
        )}
      </div>
      {canVote && chosen.length > 0 && (
        <Button onClick={handleVote} disabled={isVoting} aria-busy={isVoting}>
          {isVoting && <Spinner />}
          {t("Vote")}
        </Button>
      )}
    </div>
  );
}

const formatTime = (seconds: number) =>
  new Date(seconds * 1000).toLocaleString(getIntlLanguage(), { dateStyle: "medium", timeStyle: "short" });

const countVoters = (id: string, tally: PollResults) => tally.results[id]?.size ?? 0;

/** Between 0 and 1; nothing while the tally is hidden. */
function getShare(id: string, tally: PollResults | undefined): number | undefined {
  if (!tally) return undefined;
  return tally.totalVotes > 0 ? countVoters(id, tally) / tally.totalVotes : 0;
}

const countMostVoters = ({ results }: PollResults): number =>
  Object.values(results).reduce((most, { size }) => Math.max(most, size), 0);

interface PollOptionProps {
  label: string;
  share: number | undefined;
  isLeading: boolean;
  isChosen: boolean;
  /** The reader has voted for it. */
  isOwn: boolean;
  disabled: boolean;
  onClick: () => void;
}

function PollOption({ label, share, isLeading, isChosen, isOwn, disabled, onClick }: PollOptionProps) {
  const style: CSSProperties & { "--share": string } = { "--share": `${(share ?? 0) * 100}%` };
  return (
    <button
      type="button"
      className="poll-option"
      title={label}
      aria-pressed={isChosen || isOwn}
      data-leading={isLeading || undefined}
      disabled={disabled}
      style={style}
      onClick={onClick}
    >
      <span className="poll-option-label" dir="auto">
        {shortenText(label)}
      </span>
      {isOwn && <Check aria-hidden />}
      {share !== undefined && <span className="poll-option-share">{formatPercent(share, 1)}</span>}
    </button>
  );
}
