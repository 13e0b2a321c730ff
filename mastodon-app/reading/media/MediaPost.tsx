/*
 * Turns one post into a set of picture cells, and into nothing when it has no media or a filter
 * hides it. The post comes from the status prop or else from the shared store; filters, the media
 * preference and the post's own flags become classes and data attributes that are the same on each
 * cell. A cell inside a scrolling list drops its content while it is far from view, but stays in
 * place itself.
 */
import type { HTMLAttributes } from "preact";
import { useContext, useEffect, useState } from "preact/hooks";
import { FilterContext, isFiltered } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { isCurrentAccount } from "../../core/storage/accounts.ts";
import { statusRoute } from "../post/statusRoute.ts";
import { watchNearness } from "../timeline/nearness.ts";
import { isInUse, RowsContext } from "../timeline/TimelineRow.tsx";
import { getMediaPreference } from "./getMediaPreference.ts";
import { Media } from "./Media.tsx";
import type { Attachment } from "./mediaKind.ts";

export interface MediaPostProps {
  class?: string;
  /** A stored post */
  statusID?: string;
  /** The post itself */
  status?: StoredStatus;
  instance: string;
  /** What each picture stands in */
  parent?: "div" | "li";
  /**
   * The index counts from 0, while the media-only number in the link of the same picture counts
   * from 1.
   */
  onMediaClick?: (event: MouseEvent, index: number, media: Attachment, post: StoredStatus) => void;
}

interface MediaCellProps extends HTMLAttributes<HTMLElement> {
  element: "div" | "li";
  [data: `data-${string}`]: string | undefined;
}

/** Holds one picture. Far out of view only its square stays, so that the list is as smooth as at its start. */
function MediaCell({ element: Cell, children, ...attributes }: MediaCellProps) {
  // Without a list around it there is no root to measure against, so the cell is never watched and
  // keeps its picture.
  const rows = useContext(RowsContext);
  // State rather than a ref: setting it draws again, and so the effect runs once the element is
  // there.
  const [cell, setCell] = useState<HTMLElement | null>(null);
  const [isFar, setFar] = useState(false);
  useEffect(() => {
    const root = rows?.root.current;
    if (!cell || !root) return;
    // The returned value is the effect's cleanup. A cell for which isInUse holds keeps its picture
    // even when it leaves the watched area.
    return watchNearness(cell, root, ({ isIntersecting, boundingClientRect: { width } }) => {
      // A hidden page has no sizes.
      if (width > 0) setFar(!isIntersecting && !isInUse(cell));
    });
  }, [cell]);
  return (
    <Cell {...attributes} ref={setCell}>
      {!isFar && children}
    </Cell>
  );
}

/** A post of which only the pictures are shown. */
export function MediaPost({
  class: className,
  statusID,
  status,
  instance,
  parent: element = "div",
  onMediaClick,
}: MediaPostProps) {
  const place = useContext(FilterContext);
  // Runs even when status is given, since hooks must be called in the same order on each draw,
  // before the early returns below.
  const stored = useEntry(states.statuses, statusKey(statusID, instance));
  const post = status ?? stored;
  if (!post?.mediaAttachments?.length) return null;
  const { id, account, sensitive, spoilerText, filtered, language, mediaAttachments, visibility } = post;
  // The user's own posts skip the filters altogether; for others, any action but "hide" still
  // draws the cells, marked as filtered.
  const decision = !isCurrentAccount(account.id, instance) && isFiltered(filtered, place);
  if (decision && decision.action === "hide") return null;

  const preference = getMediaPreference();
  const hidesAll = preference === "hide_all";
  const filterTitleStr = decision ? decision.titlesStr : "";
  const classes = [
    "media-post",
    className,
    `visibility-${visibility}`,
    decision && "filtered",
    (sensitive || hidesAll) && "has-spoiler",
    preference === "show_all" && "show-media",
  ];
  // Built from the post's own id, so it also exists when only status was given; the media id added
  // below keeps the cells of one post apart.
  const key = statusKey(id, instance);
  return (
    <>
      {mediaAttachments.map((media, index) => (
        <MediaCell
          key={`${key} ${media.id}`}
          element={element}
          data-state-post-id={statusID ? key : undefined}
          data-spoiler-text={
            spoilerText || (sensitive ? t("Sensitive media") : hidesAll ? t("Show media") : undefined)
          }
          data-filtered-text={
            decision
              ? filterTitleStr
                ? t("Filtered: {filterTitleStr}", { filterTitleStr })
                : t("Filtered")
              : undefined
          }
          class={classes.filter(Boolean).join(" ")}
        >
          <Media
            media={media}
            lang={language}
            to={`${statusRoute(id, instance)}?media-only=${index + 1}`}
            onClick={onMediaClick && ((event) => onMediaClick(event, index, media, post))}
          />
        </MediaCell>
      ))}
    </>
  );
}
