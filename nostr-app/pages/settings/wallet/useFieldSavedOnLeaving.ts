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
  const [value, setValue] = useState(stored);
  const getSave = useLatest(() => {
    if (value !== stored) save(value);
  });
  useEffect(() => () => getSave()(), [getSave]);
  return {
    value,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setValue(read(target.value) ?? value),
    onBlur: () => getSave()(),
  };
}
