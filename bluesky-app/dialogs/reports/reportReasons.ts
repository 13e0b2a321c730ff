/*
 * Holds the categories and reasons a user can report for, and decides which labelers can take a
 * report and under which name. One table of reasons feeds both exported lookups: the reasons of a
 * category, and the way from a newer reason name to its older one. A report first goes through
 * `getLabelersForSelections` with its category, reason and subject; once a labeler is chosen,
 * `getReasonTypeForLabeler` gives the name to send. Both rest on `findAcceptedType`, so a labeler
 * offered for its lists also gets a name it takes.
 */
import { BSKY_LABELER_DID } from "../../core/config.ts";
import type { LabelerView } from "../../core/wire.ts";

export type ReportSubjectType = "post" | "account";

export interface ReportCategory {
  /**
   * Ties the category to its reasons in `REASON_TYPES_BY_CATEGORY` and to the set of reserved
   * categories, so a changed key has to change there too.
   */
  key: string;
  title: string;
  description: string;
}
export interface ReportReason {
  /**
   * The full name with its prefix, as labelers list it, not the short one from the table below.
   */
  reasonType: string;
  title: string;
}
/** What the choice of a labeler reads. */
export type ReportLabeler = Pick<LabelerView, "creator"> & {
  /**
   * A missing list and an empty one are opposites: without a list the labeler takes every reason,
   * with an empty one it takes none. The same holds for `subjectTypes`.
   */
  reasonTypes?: readonly string[];
  subjectTypes?: readonly string[];
};

/**
 * Each key here needs an entry of the same name in `REASONS`. The compiler doesn't check this, as
 * both are typed with plain strings; a key without an entry would leave its category with no
 * reasons.
 */
export const REPORT_CATEGORIES: readonly ReportCategory[] = [
  {
    key: "misleading",
    title: "Misleading",
    description: "Spam or other inauthentic behavior or deception",
  },
  {
    key: "sexualContent",
    title: "Adult content",
    description: "Unlabeled, abusive, or non-consensual adult content",
  },
  { key: "harassmentHate", title: "Harassment or hate", description: "Abusive or discriminatory behavior" },
  { key: "violence", title: "Violence", description: "Violent or threatening content" },
  { key: "childSafety", title: "Child safety", description: "Harming or endangering minors" },
  { key: "selfHarm", title: "Self-harm", description: "Harmful or high-risk activities" },
  {
    key: "ruleBreaking",
    title: "Breaking site rules",
    description: "Banned activities or security violations",
  },
  { key: "other", title: "Other", description: "An issue not included in these options" },
];

/**
 * The table holds short names, and these prefixes complete them. Names are compared as whole
 * strings, so "reasonOther" under one prefix is a different reason from "reasonOther" under the
 * other.
 */
const NEW_TYPE = "tools.ozone.report.defs#";
const OLD_TYPE = "com.atproto.moderation.defs#";

/** Each reason's name, its title, and the older name that labelers may still ask for. */
const REASONS: Record<string, [name: string, title: string, oldName: string][]> = {
  misleading: [
    ["reasonMisleadingSpam", "Spam", "reasonSpam"],
    ["reasonMisleadingScam", "Scam", "reasonMisleading"],
    ["reasonMisleadingBot", "Fake account or bot", "reasonMisleading"],
    ["reasonMisleadingImpersonation", "Impersonation", "reasonMisleading"],
    ["reasonMisleadingElections", "False information about elections", "reasonMisleading"],
    ["reasonMisleadingOther", "Other misleading content", "reasonMisleading"],
  ],
  sexualContent: [
    ["reasonSexualUnlabeled", "Unlabeled adult content", "reasonSexual"],
    ["reasonSexualAbuseContent", "Adult sexual abuse content", "reasonSexual"],
    ["reasonSexualNCII", "Non-consensual intimate imagery", "reasonSexual"],
    ["reasonSexualDeepfake", "Deepfake adult content", "reasonSexual"],
    ["reasonSexualAnimal", "Animal sexual abuse", "reasonSexual"],
    ["reasonSexualOther", "Other sexual violence content", "reasonSexual"],
  ],
  harassmentHate: [
    ["reasonHarassmentTroll", "Trolling", "reasonRude"],
    ["reasonHarassmentTargeted", "Targeted harassment", "reasonRude"],
    ["reasonHarassmentHateSpeech", "Hate speech", "reasonRude"],
    ["reasonHarassmentDoxxing", "Doxxing", "reasonRude"],
    ["reasonHarassmentOther", "Other harassing or hateful content", "reasonRude"],
  ],
  violence: [
    ["reasonViolenceAnimal", "Animal welfare", "reasonViolation"],
    ["reasonViolenceThreats", "Threats or incitement", "reasonViolation"],
    ["reasonViolenceGraphicContent", "Graphic violent content", "reasonViolation"],
    ["reasonViolenceGlorification", "Glorification of violence", "reasonViolation"],
    ["reasonViolenceExtremistContent", "Extremist content", "reasonViolation"],
    ["reasonViolenceTrafficking", "Human trafficking", "reasonViolation"],
    ["reasonViolenceOther", "Other violent content", "reasonViolation"],
  ],
  childSafety: [
    ["reasonChildSafetyCSAM", "Child Sexual Abuse Material (CSAM)", "reasonViolation"],
    ["reasonChildSafetyGroom", "Grooming or predatory behavior", "reasonViolation"],
    ["reasonChildSafetyPrivacy", "Privacy violation of a minor", "reasonViolation"],
    ["reasonChildSafetyHarassment", "Minor harassment or bullying", "reasonViolation"],
    ["reasonChildSafetyOther", "Other child safety issue", "reasonViolation"],
  ],
  selfHarm: [
    ["reasonSelfHarmContent", "Content promoting or depicting self-harm", "reasonViolation"],
    ["reasonSelfHarmED", "Eating disorders", "reasonViolation"],
    ["reasonSelfHarmStunts", "Dangerous challenges or activities", "reasonViolation"],
    ["reasonSelfHarmSubstances", "Dangerous substances or drug abuse", "reasonViolation"],
    ["reasonSelfHarmOther", "Other dangerous content", "reasonViolation"],
  ],
  ruleBreaking: [
    ["reasonRuleSiteSecurity", "Hacking or system attacks", "reasonViolation"],
    ["reasonRuleProhibitedSales", "Promoting or selling prohibited items or services", "reasonViolation"],
    ["reasonRuleBanEvasion", "Banned user returning", "reasonViolation"],
    ["reasonRuleOther", "Other network rule-breaking", "reasonViolation"],
  ],
  other: [["reasonOther", "Other", "reasonOther"]],
};

