/*
 * Draws one post by picking the form that fits it: a placeholder for a missing or loading post, a
 * folded notice for a filtered one, a wrapper for a boost, or the full article. The post comes
 * from the props or from shared state under a key made of id and server, and the stored copy takes
 * over once it is newer or has been acted on. Filters are applied before the boost check, and a
 * boost hands its inner post back to the same entry component, so that post goes through the whole
 * path again. Hooks run ahead of the early returns that depend on the data.
 */
import { memo } from "preact/compat";
import { useContext, useErrorBoundary } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { FilterContext, isFiltered } from "../../core/content/filters.ts";
import { hashtagRoute } from "../../core/content/hashtagRoute.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { useEditHistory } from "../../core/kit/editHistory.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { accountKey } from "../../core/state/accountKey.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus, statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import type { Attachment } from "../media/mediaKind.ts";
import { CompactReply } from "./CompactReply.tsx";
import { FilteredStatus } from "./FilteredStatus.tsx";
import { PostArticle } from "./PostArticle.tsx";
import { showVersion } from "./showVersion.ts";
import "./StatusView.css";

/**
 * A post is named by `statusID` or handed over as `status`. With both, the id of `status` makes
 * the lookup key. With neither a post nor a stored entry to show, nothing is drawn.
 */
export interface StatusViewProps {
  /** A stored post, drawn anew with each change */
  statusID?: string;
  /** The post itself, for those that are not stored */
  status?: StoredStatus;
  /** The server that the post was read from; the user's own unless given */
  instance?: string;
  size?: "s" | "m" | "l";
  contentTextWeight?: boolean;
  readOnly?: boolean;
  enableCommentHint?: boolean;
  /** Inside a thread */
  withinContext?: boolean;
  skeleton?: boolean;
  enableTranslate?: boolean;
  forceTranslate?: boolean;
  previewMode?: boolean;
  allowFilters?: boolean;
  onMediaClick?: (event: MouseEvent, index: number, media: Attachment, post: StoredStatus) => void;
  /** How deep in quotes it stands */
  quoted?: number;
  quoteDomain?: string;
  onStatusLinkClick?: (event: MouseEvent, post: StoredStatus) => void;
  showFollowedTags?: boolean;
  /** Whether it has a menu; where that isn't said, its size and place decide. */
  allowContextMenu?: boolean;
  showActionsBar?: boolean;
  showReplyParent?: boolean;
  mediaFirst?: boolean;
  showCommentCount?: boolean;
  showQuoteCount?: boolean | ((count: number) => boolean);
  /** Stands for a post of a thread that is missing. */
  ghost?: { inReplyToAccountId?: string | null };
}

const NOBODY = { id: "", acct: "", username: "" } as StoredStatus["account"];

/** A post wherever one is shown. One that is damaged says so and leaves the others alone. */
export const StatusView = memo(
  function StatusView(props: StatusViewProps) {
    // Called before the branches below so that the hook runs on every render, whichever form is
    // drawn. The reset function isn't taken, so after a throw this instance stays a placeholder
    // until it is mounted anew.
    const [error] = useErrorBoundary((thrown) => console.error("[post]", thrown));
    if (error) return <GhostPost ghost={{}} size={props.size} />;
    if (props.ghost) return <GhostPost {...props} />;
    if (props.skeleton) return <SkeletonPost {...props} />;
    return <KnownPost {...props} />;
  },
  ({ status: before, ...rest }, { status: after, ...next }) => {
    // Names from both sides are joined so that a prop that was added or dropped counts as a change
    // too. Looking only at the old names would miss a new one.
    const names = new Set([...Object.keys(rest), ...Object.keys(next)]) as Set<keyof typeof rest>;
    // `status` is compared by id alone: a fresh object with the same id doesn't cause a redraw,
    // and later changes arrive through the store entries that `KnownPost` reads. Other props
    // compare by identity, so an inline callback made on each render defeats the memo.
    return before?.id === after?.id && [...names].every((name) => Object.is(rest[name], next[name]));
  },
);

function GhostPost({ ghost, instance, size }: StatusViewProps) {
  // Without an author id the lookup key is undefined, and the placeholder shows only its text and,
  // unless small, a bare avatar.
  const id = ghost?.inReplyToAccountId;
  const account = useEntry(
    states.accounts,
    id ? accountKey(id, clientApi({ instance }).instance) : undefined,
  );
  return (
    <div class={`status ghost ${size === "s" ? "small" : "medium"}`}>
      {size !== "s" && (
        <Avatar url={account?.avatarStatic || account?.avatar} size={44} squircle={account?.bot} />
      )}
      <div class="container">
        {account && (
          <div class="meta">
            <NameText account={account} instance={instance} />
          </div>
        )}
        <p class="insignificant">{t("Post unavailable")}</p>
      </div>
    </div>
  );
}

function SkeletonPost({ size }: StatusViewProps) {
  return (
    <div class={`status skeleton ${size === "s" ? "small" : size === "l" ? "large" : "medium"}`} aria-hidden>
      {size !== "s" && <Avatar size={44} />}
      <div class="container">
        <i style={{ width: "40%" }} />
        <i />
        <i style={{ width: "75%" }} />
      </div>
    </div>
  );
}

