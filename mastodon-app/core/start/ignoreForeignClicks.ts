/**
 * The second press of a double click counts for nothing when another window got the first one: another site's can lie over
 * this page, and close to have something pressed here that the user hasn't seen.
 */
export function ignoreForeignClicks(signal?: AbortSignal): void {
  const more = signal && { signal };
  let hasFirstPress = false;
  const notePress = ({ detail }: MouseEvent) => {
    if (detail < 2) hasFirstPress = true;
  };
  const dropClick = (event: MouseEvent) => {
    if (event.detail < 2 || hasFirstPress) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const forgetPress = () => {
    hasFirstPress = false;
  };
  window.addEventListener("mousedown", notePress, { capture: true, ...more });
  window.addEventListener("click", dropClick, { capture: true, ...more });
  window.addEventListener("blur", forgetPress, { ...more });
}
