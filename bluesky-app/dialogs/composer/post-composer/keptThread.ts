import { keepUnsent } from "../../../core/utils.ts";
import type { PostView } from "../../../core/wire.ts";
import type { ThreadForm } from "../../../dataLayer/posting/postCreator.ts";
import type { Composer } from "./composer.ts";
import { NO_GATES, type ThreadGates } from "./composition.ts";
import { type PostState, postHasContent } from "./postState.ts";

/** A thread as the next page finds it when this one is ended: all but its files. */
export interface KeptThread {
  replyTo: PostView | null;
  replyRoot: PostView | null;
  posts: readonly Omit<PostState, "rejectedLinkEmbeds">[];
  hadFiles: boolean;
  /** Null while it has none of its own. */
  gates: ThreadGates | null;
  /** What was sent of it, so that it doesn't go out twice. */
  tries: ThreadForm["tries"];
}

export function keepThread({ composition, replyTo, replyRoot }: Composer): void {
  // A send or save that ends later has nothing more to keep here.
  if (composition.isDisposed) return;
  const posts = composition.posts.map((post) => ({ ...post, images: [], video: null, videoToken: null }));
  const hadFiles = composition.posts.some(({ images, video }) => images.length > 0 || video !== null);
  const isUnsaved = composition.isDirty || composition.$isSavingDraft.get();
  const gates = composition.gates === NO_GATES ? null : composition.gates;
  const kept: KeptThread = { replyTo, replyRoot, posts, hadFiles, gates, tries: composition.form.tries };
  keepUnsent("thread", isUnsaved && posts.some(postHasContent) ? kept : null);
}
