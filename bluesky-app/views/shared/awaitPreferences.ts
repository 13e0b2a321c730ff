import type { TemplateResult } from "lit-html";
import { RequestTracker } from "../../dataLayer/requestTracker.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import type { ViewContext } from "../../viewContext.ts";

const LOAD = "load";

/**
 * For what the account's preferences hold. Before they are there, nobody can say that something is missing: the template
 * stands in its place then, and is null from then on.
 */
export function awaitPreferences(
  { derived, preferencesProvider }: ViewContext["dataLayer"],
  failureText: string,
  request: () => Promise<unknown> = () => preferencesProvider.requirePreferences(),
): () => TemplateResult | null {
  const tracker = new RequestTracker();
  const load = (): Promise<unknown> => tracker.run(LOAD, request, { retry: load });
  load().catch((error: unknown) => console.warn(failureText, error));
  return () =>
    derived.$preferences.get()
      ? null
      : (requestErrorTemplate(tracker, LOAD, failureText) ?? loadingTemplate());
}
