import { type ComponentChildren, type ComponentType, createContext } from "preact";
import { useContext, useEffect, useMemo } from "preact/hooks";
import { parse } from "regexparam";
import { navigate as changeHistory, useLocationProperty } from "wouter-preact/use-browser-location";
import { keepTabName } from "../../storage/tabCopy.ts";
import { attempt } from "../../util/attempt.ts";

/** Which page is shown: what stands behind the "#" of the address, as the browser writes it. */
export interface Location {
  pathname: string;
  /** With its "?", or empty */
  search: string;
}

type Params = Readonly<Record<string, string | undefined>>;

const LocationContext = createContext<Location>({ pathname: "/", search: "" });
const ParamsContext = createContext<Params>({});

/** Where the page is to which the component belongs: another page may lie over it. */
export const useLocation = (): Location => useContext(LocationContext);

/** What the names in the page's pattern stand for */
export const useParams = (): Params => useContext(ParamsContext);

function readLocation(hash: string): Location {
  const [, pathname = "/", search = ""] = /^([^?#]*)(\?[^#]*)?/.exec(hash.replace(/^#?\/?/, "/")) ?? [];
  return { pathname, search };
}

/** Follows the address. */
export function HashRouter({ children }: { children: ComponentChildren }) {
  const hash = useLocationProperty(() => window.location.hash);
  const location = useMemo(() => readLocation(hash), [hash]);
  useEffect(keepTabName, []);
  return <LocationContext.Provider value={location}>{children}</LocationContext.Provider>;
}

/** Opens a page, such as "/search?q=moss". */
export function navigate(route: string, options?: { replace?: boolean }): void {
  changeHistory(`#${route}`, options);
}

/**
 * For who asks a server where to lead: gives what opens the page, unless the reader has gone on meanwhile. A page can stay
 * there under a post that was opened from it, so its own end tells too little.
 */
export function prepareNavigation(): typeof navigate {
  const { hash } = window.location;
  return (route, options) => {
    if (window.location.hash === hash) navigate(route, options);
  };
}

/** The query of the page's address, and what puts another one in its place */
export function useSearchParams() {
  const { pathname, search } = useLocation();
  const params = useMemo(() => new URLSearchParams(search), [search]);

  function change(next: URLSearchParams | Record<string, string>, options?: { replace?: boolean }) {
    const query = String(new URLSearchParams(next));
    navigate(query ? `${pathname}?${query}` : pathname, options);
  }
  return [params, change] as const;
}

const shapes = new Map<string, { keys: string[]; pattern: RegExp }>();

/** What the names in a pattern such as "/:instance?/s/:id" stand for in this path; null for a path of another shape. */
export function matchPath(pattern: string, path: string): Params | null {
  const shape = shapes.get(pattern) ?? parse(pattern);
  shapes.set(pattern, shape);
  const found = shape.pattern.exec(path);
  if (!found) return null;
  const values = found.slice(1).map((value) => attempt(() => value && decodeURIComponent(value)) ?? value);
  return Object.fromEntries(shape.keys.map((key, index) => [key, values[index]]));
}

/** Pages by the pattern of their path; null where another table has the page. */
export type RouteTable = Readonly<Record<string, ComponentType | null>>;

/** Draws the first page of the table whose pattern fits. */
export function Routes({ location, routes }: { location: Partial<Location>; routes: RouteTable }) {
  const { pathname = "/", search = "" } = location;
  const address = useLocation();
  // Links ask the browser whether they lead to what is shown: each change of the address reaches them.
  const place = useMemo(() => ({ pathname, search }), [pathname, search, address]);
  const page = useMemo(() => {
    for (const [pattern, Page] of Object.entries(routes)) {
      const params = matchPath(pattern, pathname);
      if (!params) continue;
      return (
        Page && (
          <ParamsContext.Provider value={params}>
            <Page />
          </ParamsContext.Provider>
        )
      );
    }
    return null;
  }, [routes, pathname]);
  return <LocationContext.Provider value={place}>{page}</LocationContext.Provider>;
}
