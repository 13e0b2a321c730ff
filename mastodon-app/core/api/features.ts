import type { mastodon } from "masto";
import { attempt } from "../util/attempt.ts";
import { getAPIVersions, getCurrentInstance, getCurrentNodeInfo } from "./instance.ts";

/** The first version of a server software that offers something. */
const FEATURES = new Map([
  ["@mastodon/list-exclusive", "4.2"],
  ["@gotosocial/list-exclusive", "0.17"],
  ["@gotosocial/edit-media-attributes", "0.18"],
  ["@mastodon/filtered-notifications", "4.3"],
  ["@mastodon/fetch-multiple-statuses", "4.3"],
  ["@mastodon/trending-link-posts", "4.3"],
  ["@mastodon/annual-report", "4.4"],
  ["@mastodon/endorsements", "4.4"],
  ["@mastodon/notification-bot-filter", "4.6"],
]);

const PIXELFED = /pixelfed/i;
const NOT_PIXELFED = /^(?!.*pixelfed)/is;

/** Software that shows only in the text of the version. */
const VERSION_PATTERNS = new Map([
  ["@mastodon/lists", NOT_PIXELFED],
  ["@mastodon/filters", NOT_PIXELFED],
  ["@mastodon/mentions", NOT_PIXELFED],
  ["@mastodon/trending-hashtags", NOT_PIXELFED],
  ["@mastodon/trending-links", NOT_PIXELFED],
  ["@mastodon/post-bookmark", NOT_PIXELFED],
  ["@mastodon/post-edit", NOT_PIXELFED],
  ["@mastodon/profile-edit", NOT_PIXELFED],
  ["@mastodon/profile-private-note", NOT_PIXELFED],
  ["@mastodon/pinned-posts", NOT_PIXELFED],
  ["@pixelfed/trending", PIXELFED],
  ["@pixelfed/home-include-reblogs", PIXELFED],
  ["@pixelfed/global-feed", PIXELFED],
  ["@pleroma/local-visibility-post", /pleroma/i],
  ["@akkoma/local-visibility-post", /akkoma/i],
]);

/** What the current server is known to offer, by server and feature. */
const offered = new Set<string>();

/** Whether the current server offers something, such as "@mastodon/lists", or runs a software: "@mastodon". */
export function supportsFeature(feature: string): boolean {
  const { domain, version = "" } = getCurrentInstance();
  const key = `${domain}-${feature}`;
  if (!offered.has(key) && attempt(() => checkFeature(feature, version))) offered.add(key);
  return offered.has(key);
}

function checkFeature(feature: string, version: string): boolean {
  const pattern = VERSION_PATTERNS.get(feature);
  if (pattern) return pattern.test(version);
  const name = getCurrentNodeInfo().software?.name ?? "mastodon";
  // A variant that counts its versions alike.
  const software = name === "hometown" ? "mastodon" : name;
  const [, wanted] = feature.match(/^@([a-z]+)\//i) ?? [];
  if (!wanted) return feature.replace(/^@/, "") === software;
  const least = FEATURES.get(feature);
  return least !== undefined && wanted === software.toLowerCase() && isSince(version, least);
}

/** Whether a whole version, or one of those before its release, isn't older than "4.3". */
function isSince(version: string, least: string): boolean {
  const [, major, minor] = version.match(/^[v=\s]*(\d+)\.(\d+)\.\d+/) ?? [];
  const [leastMajor, leastMinor] = least.split(".");
  const difference = Number(major) - Number(leastMajor) || Number(minor) - Number(leastMinor);
  return difference >= 0;
}

/** Whether posts can be edited. One software learned it along with editing their media. */
export const canEditPosts = (): boolean =>
  supportsFeature("@mastodon/post-edit") &&
  (!supportsFeature("@gotosocial") || supportsFeature("@gotosocial/edit-media-attributes"));

/** The most widespread software refuses media beside a poll; its variants say so by a "+" in their version. */
export function takesMediaWithPolls(): boolean {
  const { name = "", version = "" } = getCurrentNodeInfo().software ?? {};
  return name.toLowerCase() !== "mastodon" || `${version} ${getCurrentInstance().version}`.includes("+");
}

/** Whether the server knows quotes by itself. */
export function supportsNativeQuote(): boolean {
  return Number(getAPIVersions().mastodon ?? 0) >= 7;
}

/** Who may quote a post, as its server says to the current user: "public", "followers", …, or "nobody". */
export function getQuotePolicy(approval?: mastodon.v1.QuoteApproval | null): string {
  const { currentUser, automatic, manual } = approval ?? {};
  const list = currentUser === "automatic" ? automatic : currentUser === "manual" ? manual : [];
  return list?.[0] ?? "nobody";
}
