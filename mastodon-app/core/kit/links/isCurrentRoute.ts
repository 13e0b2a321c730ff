import { attempt } from "../../util/attempt.ts";

interface Route {
  route: string;
  decoded: string | null;
}

/** The parameters of a route as links write them. One that can't be read stays as it is. */
function normalise(route: string): string {
  if (route === "/" || !route.includes("?")) return route;
  const url = URL.parse(route, location.origin);
  if (!url || url.searchParams.size === 0) return route;
  const parameters = [...url.searchParams].map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return `${url.pathname}?${parameters.join("&")}`;
}

let last: [hash: string, route: Route] | undefined;

/** Many links ask about one route. */
function readRoute(hash: string): Route {
  if (last?.[0] !== hash) {
    const route = normalise(hash.replace(/^#/, "").trim() || "/");
    last = [hash, { route, decoded: attempt(() => decodeURIComponent(route)) }];
  }
  return last[1];
}

/** Whether the page shows this route: "/notifications", or one with a query. */
export function isCurrentRoute(to: string): boolean {
  const { route, decoded } = readRoute(location.hash);
  return route === to || decoded === to;
}
