/*
 * Lets the reader choose how far back a catch-up goes, and lists the stored ones to open or
 * remove. The slider and its switch belong to the caller: they come in as `reach` and go back
 * through `onChange`, while `start` turns them into a duration in milliseconds for `onStart`. The
 * stored list is loaded on mount and again after each removal. From it comes the end of the last
 * complete catch-up, on which both the overlap notice and the "until the last" switch depend. The
 * help text for the results page stands here as well.
 */
import { useEffect, useState } from "preact/hooks";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { type Message, msg, t } from "../../core/i18n/t.ts";
import { getDateTimeFormat } from "../../core/kit/dates/getDateTimeFormat.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { type CatchupSummary, listCatchups, removeCatchup } from "./catchupRecords.ts";

const HOUR_MS = 3_600_000;
/**
 * The slider's last step. It has to equal the length of `CATCHUP_RANGES`, which is read at `step -
 * 1`: step 1 is "last 1 hour" and step 13 "beyond 12 hours". The casts to `Message` would hide a
 * missing entry from the type checker.
 */
const BEYOND = 13;
const NOTE_FROM = 3;

/** Steps of the slider: 1 to 12 hours, and everything */
const CATCHUP_RANGES: readonly Message[] = [
  msg("last 1 hour"),
  msg("last 2 hours"),
  msg("last 3 hours"),
  msg("last 4 hours"),
  msg("last 5 hours"),
  msg("last 6 hours"),
  msg("last 7 hours"),
  msg("last 8 hours"),
  msg("last 9 hours"),
  msg("last 10 hours"),
  msg("last 11 hours"),
  msg("last 12 hours"),
  msg("beyond 12 hours"),
];

/**
 * Asked for at each use rather than kept in a constant, so that dates follow a change of the
 * interface language.
 */
const getFormat = () =>
  getDateTimeFormat(getInterfaceLanguage(), {
    year: "numeric",
    month: "short",
    day: "numeric",
    hour: "numeric",
    minute: "numeric",
  });

export const formatCatchupDate = (ms: number) => getFormat().format(ms);

function CatchupRange({ startAt, endAt }: Pick<CatchupSummary, "startAt" | "endAt">) {
  // A null start means that no lower limit is known, so an ellipsis stands in its place.
  if (startAt === null) return <>…{` – ${formatCatchupDate(endAt)}`}</>;
  // `formatRange` writes what both ends share only once where the language allows it, such as the
  // date of two times on one day.
  return <>{getFormat().formatRange(startAt, endAt)}</>;
}

/** How far back the user wants to go */
export interface CatchupReach {
  /** Where the slider stands, from 1 */
  step: number;
  /** At the slider's end: no further than to the last catch-up, where there is one */
  isUntilLast: boolean;
}

export interface CatchupStartProps {
  reach: CatchupReach;
  /**
   * Called for each movement of the slider and of the switch, with the other field carried over.
   * The caller must hand the new value back, since nothing here keeps it.
   */
  onChange: (reach: CatchupReach) => void;
  /** `duration` in milliseconds; null for everything that there is */
  onStart: (duration: number | null) => void;
}

