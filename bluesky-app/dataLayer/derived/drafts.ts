import { Signal } from "../../core/signals.ts";
import type { DraftPost, DraftView } from "../../core/wire.ts";
import type { DraftMediaStorage } from "../mutations/deps.ts";
import type { ViewInputs } from "./viewInputs.ts";

type DraftImage = NonNullable<DraftPost["embedImages"]>[number];
type DraftGallery = NonNullable<DraftPost["embedGallery"]>;
type DraftVideo = NonNullable<DraftPost["embedVideos"]>[number];

/** `exists`: the image or video is on this device. Absent when the draft doesn't say where it would be. */
export type Hydrated<T> = T & { exists?: boolean; previewUrl?: string | null };
export type HydratedDraftPost = Omit<DraftPost, "embedImages" | "embedGallery" | "embedVideos"> & {
  embedImages?: Hydrated<DraftImage>[];
  embedGallery?: Omit<DraftGallery, "items"> & { items: Hydrated<DraftGallery["items"][number]>[] };
  embedVideos?: Hydrated<DraftVideo>[];
};
export type HydratedDraftView = DraftView & { posts: HydratedDraftPost[] };
export type DraftMedia = ReturnType<DraftMediaStorage["$media"]["get"]>;

/** Drafts, whose words are on the server and whose images and videos are on the device that wrote them. */
export function createDraftViews(views: ViewInputs) {
  const { dataStore, draftMediaStore } = views;

  const $hydratedDrafts = new Signal.Computed(() => {
    const page = dataStore.$drafts.get();
    if (!page) return null;
    const media = draftMediaStore.$media.get();
    const drafts = page.drafts.map((view): HydratedDraftView => {
      const posts = view.draft?.posts ?? [];
      return { ...view, posts: posts.map((post) => hydrateDraftPost(post, media)) };
    });
    return { drafts, cursor: page.cursor };
  });

  function hydrateDraftPost(draftPost: DraftPost, media: DraftMedia): HydratedDraftPost {
    const { embedGallery, embedImages, embedVideos } = draftPost;
    return {
      ...draftPost,
      ...(embedGallery && {
        embedGallery: {
          ...embedGallery,
          items: (embedGallery.items ?? []).map((item) => hydrateDraftImageItem(item, media)),
        },
      }),
      ...(embedImages && {
        embedImages: embedImages.map((image) => hydrateDraftImageItem(image, media)),
      }),
      ...(embedVideos && {
        embedVideos: embedVideos.map((video) => {
          const path = video.localRef?.path;
          return path ? { ...video, exists: Boolean(media[path]) } : video;
        }),
      }),
    };
  }

  function hydrateDraftImageItem<T extends { localRef?: { path?: string } }>(
    item: T,
    media: DraftMedia,
  ): Hydrated<T> {
    const path = item.localRef?.path;
    if (!path) return item;
    const entry = media[path];
    return { ...item, exists: Boolean(entry), previewUrl: entry?.url ?? null };
  }

  return { $hydratedDrafts, hydrateDraftPost, hydrateDraftImageItem };
}
