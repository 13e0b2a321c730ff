import { type ChangeEvent, useEffect, useState } from "react";
import { useLatest } from "../../../providers/hooks/useLatest.ts";

/** A text field that saves a changed text when it is left, also when the whole page goes away. */
export function useFieldSavedOnLeaving(stored: string, save: (text: string) => void) {
  const [value, setValue] = useState(stored);
  const getSave = useLatest(() => {
    if (value !== stored) save(value);
  });
  useEffect(() => () => getSave()(), [getSave]);
  return {
    value,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setValue(target.value),
    onBlur: () => getSave()(),
  };
}
