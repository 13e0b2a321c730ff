import { loadModule } from "../../core/utils.ts";
import { markUnanswered } from "./failures.ts";

/** When the code can't be fetched that counts as a request that got no answer, so it is asked for again. */
export async function loadNeededModule<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await loadModule(load);
  } catch (error) {
    markUnanswered(error);
    throw error;
  }
}
