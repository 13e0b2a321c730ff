import type { ComponentChildren, ComponentType } from "preact";
import { FailedPage } from "../kit/FailedScreen.tsx";
import { GuardedScreen } from "../kit/GuardedScreen.tsx";
import { lazyScreen } from "../kit/lazyScreen.tsx";
import { type Location, Routes, type RouteTable, useLocation, useParams } from "../kit/links/router.tsx";
import { NothingHere } from "../kit/NothingHere.tsx";
import { useLoggedIn } from "./loggedIn.ts";
import { RequireLogin } from "./RequireLogin.tsx";
import { getScreen, type Screens } from "./screens.ts";

const Welcome = lazyScreen(async () => (await import("../login/Welcome.tsx")).Welcome);
const Login = lazyScreen(
  async () => (await import("../login/Login.tsx")).Login,
  undefined,
  (_, onRetry) => <FailedPage onRetry={onRetry} />,
);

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

const Start = () => (useLoggedIn() ? <Page name="Home" /> : <Welcome />);

const page = (name: PlainScreen) => () => <Page name={name} />;

const forAccounts = (name: PlainScreen) => () => (
  <RequireLogin>
    <Page name={name} />
  </RequireLogin>
);

const PRIMARY: RouteTable = {
  "/": Start,
  "/login": Login,
  "/welcome": Welcome,
  "/_mock/home": page("MockHome"),
  "/_kit": page("KitPage"),
};

const POST = "/:instance?/s/:id";

const SECONDARY: RouteTable = {
  "/notifications": forAccounts("NotificationsPage"),
  "/mentions": forAccounts("Mentions"),
  "/following": forAccounts("Following"),
  "/_following2": forAccounts("Following2"),
  "/b": forAccounts("Bookmarks"),
  "/f": forAccounts("Favourites"),
  "/l": forAccounts("ListsPage"),
  "/l/:id": forAccounts("ListTimeline"),
  "/fh": forAccounts("FollowedHashtags"),
  "/sp": forAccounts("ScheduledPosts"),
  "/ft": forAccounts("FiltersPage"),
  "/catchup": forAccounts("Catchup"),
  "/yip": forAccounts("YearInPosts"),
  "/annual_report/:year": forAccounts("AnnualReport"),
  "/:instance?/t/:hashtag": page("HashtagTimeline"),
  "/:instance?/a/:id": page("AccountStatuses"),
  "/:instance?/a/:id/c": page("AccountCollections"),
  "/:instance?/c/:id": page("CollectionPage"),
  "/:instance?/trending": page("Trending"),
  "/:instance?/search": page("SearchScreen"),
  "/:instance?/p": () => show("PublicTimeline", (PublicTimeline) => <PublicTimeline key="all" />),
  "/:instance?/p/l": () => show("PublicTimeline", (PublicTimeline) => <PublicTimeline key="local" local />),
  ...Object.fromEntries([...Object.keys(PRIMARY), POST].map((path) => [path, null])),
  "*": NothingHere,
};

const POSTS: RouteTable = {
  [POST]() {
    const { id = "", instance } = useParams();
    return show("StatusPage", (StatusPage) => <StatusPage id={id} instance={instance} />);
  },
};

const HOME = { pathname: "/" };

/** What lies under everything else: the home page stays as it is while others are open over it. */
export function PrimaryRoutes() {
  const location = useLocation();
  return <Routes location={isPrimaryOnly(location.pathname) ? location : HOME} routes={PRIMARY} />;
}

/** The pages over the home page. Behind an open post the page before it stays. */
export const SecondaryRoutes = ({ location }: { location: Partial<Location> }) => (
  <Routes location={location} routes={SECONDARY} />
);

export const PostRoute = () => <Routes location={useLocation()} routes={POSTS} />;
