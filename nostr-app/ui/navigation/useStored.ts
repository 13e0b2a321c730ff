import { useEffect, useState } from "react";
import { localStorageService } from "../../services/singletons.ts";
import { usePageActive } from "./PageActiveContext.ts";

/**
 * What is stored on this device, and a function that looks again, for after a change. Another tab may change it, too, or
 * the same page opened once more above this one.
 */
export function useStored<T>(read: () => T): [value: T, lookAgain: () => void] {
  const isActive = usePageActive();
  const [value, setValue] = useState(read);
  useEffect(() => {
    if (isActive) setValue(read);
    return localStorageService.listenChanges(() => setValue(read));
  }, [isActive, read]);
  return [value, () => setValue(read)];
}
