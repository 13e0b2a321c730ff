import { useEffect, useLayoutEffect, useState } from "preact/hooks";
import { useLocation, useNavigate } from "react-router-dom";
import { t } from "../i18n/t.ts";
import { Loader } from "../kit/Loader.tsx";
import { BackgroundService } from "../notifications/BackgroundService.tsx";
import { focusDeck } from "../shell/focusDeck.ts";
import { states } from "../state/states.ts";
import { getAccounts } from "../storage/accounts.ts";
import { LoggedInProvider } from "./loggedIn.ts";
import { nameAccount, openSession } from "./openSession.ts";
import { PostRoute, PrimaryRoutes, SecondaryRoutes } from "./routes.tsx";
import { getScreen } from "./screens.ts";
import { useLastPath } from "./useLastPath.ts";
import { usePageBehindPost } from "./usePageBehindPost.ts";
import "./AppShell.css";

/** Somebody has put the address of a post behind the client's. */
const PASTED_ADDRESS = /\/https?:/;

const hasLogin = () => getAccounts().some(({ accessToken }) => accessToken);

/** Everything between the address bar and the screens: who one is, which pages are open, and what lies over them. */
export function AppShell() {
  const [isLoggedIn, setIsLoggedIn] = useState(hasLogin);
  const [state, setState] = useState<"loading" | "default">("loading");
  const location = useLocation();
  const navigate = useNavigate();
  const pageLocation = usePageBehindPost();
  const { pathname, search } = location;
  states.currentLocation = pathname;

  useEffect(() => {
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

  useLayoutEffect(focusDeck, [pathname, search, isLoggedIn]);
  useLastPath(state === "default" && isLoggedIn);
  useEffect(() => {
    if (state === "default") void greetWorker();
  }, [state]);

  const HttpRoute = getScreen("HttpRoute");
  if (PASTED_ADDRESS.test(pathname)) return HttpRoute ? <HttpRoute /> : null;
  if (state === "loading") return <Loader id="loader-root" aria-label={t("Loading…")} />;

  const [ComposeButton, Shortcuts, Modals] = [
    getScreen("ComposeButton"),
    getScreen("Shortcuts"),
    getScreen("Modals"),
  ];
  const [RoutedNotificationHandler, GKeyShortcuts] = [
    getScreen("RoutedNotificationHandler"),
    getScreen("GKeyShortcuts"),
  ];
  const [SearchCommand, KeyboardShortcutsHelp] = [
    getScreen("SearchCommand"),
    getScreen("KeyboardShortcutsHelp"),
  ];
  return (
    <LoggedInProvider value={isLoggedIn}>
      <PrimaryRoutes />
      <SecondaryRoutes location={pageLocation} />
      <PostRoute />
      {isLoggedIn && ComposeButton && <ComposeButton />}
      {isLoggedIn && Shortcuts && <Shortcuts />}
      {Modals && <Modals />}
      {isLoggedIn && RoutedNotificationHandler && <RoutedNotificationHandler />}
      <BackgroundService />
      {isLoggedIn && GKeyShortcuts && <GKeyShortcuts />}
      {SearchCommand && <SearchCommand onClose={focusDeck} />}
      {KeyboardShortcutsHelp && <KeyboardShortcutsHelp />}
    </LoggedInProvider>
  );
}

/** The worker of an installed app waits for this before it hands over what was shared with it. */
async function greetWorker(): Promise<void> {
  if (!matchMedia("(display-mode: standalone)").matches) return;
  const registration = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  registration?.active?.postMessage({ type: "client-ready" });
}
