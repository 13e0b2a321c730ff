import type { ComponentChildren } from "preact";
import { useLayoutEffect } from "preact/hooks";
import { navigate, useLocation } from "../kit/links/router.tsx";
import { store } from "../storage/store.ts";
import { whenVisible } from "../util/whenVisible.ts";
import { useLoggedIn } from "./loggedIn.ts";

/** Leads visitors to the login page, and back here afterwards. */
export function RequireLogin({ children }: { children: ComponentChildren }) {
  const isLoggedIn = useLoggedIn();
  const { pathname, search } = useLocation();

  useLayoutEffect(() => {
    if (isLoggedIn) return;
    whenVisible(() => store.session.set("loginRedirect", pathname + search));
    navigate("/login", { replace: true });
  }, [isLoggedIn]);

  return isLoggedIn ? children : null;
}
