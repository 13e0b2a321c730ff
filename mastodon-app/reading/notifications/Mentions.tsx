/*
 * Shows a timeline of mentions with a bar to choose between all and private ones, and a box to
 * keep only followed people. The two choices select the source, whose properties are spread into
 * the timeline, and together they form the refresh key. On a page of its own the first choice is
 * read from the address; in a column it is local state.
 */
import { useMemo, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { useKeptState } from "../lists/useKeptState.ts";
import { Timeline } from "../timeline/Timeline.tsx";
import { createMentionsSource, type KnownRelationships } from "./mentionsSource.ts";
import "./notifications.css";

/**
 * Stands outside the component, so it outlives any single mount.
 */
const memory = new HistoryMemory<boolean>();

/** The posts that mention the user, or their private conversations. */
export function Mentions({ columnMode }: ColumnProps) {
  const [search] = useSearchParams();
  // Counts in a column only, where a choice mustn't change the address of the whole page.
  const [isColumnPrivate, setColumnPrivate] = useState(false);
  const [onlyFollowings, setOnlyFollowings] = useKeptState(memory, false);
  // One object for the life of the component, given to every source made here. What one source
  // puts into it is there for the next after a switch.
  const [known] = useState<KnownRelationships>({});
  const isPrivate = columnMode ? isColumnPrivate : search.get("type") === "private";
  // A new source is made only when a choice changes; known never does, so it isn't among the
  // dependencies.
  const source = useMemo(
    () => createMentionsSource(isPrivate, onlyFollowings, known),
    [isPrivate, onlyFollowings],
  );
  useTitle(isPrivate ? t("Private mentions") : t("Mentions"), "/mentions");

  const choices = [
    { text: t("All"), to: "/mentions", isChosen: !isPrivate, value: false },
    { text: t("Private"), to: "/mentions?type=private", isChosen: isPrivate, value: true },
  ];
  // Either choice changes the refresh string, for example from "false false" to "true false", and
  // the shown items are then cleared.
  return (
    <Timeline
      title={t("Mentions")}
      id="mentions"
      emptyText={t("No one mentioned you :(")}
      errorText={t("Unable to load mentions.")}
      instance={clientApi().instance}
      {...source}
      useItemID
      filterContext="notifications"
      refresh={`${isPrivate} ${onlyFollowings}`}
      clearWhenRefresh
      timelineStart={
        <div class="filter-bar mentions-bar">
          {choices.map(({ text, to, isChosen, value }) => (
            <Link
              key={to}
              to={to}
              class={isChosen ? "is-active" : undefined}
              aria-current={isChosen ? "true" : "false"}
              onClick={(event) => {
                // On a page the link does its work through the address. In a column its navigation
                // is stopped and the value is stored instead.
                if (!columnMode) return;
                event.preventDefault();
                setColumnPrivate(value);
              }}
            >
              {text}
            </Link>
          ))}
          <label>
            <input
              type="checkbox"
              checked={onlyFollowings}
              onChange={({ currentTarget }) => setOnlyFollowings(currentTarget.checked)}
            />
            {t("Only followings")}
          </label>
        </div>
      }
    />
  );
}
