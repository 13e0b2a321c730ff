import { type ProfileFeedOptions, profileFeedTemplate } from "../../ui/people/profileFeed.ts";
import type { ViewContext } from "../../viewContext.ts";

/** Accounts with their follow buttons, as every list of people shows them. */
export function profileListTemplate(context: ViewContext, options: ProfileFeedOptions): unknown {
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  return profileFeedTemplate({
    isAuthenticated,
    currentUserDid: dataLayer.derived.$currentUserDid.get(),
    profileInteractionHandler: interactionHandlers.profileInteractionHandler,
    pluginService,
    ...options,
  });
}
