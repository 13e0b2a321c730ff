import { useCallback, useState } from "react";

interface OpenProps {
  open?: boolean | undefined;
  defaultOpen?: boolean | undefined;
  onOpenChange?: ((isOpen: boolean) => void) | undefined;
}

/** The open state of an overlay: its owner's when `open` is given, else its own. */
export function useOpenState({ open, defaultOpen = false, onOpenChange }: OpenProps) {
  const [ownOpen, setOwnOpen] = useState(defaultOpen);
  const isControlled = open !== undefined;
  const changeOpen = useCallback(
    (isOpen: boolean) => {
      if (!isControlled) setOwnOpen(isOpen);
      onOpenChange?.(isOpen);
    },
    [isControlled, onOpenChange],
  );
  return { isOpen: open ?? ownOpen, changeOpen };
}
