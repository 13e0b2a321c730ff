import { useEffect, useRef } from "preact/hooks";
import { subscribeKey } from "valtio/utils";
import { states } from "../../core/state/states.ts";

/** A server puts a post into its timelines some moments after it has taken it. */
const PAUSES_MS = [0, 1000, 3000];

/** Looks for news as soon as the user has sent a post, until `look` has found some. */
export function useSentPosts(look: () => Promise<boolean>): void {
  const newest = useRef(look);
  newest.current = look;
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function lookLater([pause, ...later]: readonly number[]) {
      clearTimeout(timer);
      if (pause === undefined) return;
      const mine = setTimeout(async () => {
        if (!(await newest.current()) && timer === mine) lookLater(later);
      }, pause);
      timer = mine;
    }
    const stop = subscribeKey(states, "reloadStatusPage", (count) => {
      // It begins anew when a thread is left.
      if (count > 0) lookLater(PAUSES_MS);
    });
    return () => {
      stop();
      clearTimeout(timer);
      timer = undefined;
    };
  }, []);
}
