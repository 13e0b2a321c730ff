import { useLayoutEffect, useMemo, useState } from "preact/hooks";
import { isFromBarred, watchBarredPeople } from "./barredPeople.ts";
import type { StoredStatus } from "./states.ts";

/** The posts without those of people whom the user has muted or blocked. Draws again when that changes. */
export function useUnbarredPosts<Post extends StoredStatus>(posts: readonly Post[]): readonly Post[] {
  const [changes, setChanges] = useState(0);
  useLayoutEffect(() => watchBarredPeople(() => setChanges((count) => count + 1)), []);
  return useMemo(() => posts.filter((post) => !isFromBarred(post)), [posts, changes]);
}
