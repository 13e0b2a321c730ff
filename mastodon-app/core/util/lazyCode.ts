import { afterFirstPosts } from "./firstPosts.ts";
import { askUntilBack } from "./leftPage.ts";
import { noteCode } from "./missingCode.ts";

export interface LazyCode<Code> {
  /** Nothing until it has come */
  readonly code?: Code;
  load(): Promise<Code>;
}

/**
 * A module that the first posts don't need: it comes when it is first asked for, and right after them unless it waits for
 * that. The user is told when it can't be had, unless it may be missing.
 */
export function lazyCode<Code>(
  fetchCode: () => Promise<Code>,
  { waitsToBeAsked = false, mayBeMissing = false } = {},
): LazyCode<Code> {
  let loading: Promise<Code> | undefined;
  const lazy: { code?: Code; load(): Promise<Code> } = {
    load() {
      loading ??= askUntilBack(fetchCode).then(
        (code) => {
          lazy.code = code;
          noteCode(lazy, false);
          return code;
        },
        (error: unknown) => {
          loading = undefined;
          noteCode(lazy, !mayBeMissing);
          throw error;
        },
      );
      return loading;
    },
  };
  if (waitsToBeAsked) return lazy;
  // What can't be fetched now is fetched when it is needed.
  void afterFirstPosts()
    .then(lazy.load)
    .catch(() => {});
  return lazy;
}
