import { useContext, useEffect, useRef } from "preact/hooks";
import { TypedTextContext } from "../sheets/typedText.ts";
import { useLocation } from "./router.tsx";

/**
 * Calls back whenever another page than the first one is shown: sheets close with it. Those in which somebody is typing
 * stay.
 */
export function useLocationChange(callback: () => void): void {
  const { pathname } = useLocation();
  const typedText = useContext(TypedTextContext);
  const firstPath = useRef(pathname);

  useEffect(() => {
    if (pathname !== firstPath.current && !typedText?.isPresent()) callback();
  }, [pathname]);
}
