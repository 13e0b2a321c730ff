import { lazyPart } from "../../core/kit/lazyPart.tsx";

/** What a list of posts needs once it can be read */
export const ItemNavigation = lazyPart(async () => (await import("./ItemNavigation.tsx")).ItemNavigation);
export const MediaPost = lazyPart(async () => (await import("../media/MediaPost.tsx")).MediaPost);
