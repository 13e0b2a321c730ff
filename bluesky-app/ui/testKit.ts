/** What the browser tests of the frame, the panes and the lists of accounts share. */

import { onTestFinished, vi } from "vitest";
import type { PreferenceRecord, Profile } from "../core/wire.ts";
import { DataLayer } from "../dataLayer/dataLayer.ts";
import { HiddenFeedItemsStore } from "../dataLayer/hiddenFeedItemsStore.ts";
import { setUpMutations } from "../dataLayer/mutations/fixture.ts";
import type { Api } from "../network/api.ts";
import type { IdentityResolver } from "../network/atproto.ts";
import type { Constellation } from "../network/constellation.ts";
import type { ProfilePlugins } from "./drawing/collaborators.ts";

export function makeAccount(name: string, members: Partial<Profile> = {}): Profile {
  return { did: `did:plc:${name}`, handle: `${name}.example`, displayName: name, ...members };
}

/** A real data layer over an `Api` of which the test gives the operations that it needs. */
export function makeDataLayer(
  operations: { [Name in keyof Api]?: unknown } = {},
  { preferences = [] }: { preferences?: PreferenceRecord[] } = {},
): DataLayer {
  const { api, preferencesProvider, draftMediaStore } = setUpMutations({
    api: {
      isAuthenticated: true,
      session: { did: "did:plc:me" },
      getTrends: async () => ({ trends: [] }),
      ...operations,
    },
    preferences,
  });
  return new DataLayer(
    api as Api,
    preferencesProvider,
    {} as IdentityResolver,
    draftMediaStore,
    new HiddenFeedItemsStore(),
    {} as Constellation,
  );
}

/** A plugin system without plugins. */
export function makePluginService(members: Partial<ProfilePlugins> = {}): ProfilePlugins {
  return {
    $richTextTransformsVersion: { get: () => 0 },
    getClaimedFacetTypes: () => new Set<string>(),
    transformRichTextTokens: async () => null,
    renderRichTextNodeToken: () => null,
    $slots: { get: () => null },
    getSlotRegistrations: () => [],
    getRenderer: () => null,
    getPostContextMenuItems: async () => [],
    getProfileContextMenuItems: async () => [],
    ...members,
  };
}

/** Two frames: effects draw in the first. */
export async function frames(count = 2): Promise<void> {
  for (let frame = 0; frame < count; frame++) await new Promise((resolve) => requestAnimationFrame(resolve));
}

/** The reader comes back to the page that long after having left it. */
export function comeBackAfter({ days }: { days: number }): void {
  const showPage = () => document.dispatchEvent(new Event("visibilitychange"));
  vi.useFakeTimers({ now: Date.now() + days * 86_400_000, toFake: ["Date"] });
  onTestFinished(() => {
    vi.useRealTimers();
    showPage();
  });
  showPage();
}
