import { type Shortcut, states } from "../../state/states.ts";
import { isSameValue } from "../../util/isSameValue.ts";

/**
 * Puts another shortcut in place of this one, or takes it away. It is known by what it is: another tab may have moved
 * it since it was shown. One that has gone meanwhile is added again, but not taken from others.
 */
export function replaceShortcut(old: Readonly<Shortcut>, changed?: Shortcut): void {
  const { shortcuts } = states;
  const place = shortcuts.findIndex((one) => isSameValue(one, old));
  const others = changed ? [changed] : [];
  states.shortcuts =
    place < 0
      ? [...shortcuts, ...others]
      : [...shortcuts.slice(0, place), ...others, ...shortcuts.slice(place + 1)];
}
