import { useContext, useEffect, useRef } from "preact/hooks";
import { listenUncovered } from "../../util/uncoverPage.ts";
import { TypedTextContext } from "../sheets/typedText.ts";
import { useLocation } from "./router.tsx";

/**
 * Calls back whenever another page than the first one is shown, or another search, and when somebody asks for the shown page
 * again: sheets close with it. Those in which somebody is typing stay.
 */
export function useLocationChange(callback: () => void): void {
  const { pathname, search } = useLocation();
  const page = `${pathname} ${new URLSearchParams(search).get("q") ?? ""}`;
  const typedText = useContext(TypedTextContext);
  const firstPage = useRef(page);
  const leave = () => typedText?.isPresent() || callback();
  const newest = useRef(leave);
  newest.current = leave;

  useEffect(() => {
    if (page !== firstPage.current) leave();
  }, [page]);
  useEffect(() => listenUncovered(() => newest.current()), []);
}