/** Asks how far back to go, and lists the catch-ups from before. */
export function CatchupStart({ reach, onChange, onStart }: CatchupStartProps) {
  const { step, isUntilLast } = reach;
  const [previous, setPrevious] = useState<readonly CatchupSummary[]>([]);
  const [isExplained, setExplained] = useState(false);
  const load = async () => setPrevious(await listCatchups());
  // `void` drops the promise, as an effect may return only a cleanup function or nothing.
  useEffect(() => void load(), []);

  const isBeyond = step === BEYOND;
  // Fixed for one draw, so the overlap and the date beside the slider are reckoned from the same
  // moment.
  const now = Date.now();
  // One that broke off has left out posts, which are still to come. One that ended later than now tells nothing: the clock was
  // ahead then.
  const lastEnd = previous.find(({ isPartial, endAt }) => !isPartial && endAt <= now)?.endAt;
  // If the last one ended 3 hours ago, step 5 overlaps with it, but step 2 doesn't. `find` takes
  // the first match, so this is the latest end as long as the list comes newest first. At the
  // slider's end no notice is needed, because the switch is offered instead.
  const overlaps = lastEnd !== undefined && !isBeyond && now - lastEnd < step * HOUR_MS;
  // Also tells TypeScript that `lastEnd` is a number wherever this is true.
  const canEndAtLast = isBeyond && lastEnd !== undefined;

  function start() {
    // Step 4 gives 14,400,000 ms. At the slider's end the duration reaches back to the last
    // catch-up, or is null without a limit. The clock is read again here, since the page may have
    // stood open for long after `now` was taken; the older value would make the duration too short
    // and leave a gap.
    if (!isBeyond) onStart(step * HOUR_MS);
    else onStart(canEndAtLast && isUntilLast ? Date.now() - lastEnd : null);
  }

  async function remove(id: string) {
    const notice = showToastNotice(t("Removing Catch-up {0}", [id]));
    try {
      await removeCatchup(id);
      showToastNotice(t("Catch-up {0} removed", [id]));
    } catch {
      // The list, read again, still has it.
    }
    // Reached after success and failure alike, so the notice of the work in progress doesn't stay,
    // and the list is read again in both cases.
    notice.hideToast();
    await load();
  }

  // `details` opens and closes by itself, so `onToggle` copies its state into `isExplained`.
  // Without that, the button inside would set false over false, and nothing would close.
  return (
    <section class="catchup-start">
      <h1>
        {t("Catch-up")} <sup>{t("beta")}</sup>
      </h1>
      <details
        open={isExplained}
        onToggle={({ currentTarget }) => setExplained((currentTarget as HTMLDetailsElement).open)}
      >
        <summary>{t("What is this?")}</summary>
        <p>
          {t(
            "Catch-up is a separate timeline for your followings, offering a high-level view at a glance, with a simple, email-inspired interface to effortlessly sort and filter through posts.",
          )}
        </p>
        <img
          src="./screenshots/catch-up.webp"
          width="1200"
          height="900"
          alt={t("Preview of Catch-up UI")}
          loading="lazy"
        />
        <button type="button" class="btn plain" onClick={() => setExplained(false)}>
          {t("Let's catch up")}
        </button>
      </details>
      <p>{t("Let's catch up on the posts from your followings.")}</p>
      <p>
        <b>{t("Show me all posts from…")}</b>
      </p>
      <div class="catchup-range">
        <input
          type="range"
          min={1}
          max={BEYOND}
          step={1}
          value={step}
          list="catchup-ranges"
          aria-label={t("Show me all posts from…")}
          aria-valuetext={t(CATCHUP_RANGES[step - 1] as Message)}
          onInput={({ currentTarget }) => onChange({ ...reach, step: Number(currentTarget.value) })}
        />
        <datalist id="catchup-ranges">
          {CATCHUP_RANGES.map((label, index) => (
            <option key={label} value={index + 1} label={t(label)} />
          ))}
        </datalist>
        <span>
          {t(CATCHUP_RANGES[step - 1] as Message)}
          <br />
          <small class="insignificant">
            {isBeyond ? t("until the max") : niceDateTime(new Date(now - step * HOUR_MS))}
          </small>
        </span>
        <button type="button" class="btn" onClick={start}>
          {t("Catch up")}
        </button>
      </div>
      {overlaps && (
        <p class="insignificant">
          <Icon icon="info" /> {t("Overlaps with your last catch-up")}
        </p>
      )}
      {canEndAtLast && (
        <p>
          <label>
            <input
              class="switch"
              type="checkbox"
              checked={isUntilLast}
              onChange={({ currentTarget }) => onChange({ ...reach, isUntilLast: currentTarget.checked })}
            />{" "}
            {t("Until the last catch-up ({0})", [formatCatchupDate(lastEnd)])}
          </label>
        </p>
      )}
      <p>
        <small class="insignificant">
          {t(
            "Note: your server might only show a maximum of 800 posts in the Home timeline regardless of the time range. Could be less or more.",
          )}
        </small>
      </p>
      {previous.length > 0 && (
        <section class="catchup-previous">
          <h2>{t("Previously…")}</h2>
          <ul>
            {previous.map(({ id, count, startAt, endAt }) => (
              <li key={id}>
                <Link to={`/catchup?id=${encodeURIComponent(id)}`}>
                  <Icon icon="history2" />{" "}
                  <span>
                    <CatchupRange startAt={startAt} endAt={endAt} />
                  </span>
                </Link>{" "}
                <small class="insignificant">{t("{0, plural, one {# post} other {# posts}}", [count])}</small>{" "}
                <MenuConfirm
                  align="end"
                  menuItemClassName="danger"
                  confirmLabel={t("Remove this catch-up?")}
                  onClick={() => void remove(id)}
                >
                  <button type="button" class="icon-btn">
                    <Icon icon="x" alt={t("Remove")} />
                  </button>
                </MenuConfirm>
              </li>
            ))}
          </ul>
          {previous.length >= NOTE_FROM && (
            <p>
              <small>{t("Note: Only max 3 will be stored. The rest will be automatically removed.")}</small>
            </p>
          )}
        </section>
      )}
    </section>
  );
}

/**
 * The letters and the full stop listed here are handled by `handleKeyDown` in `CatchupResults`, so
 * a key changed there has to be changed here too. Enter has no action in that handler.
 */
export const CatchupHelp = () => (
  <dl class="catchup-help">
    <dt>{t("Top links")}</dt>
    <dd>{t("Links shared by followings, sorted by shared counts, boosts and likes.")}</dd>
    <dt>{t("Sort: Density")}</dt>
    <dd>
      {t(
        'Posts are sorted by information density or depth. Shorter posts are "lighter" while longer posts are "heavier". Posts with photos are "heavier" than posts without photos.',
      )}
    </dd>
    <dt>{t("Group: Authors")}</dt>
    <dd>{t("Posts are grouped by authors, sorted by posts count per author.")}</dd>
    <dt>{t("Keyboard shortcuts")}</dt>
    <dd>
      <kbd>j</kbd>: {t("Next post")}
    </dd>
    <dd>
      <kbd>k</kbd>: {t("Previous post")}
    </dd>
    <dd>
      <kbd>l</kbd>: {t("Next author")}
    </dd>
    <dd>
      <kbd>h</kbd>: {t("Previous author")}
    </dd>
    <dd>
      <kbd>Enter</kbd>: {t("Open post details")}
    </dd>
    <dd>
      <kbd>.</kbd>: {t("Scroll to top")}
    </dd>
  </dl>
);
