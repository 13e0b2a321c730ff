import { Signal } from "../../../core/signals.ts";
import { profileFeedTemplate } from "../../../ui/people/profileFeed.ts";
import type { PluginRenderContext } from "../renderContext.ts";
import { NamedListState, PluginNamedList } from "./plugin-named-list.ts";

class ProfilesListState extends NamedListState {
  $dids = new Signal.State<readonly string[]>([]);
}

/** Accounts that a plugin names. */
export class PluginProfilesList extends PluginNamedList {
  static observedAttributes = ["dids", "empty-message"];
  protected readonly state = new ProfilesListState("plugin-profiles-list");
  protected readonly $names = this.state.$dids;
  protected readonly errorClass = "profile-list-error";

  protected async load(dids: readonly string[], { dataLayer }: PluginRenderContext): Promise<void> {
    // Other accounts have placeholders of their own; of none, nothing has to come.
    this.state.$loaded.set(dids.length === 0);
    if (dids.length > 0) await dataLayer.declarative.ensureProfiles(dids);
  }

  protected listTemplate(
    { isAuthenticated, dataLayer, pluginService }: PluginRenderContext,
    failure: unknown,
  ): unknown {
    const { $dids, $emptyMessage, $loaded } = this.state;
    const { $hydratedDetailedProfiles, $hydratedProfiles } = dataLayer.derived;
    const dids = $dids.get();
    return profileFeedTemplate({
      profiles: $loaded.get()
        ? dids.flatMap((did) => $hydratedDetailedProfiles.get(did) ?? $hydratedProfiles.get(did) ?? [])
        : null,
      skeletonCount: dids.length,
      emptyMessage: $emptyMessage.get(),
      failure,
      isAuthenticated,
      pluginService,
      rightItemTemplate: null,
    });
  }
}
PluginProfilesList.register();
