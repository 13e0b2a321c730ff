import { npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { NOTIFICATION_FILTERS, type NotificationFilter } from "../../../services/constants/tabs.ts";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { countNewNotifications } from "./countNewNotifications.ts";
import { getNotificationType } from "./notificationKinds.ts";

const ME = "a".repeat(64);
const NOTE_ID = "1".repeat(64);
const NAMED = `Ask nostr:${npubEncode(ME)}`;
const REPLY = ["e", NOTE_ID, "", "reply"];

test.each([
  [1, NAMED, [REPLY], "mentions"],
  [1, "Yes", [REPLY], "replies"],
  [1, "Look at this", [["p", ME]], "quotes"],
  [1111, "Yes", [], "replies"],
  [1111, "Yes", [["i", "https://page.example/"]], "replies"],
  [1068, "Noon?", [], "mentions"],
  [16, "", [], "reposts"],
  [30023, NAMED, [], null],
])("kind %i, %j", (kind, content, tags, type) => {
  expect(getNotificationType(createFakeEvent({ kind, content, tags }), ME)).toBe(type);
});

test.each<[string, Partial<Parameters<typeof countNewNotifications>[1]>, number]>([
  ["all that came since the last visit", {}, 3],
  ["only what the first tab shows", { filters: ["zaps"] }, 0],
  ["nobody whom the user doesn't want to hear", { isAccepted: async ({ content }) => content !== "2" }, 2],
])("%s counts", async (_, rules, count) => {
  const now = Math.floor(Date.now() / 1000);
  const events = [now + 3600, now + 60, now - 10, now - 20, now - 30].map((created_at, index) =>
    createFakeEvent({ kind: 7, created_at, content: String(index) }),
  );
  const filters: readonly NotificationFilter[] = NOTIFICATION_FILTERS;
  const all = { pubkey: ME, seenAt: now - 25, filters, isAccepted: async () => true };
  expect(await countNewNotifications(events, { ...all, ...rules })).toBe(count);
});
