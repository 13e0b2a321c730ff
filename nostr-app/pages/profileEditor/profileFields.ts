import type { ProfileContent } from "../../providers/changeOwnProfile.ts";
import type { Profile } from "../../services/events/profile.ts";
import { getLightningField, setLightningAddress } from "../../services/lightning/lightningAddress.ts";
import { mapOf, readAsText } from "../../services/settings/formats.ts";
import { completeHttpUrl } from "../../services/util/url.ts";
import { isEmail } from "../../services/util/urlTests.ts";

/** What the fields of the editor hold. */
export interface ProfileFields {
  name: string;
  about: string;
  website: string;
  nip05: string;
  banner: string;
  picture: string;
  lightningAddress: string;
  sp: string;
}

/** What was typed and not saved. */
export const readProfileEdits = (kept: unknown): Partial<ProfileFields> | undefined =>
  mapOf(readAsText)(kept);

export const getProfileFields = (profile: Profile): ProfileFields => ({
  name: profile.original_username ?? "",
  about: profile.about ?? "",
  website: profile.website ?? "",
  nip05: profile.nip05 ?? "",
  banner: profile.banner ?? "",
  picture: profile.avatar ?? "",
  lightningAddress: profile.lightningAddress ?? "",
  sp: profile.sp ?? "",
});

/** Whether anything is left to save: what was typed may be in the profile by now. */
export function hasUnsavedEdits(profile: ProfileFields, edits: Partial<ProfileFields>): boolean {
  const stored = new Map(Object.entries(profile));
  const website = edits.website && completeHttpUrl(edits.website);
  const wanted = { ...edits, ...(website && { website }) };
  return Object.entries(wanted).some(([field, text]) => text.trim() !== stored.get(field));
}

/** The first field that can't be published as it is, with what is wrong with it. */
export function findFault(fields: ProfileFields): { field: keyof ProfileFields; text: string } | undefined {
  const nip05 = fields.nip05.trim();
  if (nip05 && !isEmail(nip05)) return { field: "nip05", text: "Invalid NIP-05 address" };
  const lightningAddress = fields.lightningAddress.trim();
  if (lightningAddress && !getLightningField(lightningAddress)) {
    return { field: "lightningAddress", text: "Invalid Lightning Address" };
  }
  const sp = fields.sp.trim();
  if (sp && !sp.startsWith("sp1")) {
    return { field: "sp", text: "Silent Payment address must start with sp1" };
  }
  return undefined;
}

/** The three members under which clients look for a name. */
const NAME_MEMBERS = ["display_name", "displayName", "name"] as const;
const PLAIN_MEMBERS = ["about", "website", "nip05", "banner", "picture"] as const;

const withoutMember = (content: ProfileContent, removed: string): ProfileContent =>
  Object.fromEntries(Object.entries(content).filter(([member]) => member !== removed));

/**
 * The content of a profile with what the user has typed. Everything else stays: `latest` is what the same profile shows
 * in the fields, and fills only members that are missing.
 */
export function applyProfileEdits(
  content: ProfileContent,
  latest: ProfileFields,
  edits: Partial<ProfileFields>,
): ProfileContent {
  let changed: ProfileContent = { ...content };
  for (const member of NAME_MEMBERS) {
    // Some people have a short name beside the one that is shown.
    changed[member] = edits.name?.trim() ?? (content[member] || latest.name);
  }
  for (const member of PLAIN_MEMBERS) {
    changed[member] = edits[member]?.trim() ?? content[member] ?? "";
  }
  const website = edits.website?.trim();
  if (website) changed.website = completeHttpUrl(website) || website;

  const address = edits.lightningAddress?.trim();
  if (address !== undefined) changed = setLightningAddress(changed, address);

  const sp = edits.sp?.trim();
  if (sp) changed.sp = sp;
  else if (sp === "") changed = withoutMember(changed, "sp");
  return changed;
}
