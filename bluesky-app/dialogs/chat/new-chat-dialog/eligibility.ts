import { unique } from "../../../core/utils.ts";
import type { Profile } from "../../../core/wire.ts";

type Rule = (profile: Profile) => boolean;

/** Whether an account that opens its chat to `audience` has the reader in mind. */
function admits(audience: string, { viewer }: Profile): boolean {
  return audience === "all" || (audience === "following" && Boolean(viewer?.followedBy));
}

export function canBeMessaged(profile: Profile): boolean {
  return admits(profile.associated?.chat?.allowIncoming ?? "following", profile);
}

export function canBeAddedToGroup(profile: Profile): boolean {
  const audience = profile.associated?.chat?.allowGroupInvites;
  return audience === undefined ? canBeMessaged(profile) : admits(audience, profile);
}

/** Everybody but the reader, once, those first who pass the rule. */
export function partitionRows(
  profiles: readonly Profile[],
  currentUserDid: string | null | undefined,
  passes: Rule = canBeMessaged,
): Profile[] {
  const others = unique(profiles, { by: "did" }).filter(({ did }) => did !== currentUserDid);
  return [...others.filter(passes), ...others.filter((profile) => !passes(profile))];
}