/**
 * Drops the older names, which a reader of the categories doesn't need. The first entry of
 * "misleading" becomes the reason type "tools.ozone.report.defs#reasonMisleadingSpam" with the
 * title "Spam". A key that isn't in the table gives undefined.
 */
export const REASON_TYPES_BY_CATEGORY: Readonly<Record<string, readonly ReportReason[]>> = Object.fromEntries(
  Object.entries(REASONS).map(([category, reasons]) => [
    category,
    reasons.map(([name, title]) => ({ reasonType: NEW_TYPE + name, title })),
  ]),
);

/**
 * Several newer names share an older one, for example scam, bot and impersonation all lead to
 * "reasonMisleading", so the map can't be read backwards. The appeal is added by hand because it
 * belongs to no category: it can be translated, but isn't among the reasons of a category.
 */
export const NEW_TO_OLD_REASONS_MAP: ReadonlyMap<string, string> = new Map([
  ...Object.values(REASONS).flatMap((reasons) =>
    reasons.map(([name, , oldName]): [string, string] => [NEW_TYPE + name, OLD_TYPE + oldName]),
  ),
  [`${NEW_TYPE}reasonAppeal`, `${OLD_TYPE}reasonAppeal`],
]);

/** What only the network's own labeler may receive. */
const BSKY_ONLY_CATEGORIES: ReadonlySet<string> = new Set(["childSafety"]);
/**
 * Reserves a single reason, while the rest of the violence category stays open to other labelers.
 * It is compared with the full name, so the prefix must be part of it.
 */
const BSKY_ONLY_REASON_TYPES: ReadonlySet<string> = new Set([`${NEW_TYPE}reasonViolenceExtremistContent`]);

/** The published schema says "record" for what is called a post here; labelers write either. */
const SUBJECT_NAMES: Record<ReportSubjectType, readonly string[]> = {
  post: ["post", "record"],
  account: ["account"],
};

/** Whether a labeler's list holds one of the names; no list, or one that can't be read, accepts everything. */
const accepts = (list: unknown, names: readonly string[]): boolean =>
  !Array.isArray(list) || names.some((name) => list.includes(name));

/** The type under which the labeler takes this reason, or null when it takes it under none. */
function findAcceptedType(reasonType: string, { reasonTypes }: ReportLabeler): string | null {
  // The newer name goes first, so a labeler that lists both gets the more exact one. A labeler
  // without a list ends here too and gets the reason unchanged.
  if (accepts(reasonTypes, [reasonType])) return reasonType;
  const oldType = NEW_TO_OLD_REASONS_MAP.get(reasonType);
  // For the spam reason and a labeler that lists just "com.atproto.moderation.defs#reasonSpam",
  // the first check fails and this one returns that older name. A reason that the map doesn't know
  // has no second chance and gives null.
  return oldType && accepts(reasonTypes, [oldType]) ? oldType : null;
}

/** The labelers that a report can go to. */
export function getLabelersForSelections<Labeler extends ReportLabeler>(
  category: ReportCategory,
  reasonType: string,
  labelerDefs: readonly Labeler[],
  subjectType: ReportSubjectType,
): Labeler[] {
  // Either condition is enough. This has to come before the filter, which would offer these
  // reports to any labeler whose lists allow them.
  if (BSKY_ONLY_CATEGORIES.has(category.key) || BSKY_ONLY_REASON_TYPES.has(reasonType)) {
    // Found by its DID alone; its own lists of reasons and subjects aren't asked.
    const networkLabeler = labelerDefs.find(({ creator }) => creator.did === BSKY_LABELER_DID);
    // Fails loudly, since an empty result would look as if no labeler took this reason.
    if (!networkLabeler) throw new Error("Bluesky labeler definition not found");
    return [networkLabeler];
  }
  // Both lists must agree. For a post, `["account", "record"]` passes because "record" is one of
  // the names of a post, while `["account"]` doesn't. The order of the given labelers is kept, and
  // the result is empty when none fits.
  return labelerDefs.filter(
    (labeler) =>
      accepts(labeler.subjectTypes, SUBJECT_NAMES[subjectType]) &&
      findAcceptedType(reasonType, labeler) !== null,
  );
}

/**
 * Looks at the labeler's reasons only. Whether it takes the subject, or whether the reason is
 * reserved, is settled by `getLabelersForSelections`, so call that first.
 */
export function getReasonTypeForLabeler(reasonType: string, labeler: ReportLabeler): string {
  const accepted = findAcceptedType(reasonType, labeler);
  if (accepted) return accepted;
  // Sending the reason under a name that the labeler doesn't list is worse than stopping, so there
  // is no fallback.
  throw new Error(`Labeler ${labeler.creator.did} does not support reason type ${reasonType}`);
}
