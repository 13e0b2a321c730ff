import { createUnavailablePost, parseUri } from "../../core/dataHelpers.ts";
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

function getRecordMembers(notification: NotificationView): {
  subject?: { uri?: string };
  reply?: { parent?: { uri?: string } };
} {
  return notification.record ?? {};
}

/** What others did, with the posts that it is about. */
export function createNotificationViews(views: ViewInputs & PostViews & ProfileViews) {
  const { $hydratedPosts, dataStore, hydrateListed } = views;

  const $notifications = hydrated(dataStore.$notifications);
  const $mentionNotifications = hydrated(dataStore.$mentionNotifications);

  function hydrated($page: Signal.State<PagedCollection<"notifications", NotificationView> | null>) {
    return new Signal.Computed(() => {
      const hydrated = $page.get()?.notifications.map((raw) => hydrateNotification(raw));
      return hydrated?.filter((notification) => !shouldHideNotification(notification)) ?? null;
    });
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
    const { reason, reasonSubject, uri } = notification;
    const { subject, reply } = getRecordMembers(notification);
    const findSubject = (subjectUri = "") =>
      $hydratedPosts.get(subjectUri) ?? createUnavailablePost(subjectUri);
    switch (reason) {
      case "like":
        // The network doesn't tell likes of a feed from likes of a post.
        if (reasonSubject && parseUri(reasonSubject).collection === "app.bsky.feed.generator") {
          return { reason: "feedgen-like" };
        }
        return { subject: findSubject(reasonSubject) };
      case "repost":
        return { subject: findSubject(reasonSubject) };
      case "like-via-repost":
      case "repost-via-repost":
        return { subject: findSubject(subject?.uri) };
      case "reply":
      case "mention":
      case "quote": {
        const parentUri = reply?.parent?.uri;
        return {
          post: $hydratedPosts.get(uri),
          parentPost: parentUri ? $hydratedPosts.get(parentUri) : null,
        };
      }
      case "subscribed-post":
        return { reasonSubject: $hydratedPosts.get(uri) };
      default:
        return {};
    }
  }

  return { $notifications, $mentionNotifications, hydrateNotification };
}
