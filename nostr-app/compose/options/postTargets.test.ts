import { expect, test } from "vitest";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { PostTargetItem } from "../../services/database/records.ts";
import {
  describeTargets,
  followTargets,
  getFirstTargets,
  getTargetUrls,
  suggestsProtection,
  toggleTarget,
} from "./postTargets.ts";

const optimal: PostTargetItem = { type: "optimalRelays" };
const harbour: PostTargetItem = { type: "relay", url: "wss://harbour.example/" };
const quiet: PostTargetItem = {
  type: "relaySet",
  id: "q",
  urls: ["wss://attic.example/", "wss://harbour.example/"],
};

test.each<[PostTargetItem[], string, boolean]>([
  [[], "No relays selected", false],
  [[optimal], "Optimal relays", false],
  [[harbour], "harbour.example", true],
  [[quiet], "2 relays", true],
  [[{ ...quiet, urls: ["wss://attic.example/"] }], "attic.example", true],
  [[optimal, quiet, harbour], "Optimal relays and 3 other relays", false],
  [[quiet, harbour], "3 relays", true],
])("%j reads %s", (items, label, isProtected) => {
  expect(describeTargets(items, lookupMessage)).toBe(label);
  expect(suggestsProtection(items)).toBe(isProtected);
});

test("a post begins where it was opened, else where the protected note it answers lies", () => {
  expect(getFirstTargets(["wss://a.example/", "wss://a.example/"], ["wss://b.example/"])).toEqual([
    { type: "relay", url: "wss://a.example/" },
  ]);
  expect(getTargetUrls(getFirstTargets([], ["wss://b.example/"]))).toEqual(["wss://b.example/"]);
  expect(getFirstTargets([], [])).toEqual([optimal]);
});

test("what was meant for one relay is protected until the user says otherwise", () => {
  const choose = (isByHand: boolean, isOn: boolean, items: PostTargetItem[]) =>
    followTargets({ isOn, isByHand }, items).isOn;
  expect(choose(false, false, [harbour])).toBe(true);
  expect(choose(false, true, [])).toBe(true);
  expect(choose(false, true, [harbour, optimal])).toBe(false);
  expect(choose(true, true, [harbour, optimal])).toBe(true);
  expect(choose(true, false, [harbour])).toBe(false);
});

test("a set that has changed since it was ticked can still be taken out", () => {
  expect(toggleTarget([optimal, quiet], { ...quiet, urls: [] })).toEqual([optimal]);
  expect(toggleTarget([optimal], harbour)).toEqual([optimal, harbour]);
});
