import { type ComponentType, lazy } from "react";
import { askUntilAnswered } from "../../services/util/askUntilAnswered.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { afterFirstNotes } from "../../services/util/firstNotes.ts";

/**
 * For what shows nothing until something happens: its code comes after the first notes, or when `untilDue` says so, and
 * is asked for until it is there. Draw it inside a `Suspense` of its own.
 */
export const lazyPart = <Props extends object>(
  fetchPart: () => Promise<ComponentType<Props>>,
  untilDue: () => Promise<unknown> = afterFirstNotes,
) =>
  lazy(() =>
    askUntilAnswered(async () => {
      await untilDue();
      return { default: await fetchCode(fetchPart) };
    }),
  );
