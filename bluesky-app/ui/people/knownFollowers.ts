import { html, nothing, type TemplateResult } from "lit-html";
import { getDisplayName, type NamedProfile } from "../../core/dataHelpers.ts";
import { linkToProfileKnownFollowers } from "../../core/navigation.ts";
import type { Profile } from "../../core/wire.ts";
import { avatarTemplate } from "./avatar.ts";

const SHOWN_AVATARS = 3;

type KnownFollowers = NonNullable<NonNullable<Profile["viewer"]>["knownFollowers"]>;

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
/** Set apart from the sentence, or two names in Arabic would change places, and digits go to the other one. */
function getIsolatedName(profile: NamedProfile): string {
  const name = getDisplayName(profile);
  return RIGHT_TO_LEFT.test(name) ? `\u2068${name}\u2069` : name;
}

const others = (count: number) => `${count} ${count === 1 ? "other" : "others"}`;

/** "Followed by" and the first names; the total also counts followers that are not listed. */
export function getKnownFollowersText({
  count,
  followers,
}: Pick<KnownFollowers, "followers"> & { count?: number | undefined }): string {
  const [first = "", second] = followers.map(getIsolatedName);
  const total = count ?? followers.length;
  if (second === undefined) {
    return total > 1 ? `Followed by ${first} and ${others(total - 1)}` : `Followed by ${first}`;
  }
  return total > 2
    ? `Followed by ${first}, ${second}, and ${others(total - 2)}`
    : `Followed by ${first} and ${second}`;
}

/** Which of the people that the reader follows also follow this account. */
export function knownFollowersSummaryTemplate({
  profile,
  showPlaceholder = false,
}: {
  profile: Pick<Profile, "did" | "handle" | "viewer">;
  showPlaceholder?: boolean;
}): TemplateResult | typeof nothing {
  const knownFollowers = profile.viewer?.knownFollowers;
  if (!knownFollowers?.followers.length) {
    return showPlaceholder
      ? html`<div class="known-followers">Not followed by anyone you're following</div>`
      : nothing;
  }
  const pictures = knownFollowers.followers
    .slice(0, SHOWN_AVATARS)
    .map((author) => avatarTemplate({ author, clickAction: "none" }));
  return html`<a class="known-followers" href=${linkToProfileKnownFollowers(profile)}
    ><span class="known-followers-avatars" aria-hidden="true">${pictures}</span
    ><span class="known-followers-text">${getKnownFollowersText(knownFollowers)}</span></a
  >`;
}
