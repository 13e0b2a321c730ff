import { clientApi } from "../../core/api/clients.ts";
import { isFiltered } from "../../core/content/filters.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getCurrentAccountID, isCurrentAccount } from "../../core/storage/accounts.ts";
import type { DisplayGroup, TypedAccount } from "./groupNotifications.ts";

const LIKE_AND_BOOST = "favourite+reblog";
/** Of these the server may know more people than it names. */
const CROWDS = ["favourite", "reblog", "follow", "admin.sign_up"];
const ABOUT_TALK = ["mention", "quote"];

export interface NotificationFacts {
  type: string;
  /** What it is about: of a boost, the post that was boosted */
  post: StoredStatus | undefined;
  /** Whether the user's own doing is told */
  isMine: boolean;
  isOwnPost: boolean;
  isReply: boolean;
  /** Whether the server knows of more people than it names */
  isRemote: boolean;
  /** How many people */
  count: number;
  postsCount: number;
  people: readonly TypedAccount[];
}

/** Likes and boosts lie in one group, though nobody may have done the other. */
function resolveType({ type = "", _accounts = [] }: DisplayGroup): string {
  if (type !== LIKE_AND_BOOST) return type;
  const did = (wanted: string) => _accounts.some(({ _types }) => _types?.includes(wanted));
  if (!did("reblog")) return "favourite";
  return did("favourite") ? type : "reblog";
}

/** What the line of a notification says, whichever way it was fetched. */
export function getNotificationFacts(group: DisplayGroup, server?: string): NotificationFacts {
  const { instance } = clientApi({ instance: server });
  const { account, status, notificationsCount = 0, _accounts, _statuses } = group;
  const type = resolveType(group);
  const post: StoredStatus | undefined = status?.reblog ?? status ?? undefined;
  const people = _accounts ?? (group.sampleAccounts ?? []).filter((account) => account !== undefined);
  const isRemote = notificationsCount > 0 && notificationsCount > people.length;
  const isMine = (id: string | undefined) => id !== undefined && isCurrentAccount(id, instance);
  // A malformed post must not take the whole list along.
  const isOwnPost = isMine(post?.account?.id);
  const repliesTo = post?.inReplyToAccountId;
  return {
    type,
    post,
    isMine: isMine(account?.id),
    isOwnPost,
    isReply: Boolean(repliesTo) && repliesTo !== getCurrentAccountID() && isOwnPost,
    isRemote,
    count: isRemote && CROWDS.includes(type) ? notificationsCount : people.length || (account ? 1 : 0),
    postsCount: _statuses?.length || (post ? 1 : 0),
    people,
  };
}

/** Whether there is a line to draw: some lack their post, and the user's filters hide others. */
export function isNotificationShown(group: DisplayGroup, server?: string): boolean {
  const { type, post, isMine, isOwnPost } = getNotificationFacts(group, server);
  if (!post) return !ABOUT_TALK.includes(type);
  if (isMine || isOwnPost) return true;
  const decision = isFiltered(post.filtered, "notifications");
  return !(decision && decision.action === "hide");
}
