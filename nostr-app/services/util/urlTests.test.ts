import { afterEach, expect, test, vi } from "vitest";
import { config } from "../config.ts";
import { toReachableUrl } from "./practiceNames.ts";
import { describeRejectedUpload } from "./uploadErrors.ts";
import { normalizeHttpUrl, normalizeUrl } from "./url.ts";
import { isImageUrl, isInsecureUrl, isMediaUrl, simplifyUrl, toHttpUrl } from "./urlTests.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

test.each([
  [simplifyUrl("wss://relay.example/"), "relay.example"],
  [simplifyUrl("https://x.example/?to=wss://y.example/"), "x.example/?to=y.example"],
  [toHttpUrl("javascript:alert(1)"), null],
  [toHttpUrl("https://x.example"), "https://x.example/"],
  [isInsecureUrl("ws://x.onion"), false],
  [isInsecureUrl("http://x.example"), true],
  [isInsecureUrl("wss://x.example"), false],
  [isInsecureUrl("x"), false],
  [isImageUrl("https://x.example/A.PNG?size=1"), true],
  [isImageUrl("https://x.example/get?filename=a.webp"), true],
  [isImageUrl("https://x.example/a.png/b"), false],
  [isMediaUrl("https://x.example/a.mp4#t=1"), true],
  [describeRejectedUpload("https://media.example/", 413), "media.example (413): File is too large"],
  [describeRejectedUpload("https://media.example/", 507, " Disk full "), "media.example (507): Disk full"],
  [describeRejectedUpload("https://media.example/", 503), "media.example (503): Server error"],
])("%s is as expected", (result, expected) => {
  expect(result).toBe(expected);
});

test("the practice build alone asks names under localhost over plain connections, and calls them secure", () => {
  const urls = () => [
    normalizeUrl("wss://first.localhost:7000"),
    normalizeHttpUrl("media.localhost:7001"),
    toReachableUrl("https://names.localhost:7002/x").href,
    isInsecureUrl("ws://first.localhost:7000"),
    toReachableUrl("https://names.example/x").href,
  ];
  expect(urls()).toEqual([
    "wss://first.localhost:7000/",
    "https://media.localhost:7001/",
    "https://names.localhost:7002/x",
    true,
    "https://names.example/x",
  ]);
  vi.spyOn(config, "isPractice", "get").mockReturnValue(true);
  expect(urls()).toEqual([
    "ws://first.localhost:7000/",
    "http://media.localhost:7001/",
    "http://names.localhost:7002/x",
    false,
    "https://names.example/x",
  ]);
});
