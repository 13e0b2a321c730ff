import { Loader } from "../../core/kit/Loader.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import { MoreButton } from "./MoreButton.tsx";
import type { PagedList } from "./PagedList.ts";

export interface ListRestProps<Entry> {
  list: PagedList<Entry>;
  /** What is said when it can't be loaded */
  failure: string;
}

/** Stands below a list that isn't the last thing on its page: it goes on only when somebody asks for more. */
export function ListRest<Entry>({ list, failure }: ListRestProps<Entry>) {
  const { phase, hasMore } = list.getState();
  if (phase === "error") {
    return (
      <div class="ui-state" role="alert">
        <p>{failure}</p>
        <TryAgain onRetry={() => void list.retry()} />
      </div>
    );
  }
  if (phase !== "default") return <Loader abrupt isAnswer />;
  return hasMore ? <MoreButton onWanted={() => void list.load()} root={null} isPaused /> : null;
}
