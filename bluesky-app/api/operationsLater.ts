import { loadedLater, loadModule, type Operations } from "../utils.ts";
import { markUnanswered } from "./failures.ts";

/**
 * Operations whose code comes when the first of them is called. When it can't be fetched that counts as a request that
 * got no answer, so it is asked for again.
 */
export function operationsLater<Family extends object, Name extends keyof Operations<Family> & string>(
  names: readonly Name[],
  load: () => Promise<Family>,
): Pick<Operations<Family>, Name> {
  const operations = loadedLater<Family>(async () => {
    try {
      return await loadModule(load);
    } catch (error) {
      markUnanswered(error);
      throw error;
    }
  });
  const entries = names.map((name) => [name, operations[name]] as const);
  return Object.fromEntries(entries) as Pick<Operations<Family>, Name>;
}
