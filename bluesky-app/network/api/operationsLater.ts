/*
 * Builds a group of operations from their names alone; the module is loaded and handed to `create`
 * when one is needed.
 */
import { loadedLater, type Operations } from "../../core/utils.ts";
import { loadNeededModule } from "./neededModule.ts";

/** Operations whose code comes when the first of them is called. */
export function operationsLater<Module, Family extends object, Name extends string>(
  names: readonly Name[],
  load: () => Promise<Module>,
  create: (module: Module) => Family,
): Pick<Operations<Family>, Name & keyof Operations<Family>> {
  const operations = loadedLater<Family>(async () => create(await loadNeededModule(load)));
  // A name left out of `names` is missing from the result, even if the module has it.
  const entries = names.map((name) => [name, Reflect.get(operations, name)] as const);
  return Object.fromEntries(entries) as Pick<Operations<Family>, Name & keyof Operations<Family>>;
}
