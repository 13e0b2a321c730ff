/*
 * The start page of the archive: it explains itself, takes the year to generate, and lists the
 * years kept on this device. Generating is left to the caller through callbacks, and while that
 * runs a loader takes the place of everything else. Removing a year is done here, in the archive
 * first and then in the list. Each listed year shows its size, its state and the time zone it was
 * made in.
 */
import { useState } from "preact/hooks";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { formatBytes } from "../../core/kit/numbers.ts";
import { toLatinDigits } from "../../core/util/latinDigits.ts";
import { getArchivedYears, removeYearPosts, type YearFacts } from "./yearArchive.ts";
import { formatOffset, getDefaultYear } from "./yearPosts.ts";

interface YearStartProps {
  isGenerating: boolean;
  /** The user's server can't search, so every later post is read, too. */
  isSlow: boolean;
  /**
   * Gets the text as typed, with Latin digits and trimmed, but not checked to be a year.
   */
  onGenerate: (year: string) => void;
  /**
   * Gets the number of a year that is already in the list, so nothing has to be parsed.
   */
  onRegenerate: (year: number) => void;
}

/** What the archive is, the way to a new year, and the years that are there */
export function YearStart({ isGenerating, isSlow, onGenerate, onRegenerate }: YearStartProps) {
  // Mirrors the open state of the details element so that the button inside can close it. The
  // browser opens the element by itself; without `onToggle` this would still be false, and setting
  // it to false would change nothing.
  const [isExplained, setExplained] = useState(false);
  // The function is handed over, not called, so the archive is asked at the first render only.
  // Later changes to the list have to go through `setYears`, as `remove` does.
  const [years, setYears] = useState(getArchivedYears);
  // Has to stay below the hooks, which must run in the same order at each render.
  if (isGenerating) {
    return (
      <div class="state" role="status">
        <Loader abrupt />
        <p>Generating Year in Posts…</p>
        <p class="insignificant">This might take a while.</p>
      </div>
    );
  }

  async function remove(year: number) {
    if (!confirm(`Remove year ${year} posts?`)) return;
    try {
      // The list changes only after the archive has let go of the year. If that fails, the year
      // stays on show and can be tried again.
      await removeYearPosts(year);
      setYears(years.filter((one) => one.year !== year));
    } catch {
      alert("Failed to remove year data");
    }
  }

  return (
    <div class="year-start" lang="en" dir="ltr">
      <h1>
        Year in Posts <sup>beta</sup>
      </h1>
      <p>A year-at-a-glance view of your posts.</p>
      <details open={isExplained} onToggle={({ currentTarget }) => setExplained(currentTarget.open)}>
        <summary>What is this?</summary>
        <p>
          Year in Posts is a simple, searchable archive of your posts, offering a year-at-a-glance view with
          calendar visualizations and straight-forward interface to sort and filter through posts.
        </p>
        <img src="./year-in-posts.svg" width="1200" height="900" alt="Preview of Year in Posts UI" />
        <button type="button" class="btn plain" onClick={() => setExplained(false)}>
          Let's explore my posts
        </button>
      </details>
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // A missing field would give null, which becomes an empty string here instead of the
          // text "null". Whether the text is a year is for `onGenerate` to decide.
          onGenerate(toLatinDigits(String(new FormData(event.currentTarget).get("year") ?? "")).trim());
        }}
      >
        {/* Number fields drop the digits of Arabic and Persian keyboards. */}
        <input
          inputMode="numeric"
          autoComplete="off"
          name="year"
          required
          defaultValue={String(getDefaultYear())}
          aria-label="Year"
        />
        <button type="submit" class="btn primary">
          <span>Generate</span> <Icon icon="arrow-right" />
        </button>
      </form>
      <p class="insignificant">
        <small>
          This downloads your posts (excluding media files) from the server and saves them locally. It may
          take a longer time and require more disk space.
        </small>
      </p>
      {isSlow && (
        <p>
          <small>
            ⚠️ Your server doesn't support advanced search, this will make more requests to the server and take
            much longer time.
          </small>
        </p>
      )}
      <p class="insignificant">
        <small>
          Once archived, updated or deleted posts are not reflected in the archive until regenerated.
        </small>
      </p>
      {years.length > 0 && (
        <section>
          <h2>Archived Year in Posts:</h2>
          <ul>
            {years.map((facts) => (
              <li key={facts.year}>
                <Link class="btn plain" to={`/yip?year=${facts.year}`}>
                  <Icon icon="month" /> <b>{facts.year}</b>
                </Link>
                <span>{facts.count} posts</span>
                {facts.isPartial && <span class="tag warning">⚠️ Incomplete</span>}
                {facts.size > 0 && (
                  <span class="tag" title={`${facts.size.toLocaleString(getInterfaceLanguage())} bytes`}>
                    ~{formatBytes(facts.size)}
                  </span>
                )}
                <MenuConfirm
                  confirmLabel={`Regenerate ${facts.year} posts?`}
                  onClick={() => onRegenerate(facts.year)}
                >
                  <button type="button" class="btn plain small" title={String(facts.fetchedAt)}>
                    <Icon icon="refresh" />{" "}
                    {new Date(facts.fetchedAt).toLocaleDateString(getInterfaceLanguage(), {
                      year: "numeric",
                      month: "short",
                      day: "numeric",
                    })}{" "}
                    <TimeZone {...facts} />
                  </button>
                </MenuConfirm>
                <button type="button" class="btn plain danger small" onClick={() => void remove(facts.year)}>
                  <Icon icon="x" /> <span>Remove</span>
                </button>
              </li>
            ))}
          </ul>
        </section>
      )}
    </div>
  );
}

/** Warns where days may have moved since. */
function TimeZone({ timezoneOffset }: YearFacts) {
  // Without a stored offset there is nothing to compare. The test is for undefined because 0 is a
  // real offset, that of UTC.
  if (timezoneOffset === undefined) return null;
  // Offsets are minutes from local time to UTC, so two hours ahead of UTC is -120. Days are told
  // apart by local time: a post at 23:30 there falls on the next day one zone further east. Both
  // sides are compared as the text the reader sees, and equal texts give a plain tag, different
  // ones a warning.
  const [stored, current] = [formatOffset(timezoneOffset), formatOffset(new Date().getTimezoneOffset())];
  if (stored === current) {
    return (
      <span class="tag" title={stored}>
        {stored}
      </span>
    );
  }
  return (
    <span class="tag warning" title={`Generated in ${stored}, current timezone is ${current}`}>
      ⚠️ <Icon icon="time" size="s" /> {stored}
    </span>
  );
}
