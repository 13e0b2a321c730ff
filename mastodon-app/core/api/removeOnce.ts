import { isMissing } from "./isMissing.ts";
import { writeForCertain } from "./writeForCertain.ts";

type Removal = () => PromiseLike<unknown>;

/**
 * Removes something that may be gone already: an earlier try has done it when only its answer was lost. Another device may
 * have made it anew, under another id: `removeAnew` looks for that and takes it away, too.
 */
export async function removeOnce(remove: Removal, removeAnew?: Removal): Promise<void> {
  try {
    await writeForCertain(remove);
  } catch (error) {
    if (!isMissing(error)) throw error;
    if (removeAnew) await removeOnce(removeAnew);
  }
}
