/*
 * Feeds made-up notifications to groupNotificationsByType and compares the rows that come back.
 * Most tests reduce each row to its type and size, such as "like 5", so that one list shows order,
 * joining and hiding together. One counter serves the whole run and gives every notification its
 * own uri and, unless a test sets one, its own author.
 */
import { describe, expect, it } from "vitest";
import type { HydratedNotification } from "../../dataLayer/derived.ts";
import { makePost, makeProfile, postUri } from "../../dataLayer/requests/fixture.ts";
import { generateTid } from "../../network/atproto.ts";
import { groupNotificationsByType } from "./grouping.ts";

let count = 0;
/**
 * The given members come last and so replace the defaults. The reason is a plain string, cast, so
 * that a test can also pass one that the types don't know.
 */
function notify(reason: string, members: Partial<HydratedNotification> = {}): HydratedNotification {
  const uri = `at://did:plc:p${++count}/app.bsky.notification/${count}`;
  const indexedAt = "2026-01-01T00:00:00.000Z";
  return {
    uri,
    cid: "cid",
    author: makeProfile(`did:plc:p${count}`),
    reason: reason as HydratedNotification["reason"],
    record: {},
    isRead: false,
    indexedAt,
    ...members,
  };
}
/**
 * Two likes of the same name carry equal reasonSubject strings, which is what grouping compares.
 * The subject is filled in because a like without its post would be hidden.
 */
const like = (name: string) => notify("like", { reasonSubject: postUri(name), subject: makePost(name) });
const repeat = (times: number, make: () => HydratedNotification) => Array.from({ length: times }, make);
const rowsOf = (notifications: HydratedNotification[]) =>
  groupNotificationsByType(notifications)?.map((group) => `${group.type} ${group.notifications.length}`);

describe("notifications in rows", () => {
  it("joins the likes of one post at the place of the newest", () => {
    // The like of "me/b" stands between likes of "me/a" and doesn't split them: five join in the
    // first row, one stays alone.
    const likes = [like("me/a"), like("me/a"), like("me/a"), like("me/b"), like("me/a"), like("me/a")];
    expect(rowsOf(likes)).toEqual(["like 5", "like 1"]);
    expect(groupNotificationsByType(likes)?.[0]?.notifications[0]).toBe(likes[0]);
  });

  it("begins anew after forty, so that loading more changes no row that was read", () => {
    expect(rowsOf(repeat(41, () => like("me/a")))).toEqual(["like 40", "like 1"]);
  });

  it("never joins answers, posts or unknown news", () => {
    const post = makePost("a/1");
    const reasons = ["reply", "mention", "quote", "contact-match", "something-new"];
    // Each reason comes twice in a row with equal subjects, so wrong joining would show as a 2.
    const twice = reasons.flatMap((reason) => [notify(reason, { post }), notify(reason, { post })]);
    expect(rowsOf(twice)).toEqual(reasons.flatMap((reason) => [`${reason} 1`, `${reason} 1`]));
  });

  it("tells who followed back from who followed first", () => {
    // The record key of the reader's own follow holds its time, which is compared with the
    // createdAt of the other's follow.
    const followed = (ownRkey: string, createdAt: string) =>
      notify("follow", {
        author: {
          ...makeProfile("did:plc:a"),
          viewer: { following: `at://did:plc:me/app.bsky.graph.follow/${ownRkey}` },
        },
        record: { createdAt },
      });
    // The key stands for the present: a follow dated 2100 is later and counts as following back,
    // one dated 2020 doesn't. "self" holds no such time and 7 is no uri, so those stay plain
    // follows and join the others, four in all.
    const now = generateTid();
    expect(
      rowsOf([
        followed(now, "2100-01-01T00:00:00.000Z"),
        followed(now, "2100-01-01T00:00:00.000Z"),
        followed(now, "2020-01-01T00:00:00.000Z"),
        followed("self", "2100-01-01T00:00:00.000Z"),
        notify("follow"),
        notify("follow", { author: makeProfile("did:plc:a", { viewer: { following: 7 as never } }) }),
      ]),
    ).toEqual(["follow-back 1", "follow-back 1", "follow 4"]);
  });

  it("shows nothing of posts that are gone", () => {
    // Each of the first four lacks the post its row would show, in a different member. The last
    // one is about a feed, not a post, so it stays without a subject.
    const gone = { $type: "__unavailablePost", uri: postUri("me/a") } as const;
    expect(
      rowsOf([
        notify("like", { subject: gone }),
        notify("repost-via-repost"),
        notify("reply", { post: null }),
        notify("subscribed-post", { reasonSubject: gone }),
        notify("feedgen-like", { reasonSubject: "at://did:plc:me/app.bsky.feed.generator/x" }),
      ]),
    ).toEqual(["feedgen-like 1"]);
  });

  it("has no rows before anything is loaded", () => {
    expect(groupNotificationsByType(null)).toBeNull();
    expect(groupNotificationsByType([])).toEqual([]);
  });
});
