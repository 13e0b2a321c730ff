import { type ChangeEvent, useEffect, useState } from "react";
import { useLatest } from "../../../providers/hooks/useLatest.ts";

/**
 * A text field that saves a changed text when it is left, also when the whole page goes away. `read` gives what stands
 * in the field for what was typed; where it gives nothing, the field stays as it was.
 */
export function useFieldSavedOnLeaving(
  stored: string,
  save: (text: string) => void,
  read: (typed: string) => string | undefined = (typed) => typed,
) {
  /** Undefined as long as the field shows what is stored: the page may lie open twice. */
  const [edited, setEdited] = useState<string>();
  const value = edited ?? stored;
  const getSave = useLatest(() => {
    if (value !== stored) save(value);
    setEdited(undefined);
  });
  useEffect(() => () => getSave()(), [getSave]);
  return {
    value,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setEdited(read(target.value) ?? value),
    onBlur: () => getSave()(),
  };
}
