import type { LabelerView, PreferenceRecord } from "../../core/wire.ts";
import {
  CONTENT_LABEL_PREF_TYPE,
  findOrAddPreference,
  findPreference,
  findPreferences,
  LABELERS_PREF_TYPE,
  type PreferenceOfType,
  removeWhere,
} from "./records.ts";

export type ContentLabelPreference = PreferenceOfType<typeof CONTENT_LABEL_PREF_TYPE>;

export function subscribeLabeler(
  records: PreferenceRecord[],
  labelerDefs: LabelerView[],
  did: string,
  view: LabelerView,
): void {
  const { labelers } = findOrAddPreference(records, { $type: LABELERS_PREF_TYPE, labelers: [] });
  if (!labelers.some((labeler) => labeler.did === did)) labelers.push({ did });
  if (!labelerDefs.some((known) => known.creator.did === did)) labelerDefs.push(structuredClone(view));
}

export function unsubscribeLabeler(
  records: PreferenceRecord[],
  labelerDefs: LabelerView[],
  did: string,
): void {
  const preference = findPreference(records, LABELERS_PREF_TYPE);
  if (!preference) return;
  removeWhere(preference.labelers, (labeler) => labeler.did === did);
  removeWhere(labelerDefs, (view) => view.creator.did === did);
}

/** Without a labeler the first setting of that label counts, whichever labeler it names. */
export function findContentLabel(
  records: readonly PreferenceRecord[],
  label: string,
  labelerDid: string | null,
): ContentLabelPreference | null {
  return (
    findPreferences(records, CONTENT_LABEL_PREF_TYPE).find(
      (setting) => setting.label === label && (!labelerDid || setting.labelerDid === labelerDid),
    ) ?? null
  );
}

/** What built-in labels were called in the network's first years. Other clients still read and write these settings. */
const FIRST_NAMES = new Map([
  ["porn", "nsfw"],
  ["sexual", "suggestive"],
  ["graphic-media", "gore"],
]);

/** What the account has chosen for a built-in label, in any client. */
export function findBuiltInLabelChoice(records: readonly PreferenceRecord[], label: string): string | null {
  const firstName = FIRST_NAMES.get(label);
  const setting =
    (firstName && findContentLabel(records, firstName, null)) || findContentLabel(records, label, null);
  return (setting?.visibility === "show" ? "ignore" : setting?.visibility) ?? null;
}

export function setContentLabel(
  records: PreferenceRecord[],
  label: string,
  visibility: string,
  labelerDid: string | null,
): void {
  const existing = findContentLabel(records, label, labelerDid);
  if (existing) {
    existing.visibility = visibility;
    return;
  }
  records.push({
    $type: CONTENT_LABEL_PREF_TYPE,
    label,
    visibility,
    // The server refuses the whole list when this is null.
    ...(labelerDid ? { labelerDid } : {}),
  });
}
