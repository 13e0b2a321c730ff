import { getPostLabels, isBadgeLabel } from "../../core/dataHelpers.ts";
import type { Label, LabelDecision, PostView, ProfileViewBasic, QuotedRecordView } from "../../core/wire.ts";

/** A post, or a quoted one as its embed carries it. */
export type LabeledPost = PostView | QuotedRecordView;
export type LabeledProfile = Pick<ProfileViewBasic, "labels">;

/** How an account's preferences judge one label; null for a label that they don't know. */
export type DecideLabel = (label: Label) => LabelDecision | null;

function blursContent({ labelDefinition }: LabelDecision): boolean {
  return !isBadgeLabel(labelDefinition);
}

/** Built-in labels are no badges: those come from a labeler's own definitions alone. */
function badges(
  labels: readonly Label[],
  decide: DecideLabel,
  accepts: (decision: LabelDecision) => boolean,
) {
  const found: LabelDecision[] = [];
  for (const label of labels) {
    const decision = decide(label);
    if (decision && accepts(decision) && decision.visibility !== "ignore") found.push(decision);
  }
  return found;
}

/** A "hide" anywhere wins over an earlier "warn"; among warnings the first counts. */
function strongest(
  labels: readonly Label[],
  decide: DecideLabel,
  accepts: (decision: LabelDecision) => boolean,
): LabelDecision | null {
  let warning: LabelDecision | null = null;
  for (const label of labels) {
    const decision = decide(label);
    if (!decision || !accepts(decision)) continue;
    if (decision.visibility === "hide") return decision;
    if (decision.visibility === "warn") warning ??= decision;
  }
  return warning;
}

export function badgeLabelsForPost(post: LabeledPost, decide: DecideLabel): LabelDecision[] {
  return badges(getPostLabels(post), decide, (decision) => !blursContent(decision));
}

export function badgeLabelsForProfile(profile: LabeledProfile, decide: DecideLabel): LabelDecision[] {
  return badges(profile.labels ?? [], decide, (decision) => {
    const { severity } = decision.labelDefinition;
    return !blursContent(decision) || severity === "alert" || severity === "inform";
  });
}

/** Labels of this record speak of the portrait or the banner, not of what the person posts. */
const PROFILE_RECORD = /\/app\.bsky\.actor\.profile\/self$/;

export function blurLabelForPost(
  post: LabeledPost,
  blurs: "content" | "media",
  decide: DecideLabel,
): LabelDecision | null {
  const labels = getPostLabels(post).filter(({ uri }) => !PROFILE_RECORD.test(uri));
  return strongest(labels, decide, ({ labelDefinition }) => labelDefinition.blurs === blurs);
}

export function blurLabelForProfile(profile: LabeledProfile, decide: DecideLabel): LabelDecision | null {
  return strongest(profile.labels ?? [], decide, blursContent);
}
