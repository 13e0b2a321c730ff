import { Loader } from "../../core/kit/Loader.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import type { Loaded } from "./useLoaded.ts";

export interface EmptyStateProps extends Pick<Loaded<unknown>, "state" | "reload"> {
  emptyText: string;
  errorText: string;
}

/** Stands where a list has nothing to show, and says why. */
export function EmptyState({ state, reload, emptyText, errorText }: EmptyStateProps) {
  if (state !== "error") return <p class="state">{state === "loading" ? <Loader isAnswer /> : emptyText}</p>;
  return (
    <div class="state" role="alert">
      <p>{errorText}</p>
      <TryAgain onRetry={reload} />
    </div>
  );
}
