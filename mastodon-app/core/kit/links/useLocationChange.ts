import { useContext, useEffect, useRef } from "preact/hooks";
import { TypedTextContext } from "../sheets/typedText.ts";
import { useLocation } from "./router.tsx";

/**
 * Calls back whenever another page than the first one is shown, or another search: sheets close with it. Those in which
 * somebody is typing stay.
 */
export function useLocationChange(callback: () => void): void {
  const { pathname, search } = useLocation();
  const page = `${pathname} ${new URLSearchParams(search).get("q") ?? ""}`;
  const typedText = useContext(TypedTextContext);
  const firstPage = useRef(page);

  useEffect(() => {
    if (page !== firstPage.current && !typedText?.isPresent()) callback();
  }, [page]);
}
