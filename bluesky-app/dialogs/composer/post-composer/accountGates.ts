import type { Composer } from "./composer.ts";
import { NO_GATES } from "./composition.ts";

/** What has no rules of its own goes by those that the account has chosen for all its posts. */
export async function takeOverAccountGates({ composition, dataLayer, replyTo }: Composer): Promise<void> {
  if (composition.gates !== NO_GATES) return;
  const preferences = await dataLayer.preferencesProvider.requirePreferences();
  const { threadgateAllowRules, postgateEmbeddingRules } = preferences.getPostInteractionSettings();
  if (composition.gates !== NO_GATES) return;
  composition.gates = {
    // Who may answer a reply is up to whoever began the thread.
    threadgateAllow: replyTo ? null : (threadgateAllowRules ?? null),
    postgateEmbeddingRules: postgateEmbeddingRules?.length ? postgateEmbeddingRules : null,
  };
}
