import { expect, it, vi } from "vitest";
import { createAccount, stubStorage } from "../storage/testStorage.ts";
import { getQuotePolicy } from "./features.ts";

async function openPage(software: string | undefined, version: string | undefined, apiVersion?: number) {
  const { localStorage } = stubStorage();
  localStorage.setItem("accounts", JSON.stringify([createAccount("1", "a.example")]));
  const instance = { domain: "a.example", version, apiVersions: { mastodon: apiVersion } };
  localStorage.setItem("instances", JSON.stringify({ "a.example": instance }));
  if (software)
    localStorage.setItem("nodeInfos", JSON.stringify({ "a.example": { software: { name: software } } }));
  vi.resetModules();
  return import("./features.ts");
}

it.each([
  [
    "mastodon",
    "4.3.0-beta.2",
    ["@mastodon", "@mastodon/filtered-notifications", "@mastodon/list-exclusive", "@mastodon/lists"],
  ],
  ["mastodon", "4.2.10", ["@mastodon", "@mastodon/list-exclusive", "@mastodon/lists"]],
  ["mastodon", "4.2.0-rc1", ["@mastodon", "@mastodon/list-exclusive", "@mastodon/lists"]],
  ["hometown", "4.2.8+build.1", ["@mastodon", "@mastodon/list-exclusive", "@mastodon/lists"]],
  ["gotosocial", "0.17.3 git-abc", ["@gotosocial/list-exclusive", "@mastodon/lists"]],
  ["pixelfed", "4.3.0 (compatible; Pixelfed 0.12.4)", ["@pixelfed/trending"]],
  ["pleroma", "2.7.2 (compatible; Pleroma 2.8.0)", ["@mastodon/lists", "@pleroma/local-visibility-post"]],
  ["mastodon", "4.3", ["@mastodon", "@mastodon/lists"]],
  [undefined, undefined, ["@mastodon", "@mastodon/lists"]],
])("knows what %s %s offers", async (software, version, offered) => {
  const { supportsFeature } = await openPage(software, version);
  const features = [
    "@mastodon",
    "@mastodon/list-exclusive",
    "@gotosocial/list-exclusive",
    "@mastodon/filtered-notifications",
    "@mastodon/annual-report",
    "@mastodon/lists",
    "@mastodon/unheard-of",
    "@pixelfed/trending",
    "@pleroma/local-visibility-post",
  ];
  expect(features.filter(supportsFeature).toSorted()).toEqual(offered.toSorted());
});

it("finds native quotes by the version of the API", async () => {
  expect((await openPage("mastodon", "4.5.0", 7)).supportsNativeQuote()).toBe(true);
  expect((await openPage("mastodon", "4.4.0", 6)).supportsNativeQuote()).toBe(false);
  expect((await openPage("mastodon", "4.2.0")).supportsNativeQuote()).toBe(false);
});

it("tells who may quote a post", () => {
  const approval = { automatic: ["public" as const], manual: ["followers" as const] };
  expect(getQuotePolicy({ ...approval, currentUser: "automatic" })).toBe("public");
  expect(getQuotePolicy({ ...approval, currentUser: "manual" })).toBe("followers");
  expect(getQuotePolicy({ ...approval, currentUser: "denied" })).toBe("nobody");
  expect(getQuotePolicy(null)).toBe("nobody");
});
