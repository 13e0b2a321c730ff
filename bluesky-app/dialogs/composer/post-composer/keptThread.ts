import { toKeptSubject } from "../../../core/pageLife/keptSubject.ts";
import { dropUnsentFile, keepUnsent, keepUnsentFile } from "../../../core/utils.ts";
import type { Draft, PostView } from "../../../core/wire.ts";
import { toDraftImage, toDraftVideo } from "../../../dataLayer/posting/drafts.ts";
import type { ThreadForm } from "../../../dataLayer/posting/postCreator.ts";
import type { Composer } from "./composer.ts";
import { applyChange, type Composition, type HeldDraft, NO_GATES, type ThreadGates } from "./composition.ts";
import { createPostState, type MediaEntry, type PostState } from "./postState.ts";

/** As a post of a draft that is still to come back: it names its files, and has none. */
interface KeptPost extends Omit<PostState, "rejectedLinkEmbeds"> {
  rejectedLinkEmbeds: readonly string[];
}

/** A thread as the next page finds it when this one is ended: all but the files that this device doesn't keep, or not yet. */
export interface KeptThread {
  replyTo: PostView | null;
  replyRoot: PostView | null;
  posts: readonly KeptPost[];
  hadFiles: boolean;
  /** The one that it was taken from or saved in. */
  draft: Pick<HeldDraft, "id" | "draft"> | null;
  unconfirmedDrafts: readonly Draft[];
  /** Null while it has none of its own. */
  gates: ThreadGates | null;
  /** What was sent of it, so that it doesn't go out twice. */
  tries: ThreadForm["tries"];
}

/** Where this device keeps a file of the thread; nothing when only the page has it. */
type FindPath = (file: MediaEntry | null) => string | null | undefined;

function toKeptPost(post: PostState, findPath: FindPath): KeptPost {
  const { images, video, draftVideoCaptions: captions, unrestoredImages, rejectedLinkEmbeds } = post;
  const keptImages = images.flatMap((image) => {
    const path = findPath(image);
    return path ? [toDraftImage(path, image)] : [];
  });
  const videoPath = findPath(video);
  return {
    ...post,
    images: [],
    video: null,
    quotedRecord: toKeptSubject(post.quotedRecord),
    videoToken: null,
    unrestoredImages: keptImages.length > 0 ? [...keptImages, ...(unrestoredImages ?? [])] : unrestoredImages,
    unrestoredVideo:
      video && videoPath ? toDraftVideo(videoPath, { ...video, captions }) : post.unrestoredVideo,
    rejectedLinkEmbeds: [...rejectedLinkEmbeds],
  };
}

export const fromKeptPost = (post: KeptPost): PostState =>
  createPostState({ ...post, rejectedLinkEmbeds: new Set(post.rejectedLinkEmbeds) });

async function keepFile(composer: Composer, file: File): Promise<void> {
  const { composition } = composer;
  const { keptFiles } = composition;
  if (keptFiles.has(file)) return;
  keptFiles.set(file, null);
  try {
    const path = await keepUnsentFile(file);
    if (composition.isDisposed) await dropUnsentFile(path);
    keptFiles.set(file, path);
    keepThread(composer);
  } catch (error) {
    console.warn("A file could not be kept for the next page", error);
  }
}

/** Once the thread is sent or given up. */
export function dropKeptFiles({ keptFiles }: Composition): void {
  for (const path of keptFiles.values()) if (path) void dropUnsentFile(path);
}

export function keepThread(composer: Composer): void {
  const { composition, replyTo, replyRoot } = composer;
  // A send or save that ends later has nothing more to keep here.
  if (composition.isDisposed) return;
  const { draft, unconfirmedDrafts, form } = composition;
  const typed = composition.$typedDescription.get();
  const findPath: FindPath = (file) =>
    file?.localRefPath && draft?.localRefs.has(file.localRefPath)
      ? file.localRefPath
      : file && composition.keptFiles.get(file.file);
  const files = composition.posts.flatMap(({ images, video }) => [...images, ...(video ? [video] : [])]);
  const kept: KeptThread = {
    replyTo: toKeptSubject(replyTo),
    replyRoot: toKeptSubject(replyRoot),
    posts: composition.posts.map((post) =>
      toKeptPost(typed?.postId === post.id ? applyChange(post, typed.change) : post, findPath),
    ),
    hadFiles: !files.every(findPath),
    draft: draft && { id: draft.id, draft: draft.draft },
    unconfirmedDrafts,
    gates: composition.gates === NO_GATES ? null : composition.gates,
    tries: form.tries,
  };
  const isUnsaved = composition.isDirty || typed !== null || composition.$isSavingDraft.get();
  // A thread of pictures alone is empty until they are back.
  const hasContent = composition.hasContent() || composition.$isRestoringDraft.get();
  keepUnsent("thread", isUnsaved && hasContent ? kept : null);
  for (const file of files) if (isUnsaved && !findPath(file)) void keepFile(composer, file.file);
}
