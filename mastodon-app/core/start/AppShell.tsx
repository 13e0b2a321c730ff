import { useEffect, useLayoutEffect, useState } from "preact/hooks";
import { t } from "../i18n/t.ts";
import { Loader } from "../kit/Loader.tsx";
import { lazyPart } from "../kit/lazyPart.tsx";
import { navigate, useLocation } from "../kit/links/router.tsx";
import { MissingCode } from "../kit/MissingCode.tsx";
import { focusDeck } from "../kit/sheets/focusDeck.ts";
import { states } from "../state/states.ts";
import { getAccounts } from "../storage/accounts.ts";
import { afterFirstPosts, noteFirstPosts } from "../util/firstPosts.ts";
import { LoggedInProvider } from "./loggedIn.ts";
import { nameAccount, openSession } from "./openSession.ts";
import { PostRoute, PrimaryRoutes, SecondaryRoutes } from "./routes.tsx";
import { getScreen } from "./screens.ts";
import { useLastPath } from "./useLastPath.ts";
import { usePageBehindPost } from "./usePageBehindPost.ts";
import "./AppShell.css";

/** Somebody has put the address of a post behind the client's. */
const PASTED_ADDRESS = /\/https?:/;

const Surroundings = lazyPart(async () => (await import("../shell/Surroundings.tsx")).Surroundings);

const hasLogin = () => getAccounts().some(({ accessToken }) => accessToken);

/** Everything between the address bar and the screens: who one is, which pages are open, and what lies over them. */
export function AppShell() {
  const [isLoggedIn, setIsLoggedIn] = useState(hasLogin);
  const [state, setState] = useState<"loading" | "default">("loading");
  const [hasPosts, setHasPosts] = useState(false);
  const location = useLocation();
  const pageLocation = usePageBehindPost();
  const { pathname, search } = location;
  states.currentLocation = pathname;

  // Before the first frame: with posts that are there already it shows them at once.
  useLayoutEffect(() => {
    void openSession()
      .catch((error: unknown) => {
        console.error("[main]", error);
        return { isLoggedIn: false, redirect: undefined };
      })
      .then((session) => {
        nameAccount();
        setIsLoggedIn(session.isLoggedIn);
        setState("default");
        if (session.redirect) navigate(session.redirect);
      });
  }, []);

  useEffect(() => {
    // Only the home page begins with posts that are already on their way.
    if (pathname !== "/" || (state === "default" && !isLoggedIn)) noteFirstPosts();
  }, [pathname, state, isLoggedIn]);
  useEffect(() => void afterFirstPosts().then(() => setHasPosts(true)), []);

  useLayoutEffect(focusDeck, [pathname, search, isLoggedIn, state]);
  useLastPath(state === "default" && isLoggedIn);
  useEffect(() => {
    if (state === "default" && isLoggedIn) void greetWorker();
  }, [state, isLoggedIn]);

  if (state === "loading") return <Loader id="loader-root" aria-label={t("Loading…")} />;

  const isPasted = PASTED_ADDRESS.test(pathname);
  const HttpRoute = getScreen("HttpRoute");
  return (
    <LoggedInProvider value={isLoggedIn}>
      <PrimaryRoutes />
      {isPasted && HttpRoute && <HttpRoute />}
      {!isPasted && (hasPosts || pathname !== "/") && (
        <>
          <SecondaryRoutes location={pageLocation} />
          <PostRoute />
        </>
      )}
      {hasPosts && <Surroundings />}
      <MissingCode />
    </LoggedInProvider>
  );
}

/** The worker of an installed app waits for a page that can post before it hands over what was shared with it. */
async function greetWorker(): Promise<void> {
  if (!matchMedia("(display-mode: standalone)").matches) return;
  const registration = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  registration?.active?.postMessage({ type: "client-ready" });
}
