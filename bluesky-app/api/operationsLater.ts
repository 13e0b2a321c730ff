import { loadedLater, loadModule, type Operations } from "../utils.ts";
import { markUnanswered } from "./failures.ts";

/**
 * Operations whose code comes when the first of them is called. When it can't be fetched that counts as a request that
 * got no answer, so it is asked for again.
 */
export function operationsLater<Module, Family extends object, Name extends string>(
  names: readonly Name[],
  load: () => Promise<Module>,
  create: (module: Module) => Family,
): Pick<Operations<Family>, Name & keyof Operations<Family>> {
  const operations = loadedLater<Family>(async () => {
    try {
      return create(await loadModule(load));
    } catch (error) {
      markUnanswered(error);
      throw error;
    }
  });
  const entries = names.map((name) => [name, Reflect.get(operations, name)] as const);
  return Object.fromEntries(entries) as Pick<Operations<Family>, Name & keyof Operations<Family>>;
}
