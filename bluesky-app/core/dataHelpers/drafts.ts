import type { Draft, DraftPost } from "../wire.ts";

type DraftImage =
  NonNullable<DraftPost["embedImages"]>[number] | NonNullable<DraftPost["embedGallery"]>["items"][number];

/** The draft's images that are stored on the device. */
export function getImagesFromDraftPost(draftPost: DraftPost): DraftImage[] {
  const images: DraftImage[] = draftPost.embedGallery?.items ?? draftPost.embedImages ?? [];
  return images.filter((image) => image.localRef?.path);
}

/** Where the device keeps the draft's images and videos. */
export function getLocalRefsFromDraft(draft: Draft): string[] {
  return draft.posts.flatMap((post) =>
    [...getImagesFromDraftPost(post), ...(post.embedVideos ?? [])]
      .map((media) => media.localRef?.path)
      .filter((path) => Boolean(path)),
  );
}

const listContent = (draft: Draft) =>
  draft.posts.map((post) => [
    post.text,
    getImagesFromDraftPost(post).map(({ alt }) => alt || ""),
    post.embedExternals?.map(({ uri }) => uri) ?? [],
    post.embedRecords?.map(({ record }) => record.uri) ?? [],
    post.labels && "values" in post.labels ? post.labels.values.map(({ val }) => val) : [],
  ]);

/** Whether two drafts say the same, however a server writes them down. */
export function isSameDraft(one: Draft, other: Draft): boolean {
  const [content, otherContent] = [one, other].map((draft) =>
    JSON.stringify([listContent(draft), getLocalRefsFromDraft(draft)]),
  );
  return content === otherContent;
}