function KnownPost(props: StatusViewProps) {
  const {
    statusID,
    status: given,
    readOnly,
    previewMode,
    allowFilters,
    size,
    quoted,
    showReplyParent,
  } = props;
  const { instance } = clientApi({ instance: props.instance });
  // Falls back to an empty string so that the store hooks below always have a string key and can
  // run unconditionally.
  const key = statusKey(given?.id ?? statusID, instance) ?? "";
  const stored = useEntry(states.statuses, key);
  const hasActed = useEntry(states.actedPosts, key);
  // Edit times are compared as strings, a missing one counting as empty. A stored copy with an
  // edit time therefore beats a given post without one, while equal times keep the given post.
  const isOutdated = hasActed || (stored?.editedAt ?? "") > (given?.editedAt ?? "");
  // The pin mark is taken from the given post, because the stored copy replaces all its other
  // fields.
  const found = given && stored && isOutdated ? { ...stored, _pinned: given._pinned } : (given ?? stored);
  const { editHistoryMode, editHistoryRef, editedAtIndex = 0, statusID: editedID } = useEditHistory();
  const place = useContext(FilterContext);
  // Must stay below the hooks: returning earlier would change their number between renders once
  // the post turns up.
  if (!found) return null;

  // Truthy only when edit history is open for this very post and has an entry at the chosen index;
  // otherwise the current text is shown.
  const version =
    editHistoryMode && editedID === found.id && found.editedAt && editHistoryRef?.current?.[editedAtIndex];
  // The id is written last, so the result keeps the post's own id whatever the version holds.
  const shown: StoredStatus = version ? { ...showVersion(found, version), id: found.id } : found;
  // What waits for its time on the server has no author yet.
  const post = shown.account ? shown : { ...shown, account: NOBODY };

  // Where people post pictures, these are what a post is about.
  const drawnSize = props.mediaFirst && post.mediaAttachments?.length ? "s" : size;
  // `allowFilters` wins over the other two: a read-only post with it set gives false here and is
  // filtered as usual.
  const isFree = (readOnly || previewMode) && !allowFilters;
  const isMine = post.account.id === getCurrentAccountID();
  const decision = !isMine && !isFree && isFiltered(post.filtered, place);
  if (decision && decision.action === "hide") return null;
  // A large post is folded only when `allowFilters` is set; otherwise it goes on to be drawn in
  // full. The test uses the requested size, not the one reduced for media.
  if (decision && decision.action === "warn" && (allowFilters || size !== "l")) {
    return (
      <FilteredStatus
        status={post}
        titles={decision.titlesStr}
        instance={instance}
        showFollowedTags
        quoted={Boolean(quoted)}
      />
    );
  }
  if (post.reblog) return <Boost {...props} post={post} boosted={post.reblog} instance={instance} />;

  const article = (
    <PostArticle
      {...props}
      size={drawnSize}
      post={post}
      current={found}
      instance={instance}
      blurred={decision && decision.action === "blur" ? decision.titlesStr : undefined}
      keepStored={() => {
        // The check has to precede setting the flag, or the given post would never be saved. Once
        // the flag is set, this component draws from the stored copy, and later calls skip the
        // save.
        if (given && !states.actedPosts[key])
          saveStatus(found, instance, { sync: true, skipThreading: true });
        states.actedPosts[key] = true;
      }}
    />
  );
  return (
    <>
      {showReplyParent && post.inReplyToId && post.inReplyToAccountId && <CompactReply sKey={key} />}
      {props.showFollowedTags ? <FollowedTags postKey={key}>{article}</FollowedTags> : article}
    </>
  );
}

interface BoostProps extends StatusViewProps {
  post: StoredStatus;
  boosted: StoredStatus;
}

/**
 * With `statusID` the boosted post is looked up by its own id, so it must be stored under the same
 * server or nothing appears inside the wrapper. Without it, the object is passed along directly.
 */
function Boost({
  post,
  boosted,
  statusID,
  instance,
  size,
  contentTextWeight,
  readOnly,
  mediaFirst,
}: BoostProps) {
  const { account } = post;
  // Only these props reach the inner post; others, such as `quoted` or `allowFilters`, are left
  // unset there.
  const shown = { instance, size, contentTextWeight, readOnly, mediaFirst };
  const name = <NameText account={account} instance={instance} showAvatar />;
  return (
    <div
      class={account.group ? "status-group" : "status-reblog"}
      data-state-post-id={statusKey(post.id, instance)}
    >
      <div class="status-pre-meta">
        {account.group ? (
          <>
            <Icon icon="group" size="l" alt={t("Group")} /> {name}
          </>
        ) : (
          <>
            <Icon icon="rocket" size="l" />{" "}
            <RichText text="<0/> <1>boosted</1>" components={[name, <span />]} />
          </>
        )}
      </div>
      {statusID ? (
        <StatusView {...shown} statusID={boosted.id} enableCommentHint={!account.group} />
      ) : (
        <StatusView {...shown} status={boosted} enableCommentHint={!account.group} />
      )}
    </div>
  );
}

/** Names the hashtags that brought a stranger's post into the home timeline. */
function FollowedTags({ postKey, children }: { postKey: string; children: preact.ComponentChildren }) {
  const tags = useEntry(states.statusFollowedTags, postKey);
  // With no tags the children come back without a wrapper. Otherwise at most three are named, so
  // five tags show the first three.
  if (!tags?.length) return <>{children}</>;
  return (
    <div class="status-followed-tags">
      <div class="status-pre-meta">
        <Icon icon="hashtag" size="l" />{" "}
        {tags.slice(0, 3).map((tag) => (
          <Link key={tag} to={hashtagRoute(tag)} class="status-followed-tag-item">
            {tag}
          </Link>
        ))}
      </div>
      {children}
    </div>
  );
}
