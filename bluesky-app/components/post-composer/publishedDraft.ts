import { askUntilAnswered } from "../../api.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";

/** A published post must not stay among the drafts, where it would be sent again: asked for until the server has answered. */
export function deletePublishedDraft(
  { mutations }: Pick<DataLayer, "mutations">,
  draft: { draftId: string; localRefs: readonly string[] },
): void {
  askUntilAnswered(() => mutations.deleteDraft(draft)).catch((error: unknown) =>
    console.error("Failed to clean up published draft", error),
  );
}
