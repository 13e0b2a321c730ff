import type { mastodon } from "masto";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { isRecord } from "../../core/util/isRecord.ts";

export type Availability = "available" | "mustFollow" | "disabled";

const includesFollowers = (audiences: unknown) => Array.isArray(audiences) && audiences.includes("followers");

/** Whether the user may put an account into a collection. */
export function getCollectionFeatureAvailability(
  account: mastodon.v1.Account,
  relationship: Relationship | undefined,
): Availability {
  const approval: unknown = account.featureApproval;
  if (!isRecord(approval)) return "disabled";
  const { currentUser, automatic, manual } = approval;
  if (currentUser === "automatic" || currentUser === "manual") return "available";
  const isForFollowers = includesFollowers(automatic) || includesFollowers(manual);
  return isForFollowers && !relationship?.following ? "mustFollow" : "disabled";
}
