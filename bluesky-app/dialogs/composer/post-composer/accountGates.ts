import { Preferences } from "../../../dataLayer/preferences.ts";
import type { Api } from "../../../network/api.ts";
import type { Composer } from "./composer.ts";
import { NO_GATES, type ThreadGates } from "./composition.ts";

/** Without their labelers, which can take long to answer and have no say in this. */
const loadNewest = async (api: Pick<Api, "getPreferences">) =>
  new Preferences(await api.getPreferences(), []);

/**
 * What has no rules of its own goes by those that the account has chosen for all its posts. Its server is asked each
 * time: they may have been changed on another device since this page was loaded.
 */
export async function loadGates({ composition, dataLayer, replyTo }: Composer): Promise<ThreadGates> {
  if (composition.gates !== NO_GATES) return composition.gates;
  const preferences = await loadNewest(dataLayer.api);
  const { threadgateAllowRules, postgateEmbeddingRules } = preferences.getPostInteractionSettings();
  return {
    // Who may answer a reply is up to whoever began the thread.
    threadgateAllow: replyTo ? null : (threadgateAllowRules ?? null),
    postgateEmbeddingRules: postgateEmbeddingRules?.length ? postgateEmbeddingRules : null,
  };
}
