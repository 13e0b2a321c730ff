import { getLocalRefsFromDraft, isSameDraft } from "../../../core/dataHelpers.ts";
import type { Draft, DraftView } from "../../../core/wire.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import { type Api, askUntilAnswered } from "../../../network/api.ts";
import type { Composer } from "./composer.ts";
import type { HeldDraft } from "./composition.ts";

/** More drafts than the server keeps for one account. */
const MAX_DRAFT_PAGES = 20;

/** Looks through the newest drafts of the account; no call gives a single one. */
async function findDraft(
  api: Pick<Api, "getDrafts">,
  isWanted: (view: DraftView) => boolean,
  maxPages = MAX_DRAFT_PAGES,
): Promise<DraftView | null> {
  let cursor = "";
  for (let page = 0; page < maxPages; page++) {
    const { drafts, cursor: next } = await api.getDrafts({ cursor });
    const found = drafts.find(isWanted);
    if (found) return found;
    if (!next || next === cursor) break;
    cursor = next;
  }
  return null;
}

/** The draft on the server that holds the thread: the one it was taken from, unless that says something else by now, or an earlier try. */
export async function findHeldDraft({ composition, dataLayer }: Composer): Promise<HeldDraft | null> {
  const { draft: known, unconfirmedDrafts } = composition;
  const written = known ? [known.draft, ...unconfirmedDrafts] : unconfirmedDrafts;
  if (written.length === 0) return null;
  const isOurs = ({ draft }: DraftView) => written.some((left) => isSameDraft(draft, left));
  try {
    const found = known
      ? await findDraft(dataLayer.api, ({ id }) => id === known.id)
      : await findDraft(dataLayer.api, isOurs, 1);
    if (!found || !isOurs(found)) return null;
    const { id, draft } = found;
    return { id, draft, localRefs: new Set(getLocalRefsFromDraft(draft)) };
  } catch (error) {
    console.warn("Could not look for the newest copy of the draft", error);
    return known;
  }
}

export interface PublishedDraft {
  draftId: string;
  localRefs: readonly string[];
  /** What it said when it was last seen here. */
  content: Draft;
}

/**
 * A published post must not stay among the drafts, where it would be sent again: asked for until the server has
 * answered. Only what somebody has written into the draft elsewhere keeps it.
 */
export function deletePublishedDraft(
  { api, mutations }: Pick<DataLayer, "api" | "mutations">,
  { draftId, localRefs, content }: PublishedDraft,
): void {
  askUntilAnswered(async () => {
    const stored = await findDraft(api, ({ id }) => id === draftId);
    if (!stored || isSameDraft(stored.draft, content)) await mutations.deleteDraft({ draftId, localRefs });
  }).catch((error: unknown) => console.error("Failed to clean up published draft", error));
}
