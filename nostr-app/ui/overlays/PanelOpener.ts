import { createContext, type Ref, type RefObject, useContext, useImperativeHandle } from "react";

/** What opens a panel. It is drawn without the kit for panels, whose code comes when they are needed. */
export interface PanelOpener {
  /** None for panels that open by themselves. */
  element: RefObject<HTMLElement | null>;
  id: string;
  isOpen: boolean;
  changeOpen: (isOpen: boolean) => void;
  /** Whether the panel was open, or could open at the next key. */
  isNear: boolean;
  comeNear: () => void;
}

export interface PanelProps {
  opener: PanelOpener;
  isOpen: boolean;
  onClose: () => void;
}

export const PanelOpenerContext = createContext<PanelOpener | null>(null);

export function usePanelOpener(): PanelOpener {
  const opener = useContext(PanelOpenerContext);
  if (!opener) throw new Error("A panel and what opens it stand in a menu, a popover or a dialog");
  return opener;
}

/** For the panel itself; null as long as there is no need of one. */
export function usePanelProps(): PanelProps | null {
  const opener = usePanelOpener();
  const { isNear, isOpen, changeOpen } = opener;
  return isNear ? { opener, isOpen, onClose: () => changeOpen(false) } : null;
}

interface OpenerStandInProps {
  opener: PanelOpener;
  ref?: Ref<HTMLElement | null>;
}

/** Stands for the opener inside the kit, which finds the panel's place by it and gives it the focus back. */
export function OpenerStandIn({ opener, ref }: OpenerStandInProps) {
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(ref, () => opener.element.current, [
    opener.element,
  ]);
  return null;
}
