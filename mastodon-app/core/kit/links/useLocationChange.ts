import { useEffect, useRef } from "preact/hooks";
import { useLocation } from "./router.tsx";

/** Calls back whenever another page than the first one is shown; sheets close with it. */
export function useLocationChange(callback?: () => void): void {
  const { pathname } = useLocation();
  const firstPath = useRef(pathname);

  useEffect(() => {
    if (pathname !== firstPath.current) callback?.();
  }, [pathname, callback]);
}
