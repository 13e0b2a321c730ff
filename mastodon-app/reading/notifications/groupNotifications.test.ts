import { expect, test } from "vitest";
import type { NotificationGroup, ServerNotification } from "./filterNotifications.ts";
import { type DisplayGroup, groupNotifications, regroupServerNotifications } from "./groupNotifications.ts";

const NOON = "2026-03-04T12:00:00";
const people = (...ids: string[]) =>
  ids.map((id) => ({ id }) as object) as NonNullable<NotificationGroup["sampleAccounts"]>;

let lastID = 0;
function group(
  type: string,
  post: string | undefined,
  sampleAccounts: ReturnType<typeof people>,
  more: NotificationGroup = {},
) {
  lastID++;
  return {
    type,
    groupKey: `${type}-${lastID}`,
    mostRecentNotificationId: lastID,
    latestPageNotificationAt: NOON,
    notificationsCount: sampleAccounts.length,
    sampleAccounts,
    statusId: post,
    status: post ? { id: post } : null,
    ...more,
  } as NotificationGroup;
}

const show = (groups: DisplayGroup[]) =>
  groups.map(
    ({ type, _accounts = [], _statuses }) =>
      `${type}: ${_accounts.map(({ id, _types }) => `${id} (${_types?.join(" ")})`).join(", ")}${_statuses ? ` on ${_statuses.length}` : ""}`,
  );

test("likes and boosts of a post are one line, unless the server knows more people than it names", () => {
  const like = group("favourite", "1", people("a", "b"));
  const boost = group("reblog", "1", people("b", "c"));
  expect(show(regroupServerNotifications([like, boost]))).toEqual([
    "favourite+reblog: a (favourite), b (reblog favourite), c (reblog)",
  ]);
  const many = { ...like, notificationsCount: 40 };
  expect(regroupServerNotifications([many, boost]).map(({ type }) => type)).toEqual([
    "favourite",
    "favourite+reblog",
  ]);
});

test("two crowds that liked one post are counted together", () => {
  const crowds = [people("a"), people("b")].map((one, index) =>
    group("favourite", "1", one, { notificationsCount: [120, 40][index] }),
  );
  expect(regroupServerNotifications(crowds)).toMatchObject([{ notificationsCount: 160 }]);
});

test("a mention that quotes is told once, where the first of the two stood", () => {
  const groups = [
    group("mention", "1", people("a")),
    group("follow", undefined, people("b")),
    group("quote", "1", people("a")),
  ];
  expect(regroupServerNotifications(groups).map(({ type }) => type)).toEqual(["mention+quote", "follow"]);
});

test("one person's likes of a day are one line; another day is another", () => {
  const like = (id: number, post: string, createdAt = NOON) =>
    ({
      id: String(id),
      type: "favourite",
      createdAt,
      account: { id: "a" },
      status: { id: post },
    }) as ServerNotification;
  const groups = groupNotifications([
    like(4, "1"),
    like(3, "2"),
    like(2, "3"),
    like(1, "3", "2026-03-03T12:00:00"),
  ]);
  expect(groups.map(({ _ids, _statuses }) => [_ids, _statuses?.length])).toEqual([
    ["4-3-2", 3],
    ["1", 1],
  ]);
});

test("what lacks its post or its person is left out", () => {
  expect(
    groupNotifications([{ id: "1", type: "mention" }, { id: "2", type: "follow" }, { id: "3" }]),
  ).toEqual([]);
  expect(regroupServerNotifications([group("favourite", undefined, people("a"))])).toEqual([]);
});

test("a person whom the answer lacks costs nobody the rest", () => {
  const like = group("favourite", "1", [undefined, ...people("a")]);
  expect(show(regroupServerNotifications([like]))).toEqual(["favourite: a (favourite) on 1"]);
});
