import type { Bench, Measure } from "../../tools/bench/bench.ts";
import { measureLongCatchup } from "./longCatchup.ts";
import { measureLongYear } from "./longYear.ts";

/** How the client stands the many posts of a catch-up and of a year. */
export async function measureDigests(bench: Bench): Promise<Measure[]> {
  return [await measureLongCatchup(bench), ...(await measureLongYear(bench))];
}
