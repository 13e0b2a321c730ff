import { createUnavailablePost, getNotificationKind, parseUri } from "../../core/dataHelpers.ts";
import { Signal } from "../../core/signals.ts";
import type { NotificationView, PagedCollection, Post, Profile } from "../../core/wire.ts";
import type { PostViews, ProfileViews, ViewInputs } from "./viewInputs.ts";

export type HydratedNotification = Omit<NotificationView, "author" | "reasonSubject"> & {
  author: Profile;
  /** The URI that the network names; for "subscribed-post" the new post itself. */
  reasonSubject?: string | Post | null;
  /** What was liked or reposted. */
  subject?: Post;
  /** The reply, mention or quote, and what it answers. */
  post?: Post | null;
  parentPost?: Post | null;
};

/** People whom the reader has blocked or muted don't notify; whom the reader also follows does. */
function shouldHideNotification({ author }: HydratedNotification): boolean {
  const { viewer } = author;
  return Boolean(viewer?.blocking || (viewer?.muted && !viewer.following));
}

/** The network doesn't tell likes of a feed from likes of a post. */
const isFeedLike = ({ reason, reasonSubject }: NotificationView) =>
  reason === "like" && parseUri(reasonSubject ?? "").collection === "app.bsky.feed.generator";

/** What others did, with the posts that it is about. */
export function createNotificationViews(views: ViewInputs & PostViews & ProfileViews) {
  const { $hydratedPosts, dataStore, hydrateListed } = views;

  const $notifications = hydrated(dataStore.$notifications);
  const $mentionNotifications = hydrated(dataStore.$mentionNotifications);

  function hydrated($page: Signal.State<PagedCollection<"notifications", NotificationView> | null>) {
    return new Signal.Computed(
      () => $page.get()?.notifications.flatMap((notification) => readNotification(notification)) ?? null,
    );
  }

  /** One malformed notification must not take the others along. */
  function readNotification(rawNotification: NotificationView): HydratedNotification[] {
    try {
      const notification = hydrateNotification(rawNotification);
      return shouldHideNotification(notification) ? [] : [notification];
    } catch (error) {
      console.error("A notification can't be read", error, rawNotification);
      return [];
    }
  }

  function hydrateNotification(rawNotification: NotificationView): HydratedNotification {
    const { indexedAt } = rawNotification;
    const lastSeenAt = dataStore.$notificationsLastSeenAt.get();
    return {
      ...rawNotification,
      author: hydrateListed(rawNotification.author),
      ...(lastSeenAt ? { isRead: Date.parse(indexedAt) <= Date.parse(lastSeenAt) } : {}),
      ...findPosts(rawNotification),
    };
  }

  function findPosts(notification: NotificationView): Partial<HydratedNotification> {
    if (isFeedLike(notification)) return { reason: "feedgen-like" };
    const { getSubjectUri, ownPost } = getNotificationKind(notification.reason);
    if (getSubjectUri) {
      const uri = getSubjectUri(notification) ?? "";
      return { subject: $hydratedPosts.get(uri) ?? createUnavailablePost(uri) };
    }
    if (!ownPost) return {};
    const post = $hydratedPosts.get(notification.uri);
    if (ownPost === "news") return { reasonSubject: post };
    const { reply }: { reply?: { parent?: { uri?: string } } } = notification.record ?? {};
    const parentUri = reply?.parent?.uri;
    return { post, parentPost: parentUri ? $hydratedPosts.get(parentUri) : null };
  }

  return { $notifications, $mentionNotifications, hydrateNotification };
}
