/*
 * Checks which labelers a report may go to and under which name a labeler gets the reason. The
 * real category and reason tables are used together with labelers made up for each case, so a
 * wrong table entry fails here as well as a wrong rule. Nothing is loaded or sent.
 */
import { expect, test } from "vitest";
import { BSKY_LABELER_DID } from "../../core/config.ts";
import {
  getLabelersForSelections,
  getReasonTypeForLabeler,
  NEW_TO_OLD_REASONS_MAP,
  REASON_TYPES_BY_CATEGORY,
  REPORT_CATEGORIES,
  type ReportLabeler,
} from "./reportReasons.ts";

const SPAM = "tools.ozone.report.defs#reasonMisleadingSpam";
const OLD_SPAM = "com.atproto.moderation.defs#reasonSpam";
const EXTREMISM = "tools.ozone.report.defs#reasonViolenceExtremistContent";

/**
 * Without members the labeler has neither list, which means that it takes everything; a case that
 * passes an empty list gets a labeler that takes nothing.
 */
const makeLabeler = (
  members: Omit<ReportLabeler, "creator"> = {},
  did = "did:plc:labeler",
): ReportLabeler => ({
  creator: { did, handle: "labeler.example" } as ReportLabeler["creator"],
  ...members,
});
const category = (key: string) => REPORT_CATEGORIES.find((one) => one.key === key)!;

/** The names as the network publishes them: a wrong letter would show only at the labeler. */
test("every reason of every category has an older name that the network knows", () => {
  // Written out here instead of read from the table, which could not disprove itself. A reason
  // that is missing from the map gives undefined below and fails too.
  const OLD_NAMES = ["Spam", "Violation", "Misleading", "Sexual", "Rude", "Other"];
  for (const { key } of REPORT_CATEGORIES) {
    const reasons = REASON_TYPES_BY_CATEGORY[key] ?? [];
    // With an empty list the loop below would pass without having checked anything.
    expect(reasons, key).not.toHaveLength(0);
    for (const { reasonType } of reasons) {
      const old = NEW_TO_OLD_REASONS_MAP.get(reasonType)?.replace("com.atproto.moderation.defs#reason", "");
      expect(OLD_NAMES, reasonType).toContain(old);
    }
  }
});

test.each<[what: string, labeler: ReportLabeler, subject: "post" | "account", isOffered: boolean]>([
  ["no lists", makeLabeler(), "post", true],
  ["accounts and records", makeLabeler({ subjectTypes: ["account", "record"] }), "post", true],
  ["accounts only", makeLabeler({ subjectTypes: ["account"] }), "post", false],
  ["posts only", makeLabeler({ subjectTypes: ["post"] }), "account", false],
  ["the reason's older name", makeLabeler({ reasonTypes: [OLD_SPAM] }), "post", true],
  ["other reasons", makeLabeler({ reasonTypes: [EXTREMISM] }), "post", false],
])("a labeler that accepts %s is offered for spam: case %#", (_what, labeler, subject, isOffered) => {
  // The "misleading" category isn't reserved for the network's labeler, so the two lists alone
  // decide.
  const offered = getLabelersForSelections(category("misleading"), SPAM, [labeler], subject);
  expect(offered).toEqual(isOffered ? [labeler] : []);
});

test("child safety and extremism go to the network's labeler alone, whatever it lists", () => {
  // By its empty lists this labeler would be refused, so its being chosen shows that they aren't
  // read.
  const network = makeLabeler({ reasonTypes: [], subjectTypes: [] }, BSKY_LABELER_DID);
  const choose = (key: string, reasonType: string, labelers = [makeLabeler(), network]) =>
    getLabelersForSelections(category(key), reasonType, labelers, "post");
  expect(choose("childSafety", "tools.ozone.report.defs#reasonChildSafetyOther")).toEqual([network]);
  // The violence category is open to other labelers; here the reason itself is what reserves the
  // report.
  expect(choose("violence", EXTREMISM)).toEqual([network]);
  // The other labeler has no lists and would take anything, yet the report must fail and not go
  // there.
  expect(() => choose("violence", EXTREMISM, [makeLabeler()])).toThrow(
    "Bluesky labeler definition not found",
  );
});

test("a labeler gets the name that it knows", () => {
  expect(getReasonTypeForLabeler(SPAM, makeLabeler())).toBe(SPAM);
  expect(getReasonTypeForLabeler(SPAM, makeLabeler({ reasonTypes: [OLD_SPAM] }))).toBe(OLD_SPAM);
  expect(() => getReasonTypeForLabeler(SPAM, makeLabeler({ reasonTypes: [] }))).toThrow(
    `Labeler did:plc:labeler does not support reason type ${SPAM}`,
  );
});
