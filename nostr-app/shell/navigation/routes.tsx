import { match, type ParamData } from "path-to-regexp";
import { type ComponentType, createRef, type ReactElement, type Ref, type RefObject } from "react";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";

/** What every page of the stack gets besides the parameters in its path. */
export interface SecondaryPageProps {
  /** Its place in the stack. */
  index: number;
  ref: Ref<PageHandle>;
}

/** The names after a colon in a path such as "/notes/:id". */
type ParameterName<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParameterName<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;
export type PathParameters<Path extends string> = { [Name in ParameterName<Path>]: string };

export interface SecondaryPage {
  element: ReactElement;
  ref: RefObject<PageHandle | null>;
  hideBottomBar: boolean;
}

export interface Route {
  path: string;
  /** None when the route leads elsewhere. */
  createPage: (path: string, index: number) => SecondaryPage | undefined;
}

/** Letters match in either case, and one "/" may follow. A parameter is whatever stands between two "/", decoded. */
export function createRoute<const Path extends string>(
  path: Path,
  Page: ComponentType<SecondaryPageProps & PathParameters<Path>>,
  { hideBottomBar = false } = {},
): Route {
  const matchPath = match<PathParameters<Path> & ParamData>(path);
  return {
    path,
    createPage(address, index) {
      const found = matchPath(address);
      if (!found) return undefined;
      const ref = createRef<PageHandle>();
      return { element: <Page {...found.params} index={index} ref={ref} />, ref, hideBottomBar };
    },
  };
}

/** The page of an address of this client, by the first route that leads there. */
export function findAndCreateComponent(
  routes: readonly Route[],
  url: string,
  index: number,
): SecondaryPage | undefined {
  const path = url.replace(/[?#].*$/s, "");
  for (const route of routes) {
    try {
      const page = route.createPage(path, index);
      if (page) return page;
    } catch (error) {
      // "/notes/%" can't be decoded, and so names no note.
      if (!(error instanceof URIError)) throw error;
    }
  }
  return undefined;
}
