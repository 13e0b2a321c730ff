import type { mastodon } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { pulse } from "../../core/kit/haptics.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { getNumberFormat, shortenNumber } from "../../core/kit/numbers.ts";
import { EmojiText } from "../../core/kit/people/EmojiText.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { tellFailure } from "../../core/kit/toasts/tellFailure.ts";
import { useTruncated } from "../../core/kit/view/useTruncated.ts";
import "./Poll.css";

type PollData = mastodon.v1.Poll & { emojis?: mastodon.v1.CustomEmoji[] };

/** Options are drawn in batches, since some servers allow hundreds. */
const BATCH = 40;
const DAY_MS = 24 * 60 * 60_000;
/** The server's clock may be a moment behind. */
const CLOCK_ERROR_MS = 2000;

export interface PollProps {
  poll: PollData;
  lang?: string | null;
  readOnly?: boolean;
  refresh?: () => Promise<void>;
  /** Gets the positions of the chosen options. */
  votePoll?: (choices: number[]) => Promise<void>;
}

/** Few voters give round shares, more of them finer ones; beyond that nobody compares digits. */
export function getShareDigits(total: number): number {
  if (total <= 1000 || total > 100_000) return 0;
  return total <= 10_000 ? 1 : 2;
}

/** Old versions of a post, and those that wait for their time, know only what can be chosen, and some until when. */
export const Poll = (props: PollProps) =>
  props.poll.id ? <LivePoll {...props} /> : <PollTitles poll={props.poll} lang={props.lang} />;

const PollTitles = ({ poll, lang }: PollProps) => (
  <div class="poll" lang={lang ?? undefined} dir="auto">
    <ul class="poll-titles">
      {poll.options.map(({ title }, index) => (
        <li key={index} class="poll-option">
          <EmojiText text={title} emojis={poll.emojis} />
        </li>
      ))}
    </ul>
    {poll.expiresAt && (
      <PollMeta poll={poll} choicesText={poll.multiple ? t("Multiple choice") : undefined} />
    )}
  </div>
);

/** A poll that ends while it is on the screen is asked for once more: the server says that it is over, and how it ended. */
function useEnd({ expired, expiresAt }: PollData, refresh: PollProps["refresh"]): void {
  const newest = useRef(refresh);
  newest.current = refresh;
  useEffect(() => {
    const leftMs = expired || !expiresAt ? Number.NaN : Date.parse(expiresAt) - Date.now();
    if (!(leftMs < DAY_MS)) return;
    const timer = setTimeout(() => void newest.current?.().catch(() => {}), leftMs + CLOCK_ERROR_MS);
    return () => clearTimeout(timer);
  }, [expired, expiresAt]);
}

function LivePoll({ poll, lang, readOnly = false, refresh, votePoll }: PollProps) {
  const { options, multiple, voted, expired } = poll;
  const [isLoading, setIsLoading] = useState(false);
  const [wantsResults, setWantsResults] = useState(false);
  const [choices, setChoices] = useState<number[]>([]);
  const [isCut, setIsCut] = useState(false);
  const listRef = useTruncated<HTMLDivElement>({ onTruncated: setIsCut });
  useEnd(poll, readOnly ? undefined : refresh);

  const areCountsKnown = options.every(({ votesCount }) => typeof votesCount === "number");
  const isDecided = Boolean(voted || expired);
  const hasResults = isDecided || (wantsResults && areCountsKnown);
  const [shown, setShown] = useState(BATCH);
  useEffect(() => setShown(BATCH), [hasResults, options.length]);

  /** The post that the vote was cast in */
  const voter = useRef<HTMLElement | null>(null);
  useEffect(() => {
    // The pressed button has gone, and the keys that act on the post would go nowhere.
    if (isDecided && document.activeElement === document.body) voter.current?.focus({ preventScroll: true });
  }, [isDecided]);

  async function whileLoading(work: () => Promise<void> | undefined) {
    setIsLoading(true);
    try {
      await work();
    } finally {
      setIsLoading(false);
    }
  }

  function vote(event: SubmitEvent) {
    event.preventDefault();
    if (readOnly || isLoading || choices.length === 0) return;
    voter.current = event.target instanceof Element ? event.target.closest("a, [tabindex]") : null;
    void whileLoading(async () => votePoll?.(choices)).catch(() =>
      showToastNotice(t("Unable to vote in poll")),
    );
  }

  function choose(index: number, isChosen: boolean) {
    if (!multiple) setChoices([index]);
    else setChoices((now) => (isChosen ? [...now, index] : now.filter((one) => one !== index)));
  }

  const revealed = options.slice(0, shown);
  const choicesText = t("{0, plural, one {# choice} other {# choices}}", [options.length]);
  const marker = shown < options.length && (
    <MoreOptions key={shown} onVisible={() => setShown((now) => Math.min(now + BATCH, options.length))} />
  );
  const classes = ["poll", readOnly && "read-only", isLoading && "loading"].filter(Boolean).join(" ");

  return (
    <div class={classes} lang={lang ?? undefined} dir="auto">
      {hasResults ? (
        <>
          <div class="poll-options" ref={listRef}>
            {revealed.map((option, index) => (
              <Result
                key={index}
                poll={poll}
                option={option}
                isOwn={Boolean(voted && poll.ownVotes?.includes(index))}
              />
            ))}
            {marker}
          </div>
          {!isDecided && (
            <div class="poll-actions">
              <button
                type="button"
                class="btn plain small"
                disabled={isLoading}
                onClick={(event) => {
                  event.preventDefault();
                  setWantsResults(false);
                }}
              >
                <Icon icon="arrow-left" size="s" /> {t("Hide results")}
              </button>
              {isCut && <small>{choicesText}</small>}
            </div>
          )}
        </>
      ) : (
        <form onSubmit={vote}>
          <div class="poll-options" ref={listRef}>
            {revealed.map(({ title }, index) => (
              <label class="poll-option" key={index}>
                <input
                  type={multiple ? "checkbox" : "radio"}
                  name="poll"
                  value={index}
                  checked={choices.includes(index)}
                  disabled={isLoading || readOnly}
                  readOnly={readOnly}
                  onChange={({ currentTarget }) => choose(index, currentTarget.checked)}
                />
                <span>
                  <EmojiText text={title} emojis={poll.emojis} />
                </span>
              </label>
            ))}
            {marker}
          </div>
          <div class="poll-actions">
            <button
              type="submit"
              class="btn small"
              disabled={readOnly || isLoading || choices.length === 0}
              onClick={() => pulse("medium")}
            >
              {t("Vote")}
            </button>
            {isCut && (
              <small>
                {multiple && choices.length > 0 ? `${choices.length} / ${options.length}` : choicesText}
              </small>
            )}
          </div>
        </form>
      )}
      <PollMeta poll={poll} choicesText={isDecided && isCut ? choicesText : undefined}>
        {!isDecided && !readOnly && areCountsKnown && (
          <button
            type="button"
            class="icon-btn"
            title={hasResults ? t("Hide results") : t("Show results")}
            disabled={isLoading}
            onClick={(event) => {
              event.preventDefault();
              setWantsResults((now) => !now);
            }}
          >
            <Icon
              icon={hasResults ? "eye-open" : "eye-close"}
              alt={hasResults ? t("Hide results") : t("Show results")}
            />
          </button>
        )}
        {!expired && !readOnly && (
          <button
            type="button"
            class="icon-btn"
            title={t("Refresh")}
            disabled={isLoading}
            onClick={(event) => {
              event.preventDefault();
              void whileLoading(async () => refresh?.()).catch(tellFailure);
            }}
          >
            <Icon icon="refresh" alt={t("Refresh")} />
          </button>
        )}
      </PollMeta>
    </div>
  );
}

