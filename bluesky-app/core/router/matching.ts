/**
 * Matches a path against a route pattern, segment by segment, and collects the decoded parameters;
 * nothing is kept between calls.
 */
export type RouteParams = Record<string, string>;

function decodeSegment(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}

/** The values of the pattern's `:name` segments; null when the path doesn't match, or can't be decoded. */
export function matchPath(path: string, pattern: string): RouteParams | null {
  // The bare "/" stays whole: cut to "" it would split into one segment, while the pattern "/" has
  // two.
  const trimmed = path !== "/" && path.endsWith("/") ? path.slice(0, -1) : path;
  const segments = trimmed.split("/");
  const patternSegments = pattern.split("/");
  if (segments.length !== patternSegments.length) return null;
  const params: RouteParams = {};
  for (const [position, patternSegment] of patternSegments.entries()) {
    const segment = segments[position] ?? "";
    if (patternSegment.startsWith(":")) {
      // Decoding follows the split, so a "%2F" stays inside its value.
      const value = decodeSegment(segment);
      if (value === null) return null;
      params[patternSegment.slice(1)] = value;
    } else if (segment !== patternSegment) {
      return null;
    }
  }
  return params;
}
