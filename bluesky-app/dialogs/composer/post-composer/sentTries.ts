import type { ThreadForm } from "../../../dataLayer/posting/postCreator.ts";
import type { Composer } from "./composer.ts";
import { keepThread } from "./keptThread.ts";

/*
 * What was sent of a thread goes with its draft, so that the thread is known again after the page was loaded anew. It
 * lies among the draft's files, under the draft's id, and is deleted with them.
 */

type Kept = ThreadForm["tries"];

/** The thread can be sent and saved without it. */
const warn = (error: unknown) => console.warn("Could not reach what was sent of the draft", error);

export async function keepTries(composer: Composer): Promise<void> {
  keepThread(composer);
  const { composition, dataLayer } = composer;
  const { draft, form } = composition;
  if (!draft) return;
  const kept = new Blob([JSON.stringify(form.tries)]);
  await dataLayer.draftMediaStore.save(draft.id, kept).catch(warn);
}

export async function readTries({ dataLayer }: Composer, draftId: string): Promise<Kept> {
  try {
    const kept = await dataLayer.draftMediaStore.readBlob(draftId);
    return kept ? JSON.parse(await kept.text()) : [];
  } catch (error) {
    warn(error);
    return [];
  }
}