interface ResultProps {
  poll: PollData;
  option: PollData["options"][number];
  isOwn: boolean;
}

function Result({ poll, option, isOwn }: ResultProps) {
  const total = (poll.multiple && poll.votersCount) || poll.votesCount || 0;
  const votes = option.votesCount ?? 0;
  const share = total > 0 ? votes / total : 0;
  const most = Math.max(...poll.options.map(({ votesCount }) => votesCount ?? 0));
  const format = getNumberFormat(getInterfaceLanguage(), {
    style: "percent",
    maximumFractionDigits: getShareDigits(total),
  });
  return (
    <div
      class={`poll-option poll-result${votes > 0 && votes === most ? " poll-option-leading" : ""}`}
      style={{ "--percentage": `${share * 100}%` }}
    >
      <span>
        <EmojiText text={option.title} emojis={poll.emojis} />
      </span>
      <b title={t("{optionVotesCount, plural, one {# vote} other {# votes}}", { optionVotesCount: votes })}>
        {isOwn && <Icon icon="check-circle" size="s" alt={t("Voted")} />} {format.format(share)}
      </b>
    </div>
  );
}

interface PollMetaProps {
  poll: PollData;
  choicesText?: string;
  children?: preact.ComponentChildren;
}

function PollMeta({ poll, choicesText, children }: PollMetaProps) {
  const { votersCount, expired, expiresAt } = poll;
  const votesCount = poll.votesCount ?? 0;
  const time = <RelativeTime datetime={expiresAt} />;
  return (
    <div class="poll-meta">
      <small>
        {choicesText && `${choicesText} • `}
        <RichText
          text="{votesCount, plural, one {<0>{0}</0> vote} other {<1>{1}</1> votes}}"
          values={{ votesCount, 0: shortenNumber(votesCount), 1: shortenNumber(votesCount) }}
          components={[<span title={String(votesCount)} />, <span title={String(votesCount)} />]}
        />
        {Boolean(votersCount) && votersCount !== votesCount && (
          <>
            {" • "}
            <RichText
              text="{votersCount, plural, one {<0>{0}</0> voter} other {<1>{1}</1> voters}}"
              values={{
                votersCount: votersCount ?? 0,
                0: shortenNumber(votersCount ?? 0),
                1: shortenNumber(votersCount ?? 0),
              }}
              components={[<span title={String(votersCount)} />, <span title={String(votersCount)} />]}
            />
          </>
        )}
        {" • "}
        {expired ? (
          expiresAt ? (
            <RichText text="Ended <0/>" components={[time]} />
          ) : (
            t("Ended")
          )
        ) : expiresAt ? (
          <RichText text="Ending <0/>" components={[time]} />
        ) : (
          t("Ending")
        )}
      </small>
      <span class="poll-buttons">{children}</span>
    </div>
  );
}

/** Stands after the last drawn option and asks for more when it comes into view. */
function MoreOptions({ onVisible }: { onVisible: () => void }) {
  const ref = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!ref.current) return;
    const observer = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && onVisible(), {
      threshold: 0.1,
    });
    observer.observe(ref.current);
    return () => observer.disconnect();
  }, []);
  return <div ref={ref} class="poll-more" />;
}
