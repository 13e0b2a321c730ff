/*
 * Checks that the cap on tag keys drops people before it drops what an event refers to.
 */
import { expect, test } from "vitest";
import { createFakeEvent } from "../events/createFakeEvent.ts";
import { createStoredEvent } from "./eventIndexes.ts";

test("an event that names thousands of people is filed under what it answers, and under few of them", () => {
  const people = Array.from({ length: 5000 }, (_, place) => ["p", `${place}`]);
  const event = createFakeEvent({ tags: [...people, ["e", "root"], ["t", "lamps"]], created_at: 7 });
  const { tagKeys } = createStoredEvent({ event, relays: [] });
  expect(tagKeys.slice(0, 2)).toEqual([
    ["e:root", 7],
    ["p:0", 7],
  ]);
  // 5000 people and one `e` tag would make 5001 keys; `t` isn't an indexed tag.
  expect(tagKeys.length).toBe(200);
});
