import type { ComponentChildren, ComponentType } from "preact";
import { memo } from "preact/compat";
import { type Location, Route, Routes, useLocation, useParams } from "react-router-dom";
import { GuardedScreen } from "../kit/GuardedScreen.tsx";
import { lazyScreen } from "../kit/lazyScreen.tsx";
import { NothingHere } from "../kit/NothingHere.tsx";
import { useLoggedIn } from "./loggedIn.ts";
import { RequireLogin } from "./RequireLogin.tsx";
import { getScreen, type Screens } from "./screens.ts";

const Welcome = lazyScreen(async () => (await import("../login/Welcome.tsx")).Welcome);
const Login = lazyScreen(async () => (await import("../login/Login.tsx")).Login);

/** A page that no part of the client brings yet is missing. */
function show<Name extends keyof Screens>(
  name: Name,
  draw: (Screen: NonNullable<Partial<Screens>[Name]>) => ComponentChildren,
) {
  const Screen = getScreen(name);
  return Screen ? <GuardedScreen>{draw(Screen)}</GuardedScreen> : null;
}

type PlainScreen = {
  [Name in keyof Screens]: ComponentType extends Screens[Name] ? Name : never;
}[keyof Screens];

/** A page that takes nothing. */
function Page({ name }: { name: PlainScreen }) {
  const Screen: ComponentType | undefined = getScreen(name);
  return Screen ? (
    <GuardedScreen key={name}>
      <Screen />
    </GuardedScreen>
  ) : null;
}

const PRIMARY_ONLY = /^\/(login|welcome|_sandbox|_qr-scan|_mock|_kit)/i;

export const isPrimaryOnly = (path: string) => PRIMARY_ONLY.test(path);

function Start() {
  return useLoggedIn() ? <Page name="Home" /> : <Welcome />;
}

/** What lies under everything else: the home page stays as it is while others are open over it. */
export const PrimaryRoutes = memo(function PrimaryRoutes() {
  const location = useLocation();
  return (
    <Routes location={isPrimaryOnly(location.pathname) ? location : { pathname: "/", search: "" }}>
      <Route path="/" element={<Start />} />
      <Route path="/login" element={<Login />} />
      <Route path="/welcome" element={<Welcome />} />
      <Route path="/_mock/home" element={<Page name="MockHome" />} />
      <Route path="/_kit" element={<Page name="KitPage" />} />
    </Routes>
  );
});

const FOR_ACCOUNTS: Record<string, PlainScreen> = {
  "/notifications": "NotificationsPage",
  "/mentions": "Mentions",
  "/following": "Following",
  "/_following2": "Following2",
  "/b": "Bookmarks",
  "/f": "Favourites",
  "/l": "ListsPage",
  "/l/:id": "ListTimeline",
  "/fh": "FollowedHashtags",
  "/sp": "ScheduledPosts",
  "/ft": "FiltersPage",
  "/catchup": "Catchup",
  "/yip": "YearInPosts",
  "/annual_report/:year": "AnnualReport",
};

const FOR_ALL: Record<string, PlainScreen> = {
  "/t/:hashtag": "HashtagTimeline",
  "/a/:id": "AccountStatuses",
  "/a/:id/c": "AccountCollections",
  "/c/:id": "CollectionPage",
  "/trending": "Trending",
  "/search": "SearchScreen",
};

/** Where another group of routes has the page */
const ELSEWHERE = ["/", "/login", "/welcome", "/_mock/home", "/_kit", "/:instance?/s/:id"];

/** The pages over the home page. Behind an open post the page before it stays. */
export const SecondaryRoutes = memo(function SecondaryRoutes({ location }: { location: Partial<Location> }) {
  return (
    <Routes location={location}>
      {Object.entries(FOR_ACCOUNTS).map(([path, name]) => (
        <Route
          key={path}
          path={path}
          element={
            <RequireLogin>
              <Page name={name} />
            </RequireLogin>
          }
        />
      ))}
      {Object.entries(FOR_ALL).map(([path, name]) => (
        <Route key={path} path={`/:instance?${path}`} element={<Page name={name} />} />
      ))}
      <Route
        path="/:instance?/p"
        element={show("PublicTimeline", (PublicTimeline) => <PublicTimeline key="all" />)}
      />
      <Route
        path="/:instance?/p/l"
        element={show("PublicTimeline", (PublicTimeline) => <PublicTimeline key="local" local />)}
      />
      {ELSEWHERE.map((path) => (
        <Route key={path} path={path} element={null} />
      ))}
      <Route path="*" element={<NothingHere />} />
    </Routes>
  );
});

function StatusRoute() {
  const { id = "", instance } = useParams();
  return show("StatusPage", (StatusPage) => <StatusPage id={id} instance={instance} />);
}

export function PostRoute() {
  return (
    <Routes>
      <Route path="/:instance?/s/:id" element={<StatusRoute />} />
      <Route path="*" element={null} />
    </Routes>
  );
}
