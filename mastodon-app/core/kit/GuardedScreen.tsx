import type { ComponentChildren } from "preact";
import { useEffect, useErrorBoundary } from "preact/hooks";
import { FailedPage } from "./FailedScreen.tsx";
import { useLocation } from "./links/router.tsx";

/** Keeps the fault of a page in that page: it can be drawn anew, and the way to all others stays open. */
export function GuardedScreen({ children }: { children: ComponentChildren }) {
  const [error, retry] = useErrorBoundary((thrown) => console.error("[page]", thrown));
  const { pathname, search } = useLocation();

  useEffect(() => {
    if (error) retry();
  }, [pathname, search]);

  return error ? <FailedPage onRetry={retry} /> : <>{children}</>;
}
