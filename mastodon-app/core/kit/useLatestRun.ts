import { useEffect, useState } from "preact/hooks";
import { LatestRun } from "../util/latestRun.ts";

/** For what a component asks for: the newest answer counts, and none once the component is gone. */
export function useLatestRun(): LatestRun {
  const [runs] = useState(() => new LatestRun());
  useEffect(() => () => runs.close(), []);
  return runs;
}
