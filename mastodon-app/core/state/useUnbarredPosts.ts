import { useMemo } from "preact/hooks";
import { isFromBarred } from "./barredPeople.ts";
import type { StoredStatus } from "./states.ts";
import { useBarrings } from "./useBarrings.ts";

/** The posts without those of people whom the user has muted or blocked. Draws again when that changes. */
export function useUnbarredPosts<Post extends StoredStatus>(posts: readonly Post[]): readonly Post[] {
  const barrings = useBarrings();
  return useMemo(() => posts.filter((post) => !isFromBarred(post)), [posts, barrings]);
}
