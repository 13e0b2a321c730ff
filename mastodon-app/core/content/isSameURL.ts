import { parseURL } from "../util/domain.ts";

function normalise(address: string): string {
  const url = parseURL(address);
  if (!url) return address;
  url.searchParams.sort();
  return `${url.origin}${url.pathname.replace(/\/$/, "") || "/"}?${url.searchParams}`;
}

/** Whether two addresses name the same thing: a slash at the end, the order of parameters and the fragment don't count. */
export function isSameURL(a: string | null | undefined, b: string | null | undefined): boolean {
  return Boolean(a && b) && (a === b || normalise(a ?? "") === normalise(b ?? ""));
}
