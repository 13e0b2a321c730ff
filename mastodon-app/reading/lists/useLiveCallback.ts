import { useEffect, useState } from "preact/hooks";

interface Holder<Args extends unknown[]> {
  callback: ((...args: Args) => void) | undefined;
}

/** Made out here, so that the function holds nothing but its holder. */
const createForwarder =
  <Args extends unknown[]>(holder: Holder<Args>) =>
  (...args: Args): void =>
    holder.callback?.(...args);

/**
 * A function that stays the same and calls the newest `callback` while the component is there. What a list keeps for the
 * way back may hold it for long: it holds nothing of a page that has gone.
 */
export function useLiveCallback<Args extends unknown[]>(
  callback: (...args: Args) => void,
): (...args: Args) => void {
  const [holder] = useState<Holder<Args>>(() => ({ callback }));
  const [forward] = useState(() => createForwarder(holder));
  holder.callback = callback;
  useEffect(
    () => () => {
      holder.callback = undefined;
    },
    [],
  );
  return forward;
}
