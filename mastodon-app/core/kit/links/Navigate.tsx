import { useLayoutEffect } from "preact/hooks";
import { navigate } from "./router.tsx";

/** Stands for a page that has moved: Back doesn't lead to it again. */
export function Navigate({ to }: { to: string }) {
  useLayoutEffect(() => navigate(to, { replace: true }), [to]);
  return null;
}
