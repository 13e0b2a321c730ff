/*
 * Draws the recent searches and decides which recent profiles may still be shown. The same test
 * serves the drawing and the pruning: an account that fails it after loading is also removed from
 * the stored preferences. The pruning has to run after the profiles are loaded, since one that is
 * not loaded yet looks the same as one that is gone.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { getDisplayName, MISSING_HANDLE } from "../../core/dataHelpers.ts";
import { closeIconTemplate, searchIconTemplate } from "../../core/icons.ts";
import { linkToProfileByDid } from "../../core/navigation.ts";
import { untrack } from "../../core/signals.ts";
import type { Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { RecentSearchProfile } from "../../dataLayer/derived.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { isBlockingOrBlocked } from "../../ui/people/followButton.ts";

/** Accounts that are gone, taken down or blocked are not offered again. */
export function isRecentProfileVisible(profile: Profile | null): profile is Profile {
  // The null check comes first, as the others read the profile. A profile without labels passes
  // the last one.
  return (
    profile !== null &&
    !isBlockingOrBlocked(profile) &&
    profile.handle !== MISSING_HANDLE &&
    !profile.labels?.some(({ val }) => val === "!takendown")
  );
}

/** Loads the accounts that were opened from the search lately, and forgets those that can't be shown any more. */
export async function hydrateAndPruneRecentProfiles({
  derived,
  declarative,
  mutations,
  preferencesProvider,
}: DataLayer): Promise<void> {
  let dids: string[];
  try {
    dids = (await preferencesProvider.requirePreferences()).getRecentSearchProfiles();
    // With nothing stored, neither a request nor a write is needed.
    if (dids.length === 0) return;
    await declarative.ensureProfiles(dids);
  } catch (error) {
    console.warn("Failed to load recent search profiles", error);
    // Leaving here protects the list: after a failed load no profile would count as visible, and
    // the whole history would be removed.
    return;
  }
  // Read after the load, so that the profiles just fetched are in it, and without tracking, as
  // this is no drawing.
  const recents = untrack(() => derived.$recentSearchProfiles.get()) ?? [];
  const visible = new Set(
    recents.filter(({ profile }) => isRecentProfileVisible(profile)).map(({ did }) => did),
  );
  // Starts from the stored ids and not from the profiles, so accounts for which none came back are
  // caught too. With ann, bob and cat stored, bob blocked and cat not found, visible holds ann,
  // and bob and cat are removed.
  const gone = dids.filter((did) => !visible.has(did));
  // Outside of the try block, so a failed removal reaches the caller. Nothing is written when all
  // are still visible.
  if (gone.length > 0) await mutations.removeRecentSearchProfiles(gone);
}

export interface RecentSearchesOptions {
  queries: readonly string[];
  profiles: readonly RecentSearchProfile[];
  onSelectQuery: (query: string) => unknown;
  onRemoveQuery: (query: string) => unknown;
  onSelectProfile: (did: string) => unknown;
  onRemoveProfile: (did: string) => unknown;
}

/**
 * Holding back the default of mousedown keeps the focus where it is, for example in the search
 * field, while the click still works. The name goes into the label, since the button shows just an
 * icon.
 */
function removeButtonTemplate(name: string, onClick: () => unknown): TemplateResult {
  return html`<button
    type="button"
    class="icon-button"
    aria-label=${`Remove ${name}`}
    @mousedown=${(event: Event) => event.preventDefault()}
    @click=${() => onClick()}
  >${closeIconTemplate()}</button>`;
}

function profileTileTemplate(
  { did, profile }: RecentSearchProfile,
  { onSelectProfile, onRemoveProfile }: RecentSearchesOptions,
): TemplateResult {
  // A profile still on its way holds its place with a grey tile, which is hidden from screen
  // readers and has neither link nor button.
  if (!profile) {
    return html`<li class="recent-profile" aria-hidden="true">
      <div class="skeleton skeleton-avatar"></div>
      <div class="skeleton skeleton-line"></div>
    </li>`;
  }
  const name = getDisplayName(profile);
  return html`<li class="recent-profile">
    <a href=${linkToProfileByDid(did)} @click=${() => onSelectProfile(did)}>
      ${avatarTemplate({ author: profile, clickAction: "none" })}
      <span class="recent-profile-name" dir="auto">${name}</span>
    </a>
    ${removeButtonTemplate(name, () => onRemoveProfile(did))}
  </li>`;
}

/**
 * The two lists are drawn one after the other, and the one for profiles is left out when empty.
 * The tiles get the whole options object, from which they take the callbacks for profiles.
 */
export function recentSearchesTemplate(options: RecentSearchesOptions): TemplateResult {
  const { queries, profiles, onSelectQuery, onRemoveQuery } = options;
  return html`<section class="recent-searches">
    <h2>Recent searches</h2>
    ${
      profiles.length > 0
        ? html`<ul class="recent-profiles">${profiles.map((item) => profileTileTemplate(item, options))}</ul>`
        : nothing
    }
    <ul>
      ${queries.map(
        (query) => html`<li class="recent-query">
          <button type="button" class="sidebar-search-row" @click=${() => onSelectQuery(query)}>
            ${searchIconTemplate()}<span dir="auto">${query}</span>
          </button>
          ${removeButtonTemplate(query, () => onRemoveQuery(query))}
        </li>`,
      )}
    </ul>
  </section>`;
}
