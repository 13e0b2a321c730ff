import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { PostActions, PostPlugins } from "../../ui/drawing/collaborators.ts";

/** What plugins draw posts and people with. */
export interface PluginRenderContext {
  isAuthenticated: boolean;
  dataLayer: DataLayer;
  pluginService: PostPlugins;
  postInteractionHandler: PostActions;
}
