import { useContext } from "preact/hooks";
import { FilterContext, isFiltered } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { isCurrentAccount } from "../../core/storage/accounts.ts";
import { statusRoute } from "../post/statusRoute.ts";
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
  onMediaClick?: (event: MouseEvent, index: number, media: Attachment, post: StoredStatus) => void;
}

/** A post of which only the pictures are shown. */
export function MediaPost({
  class: className,
  statusID,
  status,
  instance,
  parent: Cell = "div",
  onMediaClick,
}: MediaPostProps) {
  const place = useContext(FilterContext);
  const stored = useEntry(states.statuses, statusKey(statusID, instance));
  const post = status ?? stored;
  if (!post?.mediaAttachments?.length) return null;
  const { id, account, sensitive, spoilerText, filtered, language, mediaAttachments, visibility } = post;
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
  const key = statusKey(id, instance);
  return (
    <>
      {mediaAttachments.map((media, index) => (
        <Cell
          key={`${key} ${media.id}`}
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
        </Cell>
      ))}
    </>
  );
}
